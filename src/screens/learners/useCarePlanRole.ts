// Who may change a learner's care plan: a BCBA on the care team of the episode of care. Everybody else reads it.
import { useEffect, useState } from 'react';
import { isPractitionerBCBA } from '../../queries/learners/careTeams';
import { useAuthStore } from '../../stores/auth/useAuthStore';

/** "pending" while it is being asked, "failed" when it couldn't be told. */
export type CarePlanRole = 'pending' | 'editor' | 'viewer' | 'failed';

export function useCarePlanRole(episodeOfCareId: string | null | undefined): CarePlanRole {
  const userId = useAuthStore((state) => state.userId);
  const [answer, setAnswer] = useState<{ key: string; role: CarePlanRole } | null>(null);
  const key = userId && episodeOfCareId ? `${userId}|${episodeOfCareId}` : null;
  useEffect(() => {
    if (!userId || !episodeOfCareId) return undefined;
    let isCurrent = true;
    const settle = (role: CarePlanRole) => {
      if (isCurrent) setAnswer({ key: `${userId}|${episodeOfCareId}`, role });
    };
    isPractitionerBCBA(userId, episodeOfCareId).then(
      (isBcba) => settle(isBcba ? 'editor' : 'viewer'),
      () => settle('failed'),
    );
    return () => {
      isCurrent = false;
    };
  }, [userId, episodeOfCareId]);
  if (key === null) return 'viewer';
  return answer?.key === key ? answer.role : 'pending';
}

/** A hook, like the role that it reads. */
export function isCarePlanEditor(episodeOfCareId: string | null | undefined): boolean {
  // biome-ignore lint/correctness/useHookAtTopLevel: see above
  return useCarePlanRole(episodeOfCareId) === 'editor';
}
