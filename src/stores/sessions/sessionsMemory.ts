// What the actions of the sessions store share and screens never see, and the ways in which they change one session.
import { getWriteCount } from '../../database/base/appDataWriteEpoch';
import { CLOSED_STATUSES } from '../../services/sessions/status/sessionStatusRules';
import type { RequestedStatus, Session, SessionsFields, SessionsStore } from './SessionsState';

export const sessionsMemory = {
  /** Raised by every load: only the latest may write the list. */
  loadGeneration: 0,
  /** What had been written to the database when the newest load began; null when that one failed. */
  writesSeenByLoad: null as number | null,
  /** The newest load could not show all sessions of its period. */
  hasLeftOut: false,
  /** Raised by every reset: work that began before belongs to another account. */
  resetCount: 0,
  /** Raised by every explicit choice of a view. */
  viewModeEpoch: 0,
  /** For each read that still runs, what the user changed since it began, by session. */
  changesDuringReads: new Set<Map<string, Partial<Session>>>(),
  /** What starts and ends have shown and are still writing, by session: newer than what any read finds. */
  unwrittenChanges: new Map<string, Partial<Session>>(),
  /** Cancellations and their undoing, until a sync shows whether the server kept them. */
  statusChangeIntents: new Map<string, { readonly requested: RequestedStatus }>(),
  endsInFlight: new Map<string, Promise<void>>(),
  thresholdSnapshots: new Map<string, unknown>(),
  /** The landed pulls that the last load without a running sync knew of. */
  pullsSeenByLoad: 0,
  /** The hidden sessions are to be counted once the running sync has ended. */
  isRecountOwed: false,
  /** A sync has completed, and the hidden sessions were not counted since. */
  hasUncountedSync: false,
};

/** Forgets what belongs to the account. The counters go on: they tell old work from new. */
export function forgetSessions(): void {
  sessionsMemory.resetCount += 1;
  sessionsMemory.viewModeEpoch += 1;
  sessionsMemory.isRecountOwed = false;
  sessionsMemory.hasUncountedSync = false;
  sessionsMemory.unwrittenChanges.clear();
  sessionsMemory.statusChangeIntents.clear();
  sessionsMemory.endsInFlight.clear();
  sessionsMemory.thresholdSnapshots.clear();
}

/** Whether a load could show anything else than the last one. */
export const isLoadDue = (store: SessionsStore): boolean =>
  sessionsMemory.writesSeenByLoad !== getWriteCount() ||
  sessionsMemory.hasLeftOut ||
  store.getState().unsyncedSessionCount > 0;

export function findSession(store: SessionsStore, id: string): Session | null {
  const { sessions, inProgressSession, unlistedSessions } = store.getState();
  const listed = sessions.find((session) => session.id === id);
  return listed ?? (inProgressSession?.id === id ? inProgressSession : (unlistedSessions[id] ?? null));
}

/** For what was read: a load that still runs may know better. */
export function patchSession(store: SessionsStore, id: string, change: Partial<Session>): void {
  const { sessions, inProgressSession, unlistedSessions } = store.getState();
  const patch: Partial<SessionsFields> = {};
  if (sessions.some((session) => session.id === id)) {
    patch.sessions = sessions.map((session) => (session.id === id ? { ...session, ...change } : session));
  }
  if (inProgressSession?.id === id) {
    const runsOn = !change.status || !CLOSED_STATUSES.includes(change.status);
    patch.inProgressSession = runsOn ? { ...inProgressSession, ...change } : null;
  }
  const unlisted = unlistedSessions[id];
  if (unlisted) patch.unlistedSessions = { ...unlistedSessions, [id]: { ...unlisted, ...change } };
  if (Object.keys(patch).length > 0) store.setState(patch);
}

/** For what the user did: it also wins over whatever reads find that began before. */
export function changeSession(store: SessionsStore, id: string, change: Partial<Session>): void {
  for (const changes of sessionsMemory.changesDuringReads) {
    changes.set(id, { ...changes.get(id), ...change });
  }
  const unwritten = sessionsMemory.unwrittenChanges.get(id);
  if (unwritten) sessionsMemory.unwrittenChanges.set(id, { ...unwritten, ...change });
  patchSession(store, id, change);
}
