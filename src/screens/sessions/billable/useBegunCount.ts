import { parseISO } from 'date-fns';
import { useMinuteClock } from '../../../components/hooks/useMinuteClock';
import type { Session } from '../../../services/sessions/list/Session';

/** How many of the sessions should have begun by now: with each of them, fewer hours lie ahead. */
export function useBegunCount(sessions: readonly Session[] | null): number {
  const now = useMinuteClock(sessions);
  return sessions?.filter(({ startDate }) => parseISO(startDate) < now).length ?? 0;
}
