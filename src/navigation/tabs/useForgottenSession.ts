// A session that nobody has ended looks the next morning like the one that is about to begin: what is recorded in it then counts
// for the day before.
import { format, parseISO } from 'date-fns';
import { useEffect } from 'react';
import { Alert } from 'react-native';
import { useToday } from '../../components/hooks/useToday';
import { readActiveStopwatches } from '../../screens/sessions/details/stopwatches/readStoredStopwatches';
import type { Session } from '../../services/sessions/list/Session';
import { toLocalDateOnly } from '../../shared/time/dates';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';

/** Tells of it once a day, and again when the tabs open anew. */
export function useForgottenSession(): void {
  const today = useToday();
  const runningId = useSessionsStore(({ inProgressSession }) => inProgressSession?.id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked anew for each day and each session
  useEffect(() => {
    const session = useSessionsStore.getState().inProgressSession;
    if (session && isForgotten(session, today)) void tellOf(session);
  }, [today, runningId]);
}

/** One that was planned beyond midnight is still held. */
const isForgotten = ({ startDate, endDate = startDate }: Session, today: string): boolean =>
  toLocalDateOnly(startDate) < today && parseISO(endDate).getTime() < Date.now();

/** Without the learner's name: the alert may outlast the sign-in of whom it tells. */
async function tellOf({ id, startDate }: Session): Promise<void> {
  const day = format(parseISO(startDate), 'EEEE, MMMM d');
  const timers = await readActiveStopwatches(id).catch(() => []);
  Alert.alert(
    'Session still in progress',
    `Your session on ${day} was not ended. What you record in it counts for that day. End it before you begin another one.${
      timers.length > 0 ? ' A timer was left on: correct the time that it records.' : ''
    }`,
  );
}
