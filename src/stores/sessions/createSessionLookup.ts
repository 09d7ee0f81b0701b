// Finds a shown session by its id. Screens ask on every render: as long as nothing changed they get the same object.
import type { Session, SessionsStore } from './SessionsState';

export function createSessionLookup({ getState }: SessionsStore): (id: string) => Session | null {
  let sessions: readonly Session[] | undefined;
  let inProgressSession: Session | null = null;
  const answers = new Map<string, Session | null>();
  return (id) => {
    const state = getState();
    if (state.sessions !== sessions || state.inProgressSession !== inProgressSession) {
      ({ sessions, inProgressSession } = state);
      answers.clear();
    }
    let answer = answers.get(id);
    if (answer === undefined) {
      answer = find(state.sessions, state.inProgressSession, id);
      answers.set(id, answer);
    }
    return answer;
  };
}

function find(sessions: readonly Session[], running: Session | null, id: string): Session | null {
  const listed = sessions.find((session) => session.id === id) ?? null;
  if (running?.id !== id) return listed;
  if (!listed) return running;
  return listed.status === 'in-progress' ? listed : { ...listed, status: 'in-progress' };
}
