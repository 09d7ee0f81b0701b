// Finds a shown session by its id. Screens ask on every render: as long as nothing changed they get the same object.
import { hasSessionEnded } from '../../services/sessions/status/sessionStatusRules';
import type { Session, SessionsFields, SessionsStore } from './SessionsState';

/**
 * Everything an answer depends on. A further source in `find` must be added here and in `isSame`,
 * or stale answers remain.
 */
type KnownSessions = Pick<SessionsFields, 'sessions' | 'inProgressSession' | 'unlistedSessions'>;

export function createSessionLookup({ getState }: SessionsStore): (id: string) => Session | null {
  let known: KnownSessions | undefined;
  const answers = new Map<string, Session | null>();
  return (id) => {
    const state = getState();
    // Compared by reference, so a session changed in place would go unnoticed: actions must
    // replace the list or record.
    if (!known || !isSame(known, state)) {
      const { sessions, inProgressSession, unlistedSessions } = state;
      known = { sessions, inProgressSession, unlistedSessions };
      answers.clear();
    }
    let answer = answers.get(id);
    // `undefined` means not asked yet; a stored null is a remembered miss and isn't searched
    // again.
    if (answer === undefined) {
      answer = find(known, id);
      answers.set(id, answer);
    }
    return answer;
  };
}

const isSame = (first: KnownSessions, second: KnownSessions): boolean =>
  first.sessions === second.sessions &&
  first.inProgressSession === second.inProgressSession &&
  first.unlistedSessions === second.unlistedSessions;

function find({ sessions, inProgressSession: running, unlistedSessions }: KnownSessions, id: string) {
  const listed = sessions.find((session) => session.id === id) ?? null;
  if (running?.id !== id) return listed ?? unlistedSessions[id] ?? null;
  if (!listed) return running;
  const isShown = listed.status === 'in-progress' || hasSessionEnded(listed.assignmentStatus);
  // The copy is a new object on each call, which is why answers are kept. A listed 'scheduled'
  // session that runs here shows as in progress, unless its assignment has ended.
  return isShown ? listed : { ...listed, status: 'in-progress' as const };
}
