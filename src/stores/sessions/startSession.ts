// Starts a session on this device. The screen follows at once; a start that could not be written is taken back.

import { isSameDay } from 'date-fns';
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { isDatabaseClosedError } from '../../database/base/openFailures';
import { databaseService } from '../../database/databaseService';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { logger } from '../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { presentTime } from '../../ground/platform/serverClock';
import { startClinicalFlow } from '../../services/sessions/clinicalFlow';
import {
  askForStartLocation,
  captureStartLocation,
  type StartLocationCallbacks,
} from '../../services/sessions/start/captureStartLocation';
import { writeSessionStart } from '../../services/sessions/start/writeSessionStart';
import { parseDateMs } from '../../shared/time/dates';
import { takeAccountGuard } from './accountGuard';
import type { Session, SessionsStore, StartSessionResult } from './SessionsState';
import { changeSession, findSession, sessionsMemory } from './sessionsMemory';
import { showStoredTimes } from './showStoredTimes';

type Failure = NonNullable<StartSessionResult['failure']>;

/**
 * On its own this stands for a refusal; trouble with the database is told apart by a `failure`
 * spread on top.
 */
const NOT_STARTED: StartSessionResult = { started: false, capturesStartLocation: false };

const log = logger.child('SessionsStore');

/**
 * Refusals come first, since nothing has been shown yet that would have to be taken back. `write`
 * turns errors into values, so a failed write ends in a result and not in a rejection.
 */
export async function startSession(
  store: SessionsStore,
  id: string,
  callbacks: StartLocationCallbacks = {},
  pressedAt = presentTime(),
): Promise<StartSessionResult> {
  if (isRefused(findSession(store, id), pressedAt)) return NOT_STARTED;
  if (!databaseService.isReady()) {
    log.note(`startSession: database not ready, start refused for ${id}`);
    return { ...NOT_STARTED, failure: 'database-not-ready' };
  }
  // Taken before the first wait, so that the write and the later location capture share the guard
  // of the moment of the press.
  const beforeWrite = guardCurrentConnectionGeneration();
  const runningBefore = store.getState().inProgressSession?.id;
  const isLocationGranted = await askForStartLocation(id);
  // The user may have answered one question for the starts of two sessions.
  const running = store.getState().inProgressSession?.id;
  // With A running before the question, a start of B goes on. If nothing ran and A appeared during
  // the question, B is refused.
  if (running && running !== id && running !== runningBefore) {
    log.note(`startSession: ${running} has started meanwhile, start refused for ${id}`);
    return NOT_STARTED;
  }

  const takeBack = showStarted(store, id, pressedAt);
  const outcome = await write(id, pressedAt, beforeWrite);
  // A date means written, a string names the failure, null means refused by what is stored.
  if (typeof outcome === 'string' || !outcome) {
    takeBack();
    // Refused for what is stored: the screen doesn't show that yet.
    if (!outcome) void store.getState().loadSessions();
    return outcome ? { ...NOT_STARTED, failure: outcome } : NOT_STARTED;
  }
  await showStoredTimes(store, id);
  // A session of another period was not there to be shown as running.
  if (!store.getState().inProgressSession) void store.getState().loadInProgressSession();
  if (isLocationGranted) {
    void captureStartLocation({
      sessionId: id,
      startedAt: outcome,
      callbacks,
      beforeWrite,
      // The stored start coordinates are read along with the times, so a second read is needed
      // once the capture has written.
      onWritten: () => void showStoredTimes(store, id),
    });
  }
  void startClinicalFlow(id);
  analyticsService.logEvent('session_started', { data: { durationMs: Date.now() - pressedAt.getTime() } });
  return { started: true, capturesStartLocation: isLocationGranted };
}

function isRefused(known: Session | null, pressedAt: Date): boolean {
  // A session the store doesn't hold can't be judged here; the write decides.
  if (!known) return false;
  // Calendar days count, not hours: a session planned for 23:50 and pressed at 00:10 is refused.
  if (!isSameDay(parseDateMs(known.startDate), pressedAt)) {
    log.warn(`startSession: skipping DB write for non-same-day session ${known.id}`);
    return true;
  }
  if (known.status === 'draft' || known.assignmentStatus === 'Draft') {
    log.warn(`startSession: refusing to start Draft session ${known.id}`);
    return true;
  }
  return false;
}

/** Gives what shows the session as it was. */
function showStarted(store: SessionsStore, id: string, pressedAt: Date): () => void {
  const guard = takeAccountGuard();
  const { inProgressSession: previous } = store.getState();
  const known = findSession(store, id);
  const started = {
    status: 'in-progress',
    actualStartTime: pressedAt.toISOString(),
    assignmentStatus: 'InProgress',
  } as const;
  // Set before `changeSession`, which only adds to an entry that exists. An unknown session gets
  // an empty one, so that `has` still tells that its start is being written.
  sessionsMemory.unwrittenChanges.set(id, known ? started : {});
  if (known) changeSession(store, id, started);
  // Null for an unknown session, even if another was running; `startSession` then loads the
  // running one after the write.
  store.setState({ inProgressSession: findSession(store, id) });
  return () => {
    if (!guard.isSameUser()) return;
    if (known) {
      // `known` still holds the old values because changes replace session objects. Only these
      // three fields go back, so other edits made meanwhile stay.
      const { status, actualStartTime, assignmentStatus } = known;
      changeSession(store, id, { status, actualStartTime, assignmentStatus });
    }
    // Comes last: `changeSession` may have patched the running session, and this puts the earlier
    // one back whole.
    store.setState({ inProgressSession: previous });
  };
}

/** Null when the session can't start now. */
async function write(id: string, pressedAt: Date, beforeWrite: () => void): Promise<Date | Failure | null> {
  try {
    // The `await` matters: without it a rejection would bypass the catch, and the unwritten entry
    // would be dropped while the write still runs.
    return await writeSessionStart(id, pressedAt, beforeWrite);
  } catch (error) {
    const isClosed = isDatabaseClosedError(error);
    log.warn('startSession DB write failed:', error, isClosed ? BREADCRUMB_ONLY : {});
    return isClosed ? 'database-not-ready' : 'write-failed';
  } finally {
    // The session may be ending already: that is still to be written.
    if (!sessionsMemory.endsInFlight.has(id)) sessionsMemory.unwrittenChanges.delete(id);
  }
}
