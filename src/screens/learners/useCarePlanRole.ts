// Who may change a learner's care plan: a BCBA on the care team of the episode of care. Everybody else reads it.
import { useCallback } from 'react';
import { useFollowStoredData } from '../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../components/hooks/useLoaded';
import { useReadAgain } from '../../components/hooks/useReadAgain';
import { isPractitionerBCBAOrThrow } from '../../queries/learners/careTeams';
import { useAuthStore } from '../../stores/auth/useAuthStore';

/** "pending" while it is being asked, "failed" while it can't be told: then it is asked again. */
export type CarePlanRole = 'pending' | 'editor' | 'viewer' | 'failed';

export function useCarePlanRole(episodeOfCareId: string | null | undefined): CarePlanRole {
  const userId = useAuthStore((state) => state.userId);
  const load = useCallback(async (): Promise<CarePlanRole> => {
    if (!userId || !episodeOfCareId) return 'viewer';
    return (await isPractitionerBCBAOrThrow(userId, episodeOfCareId)) ? 'editor' : 'viewer';
  }, [userId, episodeOfCareId]);
  const isAsked = Boolean(userId && episodeOfCareId);
  const { value, hasFailed, readAgain } = useLoaded('useCarePlanRole', load, isAsked);
  useReadAgain(isAsked && hasFailed, readAgain);
  useFollowStoredData(() => void readAgain(), isAsked);
  if (!isAsked) return 'viewer';
  return value ?? (hasFailed ? 'failed' : 'pending');
}

/** A hook, like the role that it reads. */
export function isCarePlanEditor(episodeOfCareId: string | null | undefined): boolean {
  // biome-ignore lint/correctness/useHookAtTopLevel: see above
  return useCarePlanRole(episodeOfCareId) === 'editor';
}
