// Whether the signed-in user may add a session on the days that a screen shows. Until an answer says otherwise, they may.
import { format } from 'date-fns';
import { useEffect, useState } from 'react';
import { checkSessionCreateRangePermission } from '../../services/sessions/editing/sessionPermissionsService';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useOnSyncLanded } from './useOnSyncLanded';

export interface AssignmentCheck {
  readonly canCreate: boolean;
  /** The text to show when they may not. */
  readonly reason: string | null;
}

const DAY_FORMAT = 'yyyy-MM-dd';

/** Without an episode of care the question is about any learner. */
export function useAssignmentCheck(days: readonly Date[], episodeOfCareId?: string | null): AssignmentCheck {
  const userId = useAuthStore((state) => state.userId);
  const [syncCount, setSyncCount] = useState(0);
  useOnSyncLanded(() => setSyncCount(syncCount + 1));
  const [check, setCheck] = useState<AssignmentCheck>({ canCreate: true, reason: null });
  const [first, last] = [days[0], days.at(-1)].map((day) => day && format(day, DAY_FORMAT));

  // biome-ignore lint/correctness/useExhaustiveDependencies: a sync may have brought other assignments
  useEffect(() => {
    if (!userId || !first || !last) return undefined;
    let isCurrent = true;
    checkSessionCreateRangePermission(userId, first, last, episodeOfCareId).then(
      ({ allowed, reason }) => {
        const next = { canCreate: allowed, reason: allowed ? null : (reason ?? null) };
        const isSame = (shown: AssignmentCheck) =>
          shown.canCreate === next.canCreate && shown.reason === next.reason;
        if (isCurrent) setCheck((shown) => (isSame(shown) ? shown : next));
      },
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [userId, first, last, episodeOfCareId, syncCount]);
  return check;
}
