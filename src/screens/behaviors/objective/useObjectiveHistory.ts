// The history of an objective: its data points, the changes of its phase and conditions, and its notes. It is read anew each
// time the screen comes to the front, when the screen changed the phase, and when the server took back an exclusion.
import { type RouteProp, useFocusEffect, useRoute } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { useInFront } from '../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { toLoggableError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { type HistoryItem, isDataPointType } from '../../../queries/targets/historyItem';
import { markCommentSeen } from '../../../queries/targets/targetComments';
import { hasAbcObservations, loadBehaviorHistoryItems } from '../../../queries/targets/targetHistory';
import type { StudentsParams } from '../../../routes/routes';
import { subscribeDataPointReverts } from '../../../services/sync/status/syncNotices';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useNewestRun } from '../../carePlan/useNewestRun';

interface LoadedHistory {
  /** Newest first. */
  readonly items: readonly HistoryItem[];
  /** Those are no entries of the history. */
  readonly hasAbcObservations: boolean;
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
}

const NOT_LOADED: LoadedHistory = {
  items: [],
  hasAbcObservations: false,
  isLoading: true,
  hasFailed: false,
};
const log = logger.child('ObjectiveDetailsScreen');

export const isDataPoint = ({ type }: HistoryItem): boolean => isDataPointType(type);

export function useObjectiveHistory() {
  // Renders again when the feature flags change, so that the flag below is asked anew.
  useFeatureFlagRevision();
  const { objectiveId, canEditCarePlan = false } =
    useRoute<RouteProp<StudentsParams, 'ObjectiveDetails'>>().params;
  const userId = useAuthStore((state) => state.userId);
  const marksComments = featureFlagService.isEnabled('enableTargetComments');
  // Null when the flag is off. As `read` depends on it, a change of the flag or the user makes a
  // new `read`, and the focus effect then loads the history again.
  const commentsUserId = marksComments ? userId : null;
  const [history, setHistory] = useState(NOT_LOADED);
  const startRun = useNewestRun();

  /** Rejects when the history can't be read, unless a newer read is under way. */
  const read = useCallback(
    async (isWanted: () => boolean = () => true) => {
      const isNewest = startRun();
      try {
        // The two reads run side by side and are stored together, so the entries and the ABC flag
        // come from the same run. If either fails, the whole read counts as failed.
        const [items, hasAbc] = await Promise.all([
          loadBehaviorHistoryItems(objectiveId, { userId: commentsUserId }),
          hasAbcObservations(objectiveId),
        ]);
        // An answer is dropped when a newer read has started or the caller no longer wants it.
        // Only the read on focus passes `isWanted`; the others count as wanted throughout.
        if (!isNewest() || !isWanted()) return;
        setHistory({ items, hasAbcObservations: hasAbc, isLoading: false, hasFailed: false });
      } catch (error) {
        if (!isNewest() || !isWanted()) return;
        // The entries shown so far stay, and only the flags change. The error is then passed on,
        // so that each caller can log it in its own words.
        setHistory((shown) => ({ ...shown, isLoading: false, hasFailed: true }));
        throw error;
      }
    },
    [objectiveId, commentsUserId, startRun],
  );
  useFocusEffect(
    useCallback(() => {
      // Belongs to this one focus. After leaving and coming back, the earlier read still sees its
      // own false value and can't set the state.
      let isInFront = true;
      read(() => isInFront).catch((error: unknown) =>
        log.error('Failed to load the objective history', toLoggableError(error)),
      );
      return () => {
        isInFront = false;
      };
    }, [read]),
  );

  // For reads behind a history that is already shown: a failure is logged as a warning with its
  // occasion, while `read` itself sets `hasFailed`.
  const refresh = (occasion: string) => {
    read().catch((error: unknown) =>
      log.warn(`history refresh failed after ${occasion}`, toLoggableError(error)),
    );
  };
  useOnSyncLanded(() => refresh('a sync'), useInFront(), history.hasFailed);
  const reloadReverted = useEventCallback((observationId: string) => {
    const { items } = history;
    // A refusal that concerns another objective needs no read. With entries 1 and 2 loaded, a
    // refusal of 7 is ignored and one of 2 reads again. An empty list can't tell whose it is, so
    // it reads too.
    if (items.length > 0 && !items.some(({ id }) => idsEqual(id, observationId))) return;
    refresh('a refused exclusion');
  });
  useEffect(() => subscribeDataPointReverts(reloadReverted), [reloadReverted]);

  const markCommentRead = async ({ id: observationId, noteText }: HistoryItem) => {
    const shownText = noteText?.trim();
    // Without a user, or with a note of nothing but spaces, there is nothing to mark. Otherwise
    // the trimmed text is what gets marked as seen.
    if (!userId || !shownText) return;
    try {
      await markCommentSeen({ userId, observationId, noteText: shownText });
      // Reading again brings the new state of the comment into the list. It is awaited inside the
      // try, so its failure ends in the same warning.
      await read();
    } catch (err) {
      log.warn('Failed to mark BT comment as read', { objectiveId, observationId, err });
    }
  };
  // An empty list means "no entries" only after a successful read. While loading, or after a
  // failure with nothing to show, `isUnknown` is true as well.
  const isEmpty = history.items.length === 0;
  return {
    ...history,
    isEmpty,
    hasData: history.hasAbcObservations || history.items.some(isDataPoint),
    /** Whether there are entries isn't known. */
    isUnknown: isEmpty && (history.isLoading || history.hasFailed),
    onPhaseChange: () => refresh('a change of the phase'),
    onMarkCommentRead:
      marksComments && canEditCarePlan ? (item: HistoryItem) => void markCommentRead(item) : undefined,
  };
}
