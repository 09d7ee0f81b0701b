// Pushes the queued changes of one session without the rest of the queue, for the moments when they matter at once:
// before a submit, while its note is read, and after it has ended. Nothing here rejects; what isn't sent stays queued.
import { SYNC_HARD_TIMEOUT_MS } from '../../../config/constants';
import { isConnectionGenerationStale } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { getSessionPendingChangeIds, type SessionChangeOptions } from '../../../queries/pendingChangeReads';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { settleWithin } from '../../../shared/time/waiting';
import { getDeadSessionMode } from '../../auth/identity/deadSessionMode';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { authFailureLogTags } from '../../http/requestErrors';
import { writtenRowCount } from '../../sync/cycle/pullCounters';
import { tellOfWritesApart } from '../../sync/onSyncLanded';
import { listPushableChanges, type PushOnlyOptions, pushOnlyChanges } from '../../sync/push/pushOnlyChanges';
import { rowSendWaitUntil } from '../../sync/push/rows/sentRows';
import { syncService } from '../../sync/syncService';

/** The changes that matter before a submit, while the session's note is read, and after its end. */
export type SessionQueueScope = 'submit' | 'note' | 'ended';

export interface PushSessionQueueOptions {
  /** Also the session's signatures, and the links of new targets. */
  readonly withNoteRows?: boolean;
  readonly capMs?: number;
}

const PUSH_CAP_MS = 3_000;
/** The push is aborted a little before the cap, so that it can still settle. */
const ABORT_LEAD_MS = 500;

const CHANGES_OF: Readonly<Record<SessionQueueScope, SessionChangeOptions>> = {
  // A submit sends no answers itself, and the server may take none of a submitted session.
  submit: { withAnswers: true },
  note: { withAttestations: true },
  ended: { withAnswers: true },
};
const PUSH_OPTIONS_OF: Readonly<Record<SessionQueueScope, PushOnlyOptions>> = {
  submit: {},
  note: { withTargetLinks: true },
  ended: { withValidationPolls: true },
};

const log = logger.child('SessionQueuePush');

/** True when nothing of the session is left in the queue. Answers at the latest when the cap is reached. */
export async function pushSessionQueue(
  sessionId: string,
  generation: number = databaseService.connectionGeneration,
  { withNoteRows = false, capMs = PUSH_CAP_MS }: PushSessionQueueOptions = {},
): Promise<boolean> {
  if (syncService.paused) return false;
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), capMs - ABORT_LEAD_MS);
  let isEmptied: boolean | null = null;
  const run = pushScope(withNoteRows ? 'note' : 'submit', sessionId, generation, abort.signal).then(
    (done) => {
      isEmptied = done;
    },
  );
  await settleWithin(run, capMs);
  clearTimeout(timer);
  if (abort.signal.aborted) {
    log.note('push of the session queue hit its cap; carrying on without it', {
      settled: isEmptied !== null,
    });
  }
  return isEmptied ?? false;
}

/** Resolves when a push of the note's rows that began after the call has ended. */
export const pushNoteQueue = (sessionId: string): Promise<void> => joinRun('note', sessionId);

export async function pushEndedSessionQueue(sessionId: string): Promise<void> {
  await joinRun('ended', sessionId);
  syncService.pushAfterMutation();
}

/** In milliseconds since the epoch; null when no row of the note waits for an earlier, unanswered send. */
export async function noteUploadHoldUntil(sessionId: string): Promise<number | null> {
  const ids = await getSessionPendingChangeIds(sessionId, CHANGES_OF.note);
  const rows = await listPushableChanges(ids, PUSH_OPTIONS_OF.note);
  const waits = rows.flatMap(({ tableName, recordId }) => rowSendWaitUntil(tableName, recordId) ?? []);
  return waits.length > 0 ? Math.max(...waits) : null;
}

// --- One run per scope and session, and one that follows it ---------------------------------------

interface ScopeRuns {
  readonly current: Promise<void>;
  next: Promise<void> | null;
}

const scopeRuns = new Map<string, ScopeRuns>();

/** A change that was queued during a run may have missed it: callers that come then share the run after it. */
function joinRun(scope: SessionQueueScope, sessionId: string): Promise<void> {
  const key = `${scope}|${sessionId.toLowerCase()}`;
  const running = scopeRuns.get(key);
  if (running) {
    running.next ??= running.current.then(() => startRun(key, scope, sessionId));
    return running.next;
  }
  return startRun(key, scope, sessionId);
}

function startRun(key: string, scope: SessionQueueScope, sessionId: string): Promise<void> {
  const runs: ScopeRuns = {
    next: null,
    current: runBounded(scope, sessionId).then(() => {
      if (!runs.next) scopeRuns.delete(key);
    }),
  };
  scopeRuns.set(key, runs);
  return runs.current;
}

async function runBounded(scope: SessionQueueScope, sessionId: string): Promise<void> {
  // A request that gets no answer would hold its row back for minutes, also after the outage.
  if (syncService.paused || !(await syncService.canReachServer())) return;
  const abort = new AbortController();
  const timer = setTimeout(() => {
    log.warn('push of the session’s queued changes ran past its bound; cut off');
    abort.abort();
  }, SYNC_HARD_TIMEOUT_MS);
  const run = pushScope(scope, sessionId, databaseService.connectionGeneration, abort.signal);
  await settleWithin(run, SYNC_HARD_TIMEOUT_MS);
  clearTimeout(timer);
}

// --- One push -------------------------------------------------------------------------------------

async function pushScope(
  scope: SessionQueueScope,
  sessionId: string,
  generation: number,
  signal: AbortSignal,
): Promise<boolean> {
  const readChanges = async () => {
    const ids = await getSessionPendingChangeIds(sessionId, CHANGES_OF[scope]);
    if (isConnectionGenerationStale(generation)) throw new SyncCancelledError();
    return ids;
  };
  try {
    if (getDeadSessionMode()) return false;
    const changeIds = await readChanges();
    if (changeIds.length === 0) return true;
    const writtenBefore = writtenRowCount();
    await pushOnlyChanges(changeIds, signal, generation, PUSH_OPTIONS_OF[scope]);
    // The rows of refused changes have the server's values now, and no sync tells of them.
    if (writtenRowCount() !== writtenBefore) tellOfWritesApart();
    return (await readChanges()).length === 0;
  } catch (error) {
    logPushFailure(error, generation);
    return false;
  }
}

function logPushFailure(error: unknown, generation: number): void {
  if (isConnectionGenerationStale(generation)) return;
  if (error instanceof SlotIdentityMismatchError) {
    const refusal = 'push of the session queue refused — the credential slot holds another identity';
    log.note(refusal);
    return;
  }
  log.warn('push of the session queue failed (non-fatal):', error, ...authFailureLogTags(error));
}
