import { useMemo } from 'react';
import type { Session } from '../../../services/sessions/list/Session';
import { useHomeDashboardStore } from '../../../stores/home/useHomeDashboardStore';
import { buildHomeTodoGroups, homeTodoTotal } from './buildHomeTodoGroups';
import type { HomeTodoGroup } from './HomeTodoGroup';

/** `sessions`: those of the store, or what stands for them until they are read. */
export function useHomeTodoGroups(sessions: readonly Session[]): HomeTodoGroup[] {
  const abcReview = useHomeDashboardStore((state) => state.abcReview);
  const supervisorSignatures = useHomeDashboardStore((state) => state.supervisorSignatures);
  const caregiverSignatures = useHomeDashboardStore((state) => state.caregiverSignatures);
  return useMemo(
    () => buildHomeTodoGroups({ sessions, abcReview, supervisorSignatures, caregiverSignatures }),
    [sessions, abcReview, supervisorSignatures, caregiverSignatures],
  );
}

export const NO_SESSIONS: readonly Session[] = [];

/** The number on the Home tab: 0 until the sessions are read. */
export function useHomeTodoCount(): number {
  const sessions = useHomeDashboardStore((state) => state.sessions);
  const groups = useHomeTodoGroups(sessions ?? NO_SESSIONS);
  return sessions ? homeTodoTotal(groups) : 0;
}
