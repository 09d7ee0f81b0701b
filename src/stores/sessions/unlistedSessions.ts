// Sessions that a screen shows while the list has another period. The store keeps them beside the list, so that what the user
// does with them shows at once, and the screens that lie on top find them.
import { takeAccountGuard } from './accountGuard';
import { readSessionById } from './readSessions';
import type { SessionsStore } from './SessionsState';
import { findSession } from './sessionsMemory';

/** False when the session can't be read: what was read before stays then. */
export async function readUnlistedSession(
  store: SessionsStore,
  id: string,
  isShown: () => boolean,
): Promise<boolean> {
  const guard = takeAccountGuard();
  const known = findSession(store, id);
  const session = await readSessionById(store, id);
  if (!session || !guard.isSameUser() || !isShown()) return session !== undefined;
  // The user has changed the session while it was read.
  if (findSession(store, id) !== known) return readUnlistedSession(store, id, isShown);
  store.setState({ unlistedSessions: { ...store.getState().unlistedSessions, [id]: session } });
  return true;
}

export function forgetUnlistedSession(store: SessionsStore, id: string): void {
  const { [id]: forgotten, ...others } = store.getState().unlistedSessions;
  if (forgotten) store.setState({ unlistedSessions: others });
}
