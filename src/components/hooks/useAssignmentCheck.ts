// Whether the signed-in user may add a session on the days that a screen shows. Until an answer says otherwise, they may.
import { format } from 'date-fns';
import { useEffect, useState } from 'react';
import { checkSessionCreateRangePermission } from '../../services/sessions/editing/sessionPermissionsService';
import { syncService } from '../../services/sync/syncService';
import { useAuthStore } from '../../stores/auth/useAuthStore';

export interface AssignmentCheck {
  readonly canCreate: boolean;
  /** The text to show when they may not. */
  readonly reason: string | null;
}

const DAY_FORMAT = 'yyyy-MM-dd';

/** Without an episode of care the question is about any learner. */
export function useAssignmentCheck(days: readonly Date[], episodeOfCareId?: string | null): AssignmentCheck {
  const userId = useAuthStore((state) => state.userId);
  const completedSyncs = useCompletedSyncs();
  const [check, setCheck] = useState<AssignmentCheck>({ canCreate: true, reason: null });
  const [first, last] = [days[0], days.at(-1)].map((day) => day && format(day, DAY_FORMAT));

  // biome-ignore lint/correctness/useExhaustiveDependencies: a sync may have brought other assignments
  useEffect(() => {
    if (!userId || !first || !last) return undefined;
    let isCurrent = true;
    checkSessionCreateRangePermission(userId, first, last, episodeOfCareId).then(
      ({ allowed, reason }) => {
        if (isCurrent) setCheck({ canCreate: allowed, reason: allowed ? null : (reason ?? null) });
      },
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [userId, first, last, episodeOfCareId, completedSyncs]);
  return check;
}

function useCompletedSyncs(): number {
  const [count, setCount] = useState(0);
  useEffect(
    () =>
      syncService.onStatusChange((status) => {
        if (status === 'completed') setCount((previous) => previous + 1);
      }),
    [],
  );
  return count;
}
