// A goal of a care plan with its targets. A read that fails leaves what is shown as it is.
import { useCallback, useState } from 'react';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import {
  type GoalTarget,
  listGoalTargetsWithConfig,
  loadGoalHeader,
} from '../../../queries/carePlan/carePlanGoals';
import { fetchTargetCommentMarksForTargets } from '../../../queries/targets/targetComments';
import { goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

export interface LoadedGoal {
  readonly name: string;
  /** The goal's codeable concept. */
  readonly definitionId: string | undefined;
  /** Null until they were read. */
  readonly targets: readonly GoalTarget[] | null;
}

/**
 * Null targets mean "not read yet", while an empty array means the goal has none. Both the failure
 * view and the right to remove a goal depend on that difference.
 */
const NOT_LOADED: LoadedGoal = { name: '', definitionId: undefined, targets: null };
const FAILURE = { name: 'GoalDetailsScreen', message: 'setTargets', level: 'debug' } as const;
const log = logger.child(FAILURE.name);

/**
 * Reads the goal through a reloadable query, and again when the stored data changes. The unread
 * marks are kept in a state of their own, so they can arrive after the targets.
 */
export function useGoalDetails(goalId: string) {
  useFeatureFlagRevision();
  const marksComments = featureFlagService.isEnabled('enableTargetComments');
  const userId = useAuthStore((state) => state.userId);
  const [goal, setGoal] = useState(NOT_LOADED);
  const [unread, setUnread] = useState<ReadonlySet<string>>(new Set());

  // `isNewest` tells whether a later read has started. It has to be asked again after each await,
  // or a slow older read could overwrite newer data.
  const load = useCallback(
    async (isNewest: () => boolean) => {
      // Both reads must succeed before anything is set, so a failure in one leaves the earlier
      // name and targets untouched.
      const [header, rows] = await Promise.all([loadGoalHeader(goalId), listGoalTargetsWithConfig(goalId)]);
      if (!isNewest()) return;
      // Replaces the stored status with one derived from lifecycle, achievement and configuration.
      // The grouping and the icons work on this derived value.
      const targets = rows.map((row) => ({
        ...row,
        status: goalStatusFromLifecycle(row.status, row.achievementStatusId, row.isConfigured),
      }));
      // Without a header, the name and definition id stay as they were, though the targets are
      // still replaced. A header without a definition id clears it to undefined.
      setGoal((current) => ({
        name: header?.description ?? current.name,
        definitionId: header ? (header.goalDefinitionId ?? undefined) : current.definitionId,
        targets,
      }));
      // Runs after the goal is set, so the targets don't wait for their marks. With the flag off
      // or nobody signed in, the list of ids is empty.
      const unreadIds = await readUnread(marksComments && userId ? rows.map(({ id }) => id) : [], userId);
      if (isNewest()) setUnread(unreadIds);
    },
    [goalId, userId, marksComments],
  );
  const { isLoading, hasFailed, readAgain } = useReloadableQuery(load, { failure: FAILURE });
  useFollowStoredData(() => void readAgain());

  // Changes the name only in memory, and keeps the same targets array.
  const setName = useCallback((name: string) => setGoal((current) => ({ ...current, name })), []);
  /** Nobody knows which targets the goal has. */
  const isUnknown = hasFailed && goal.targets === null;
  return { goal, unread, isLoading, isUnknown, readAgain, setName };
}

/** The targets can do without the marks. */
async function readUnread(targetIds: readonly string[], userId: string | null): Promise<ReadonlySet<string>> {
  // The `await` inside `try` matters: returning the bare promise would let a rejection escape the
  // catch and fail the whole load. A failure gives an empty set, which also clears earlier marks.
  try {
    return new Set((await fetchTargetCommentMarksForTargets(targetIds, userId)).unread);
  } catch (error) {
    log.warn('The marks of unread comments could not be read', error);
    return new Set();
  }
}
