/*
 * Finds out which of a learner's targets have comments the signed-in user has not seen. A read
 * starts on mount, when the learner, episode, user or flag changes, when the focus count moves,
 * and when useOnSyncLanded calls back. Reads can overlap, so each takes a run number and only the
 * newest may store its answer.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import {
  loadUnreadCommentTargets,
  type UnreadCommentTargets,
} from '../../../queries/targets/unreadCommentTargets';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

type UnreadTargets = UnreadCommentTargets['unread'];

interface UnreadTargetsQuestion {
  readonly patientId: string;
  readonly episodeOfCareId: string | undefined;
  /** A change reads again. */
  readonly focusCount: number;
}

const NONE: UnreadTargets = [];
const log = logger.child('StudentDetailsScreen');

/** The learner's targets with comments that the user has not seen, as the newest read found them. */
export function useUnreadTargets(question: UnreadTargetsQuestion): UnreadTargets {
  const { patientId, episodeOfCareId, focusCount } = question;
  useFeatureFlagRevision();
  const isEnabled = featureFlagService.isEnabled('enableTargetComments');
  const userId = useAuthStore((state) => state.userId);
  const [found, setFound] = useState({ patientId, targets: NONE });
  const lastRun = useRef(0);

  const read = useCallback(async () => {
    lastRun.current += 1;
    const run = lastRun.current;
    // Stays empty when the flag is off, no user is known or the query fails, so earlier marks are
    // cleared instead of kept.
    let targets = NONE;
    if (isEnabled && userId) {
      try {
        targets = (await loadUnreadCommentTargets(patientId, userId, episodeOfCareId)).unread;
      } catch (error) {
        log.warn('Unread comments query failed:', { error });
      }
    }
    if (run === lastRun.current) setFound({ patientId, targets });
  }, [patientId, episodeOfCareId, userId, isEnabled]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the count is there to read again
  useEffect(() => void read(), [read, focusCount]);
  useOnSyncLanded(() => void read(), isEnabled);
  // After a switch of learner the state holds the former learner's targets until the new read
  // ends.
  return found.patientId === patientId ? found.targets : NONE;
}
