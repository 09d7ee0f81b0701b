// Follows up what became of submitted sessions. A submit counts as confirmed once the server was seen holding it; one that
// the server lost is sent again, and one that stays open for a day raises an alarm.
import { isE2eSyncDisabled } from '../../../config/e2eMode';
import { SESSION_STATUS_CODES } from '../../../config/optionSets';
import {
  guardCurrentConnectionGeneration,
  makeConnectionGenerationGuard,
} from '../../../database/base/connectionGeneration';
import type { SqlTransaction } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isGuid } from '../../../ground/ids/ids';
import { dataTrace } from '../../../ground/logger/dataTrace';
import { logger } from '../../../ground/logger/logger';
import { getRecordById } from '../../../queries/records';
import {
  deleteSessionSubmitConfirmation,
  forgetSentSubmits,
  getUnconfirmedSessionSubmits,
  isOwnSubmit,
  markSessionSubmitChecked,
  markSessionSubmitEscalated,
  type SubmitLedgerRow,
} from '../../../queries/sessions/submitLedger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { optionLabel, type StoredOption } from '../../../shared/text/optionLabels';
import { parseUtcMs } from '../../../shared/time/dates';
import { writeConflictBase } from '../../sync/conflict/localForm';
import { chunkIds, readServerRecords, recordEntries } from '../../sync/push/rows/readServerRecords';
import { syncService } from '../../sync/syncService';
import { keepSignedNote } from './keepSignedNote';

/** Whether the server holds a submit. "unknown": it could not be asked, or says nothing of the session. */
export type SubmitVerdict = 'submitted' | 'notSubmitted' | 'unknown';

export const SUBMIT_SWEEP_LIMIT = 40;
export const SUBMIT_REQUEUE_LIMIT = 3;
export const SUBMIT_ESCALATION_AGE_MS = 24 * 60 * 60_000;
/** In these the organisation took the session away: there is nothing left to confirm. */
export const SUBMIT_TERMINAL_STATUSES: ReadonlySet<string | null> = new Set([
  'Canceled',
  'Inactive',
  'PendingDelete',
]);

const SESSIONS = 'kvt_encounterassignment';
const HOUR_MS = 60 * 60_000;

const log = logger.child('SubmitConfirmation');
let sweepInFlight = false;

export const SubmitConfirmation = {
  /** Never rejects. */
  async verify(
    sessionId: string,
    generation: number = databaseService.connectionGeneration,
    quiet = false,
  ): Promise<SubmitVerdict> {
    if (isE2eSyncDisabled()) return 'unknown';
    try {
      const status = (await readServerStatuses([sessionId], quiet)).get(sessionId) ?? null;
      if (status === null) return 'unknown';
      if (status !== 'Submitted') return 'notSubmitted';
      await confirmSubmit(sessionId, guardedWriter(makeConnectionGenerationGuard(generation)));
      return 'submitted';
    } catch (error) {
      if (!(error instanceof SyncCancelledError)) {
        log.warn('verify failed — the server could not be asked:', error);
      }
      return 'unknown';
    }
  },

  /** Whether the ledger changed. Never rejects. */
  async sweep(): Promise<boolean> {
    if (isE2eSyncDisabled() || !syncService.getIsOnline() || sweepInFlight) return false;
    sweepInFlight = true;
    try {
      return await sweepLedger(guardCurrentConnectionGeneration());
    } catch (error) {
      if (!(error instanceof SyncCancelledError)) {
        log.warn('sweep failed — submits stay unconfirmed:', error);
      }
      return false;
    } finally {
      sweepInFlight = false;
    }
  },
};

async function confirmSubmit(sessionId: string, write: GuardedWriter): Promise<void> {
  const checkedAt = new Date().toISOString();
  await write(async (tx) => {
    await markSessionSubmitChecked(sessionId, { checkedAt, confirmed: true }, tx);
    const base = await databaseService.getConflictBase(SESSIONS, sessionId);
    const session = await getRecordById(SESSIONS, sessionId);
    if (!base || !session) return;
    // The submit's own change is still queued. Once the office has given the session back it must not submit it again.
    const { statuscode, kvt_submittedon } = session;
    await writeConflictBase(tx, SESSIONS, sessionId, { ...base, statuscode, kvt_submittedon });
  });
  log.info('submit confirmed on the server', { sessionId });
}

/** The labels of the sessions that the server was asked for; null for one that it says nothing of. */
async function readServerStatuses(
  sessionIds: readonly string[],
  quiet: boolean,
): Promise<Map<string, string | null>> {
  const batches = chunkIds(sessionIds.filter(isGuid));
  const fields = ['statuscode', 'kvt_submittedon'];
  const answers = await readServerRecords(SESSIONS, fields, batches, '[submit-confirm]', quiet);
  const statuses = new Map<string, string | null>();
  for (const [index, answer] of answers.entries()) {
    if (!answer) continue;
    const rows = new Map(recordEntries(answer).map(([id, row]) => [id.toLowerCase(), row]));
    for (const id of batches[index] ?? []) {
      const status = rows.get(id.toLowerCase())?.statuscode as StoredOption;
      statuses.set(id, optionLabel(status, SESSION_STATUS_CODES) || null);
    }
  }
  return statuses;
}

type GuardedWriter = (work: (tx: SqlTransaction) => Promise<unknown>) => Promise<void>;

/** Its writer writes nothing once the connection is gone that the ledger was read from. */
const guardedWriter =
  (checkGeneration: () => void): GuardedWriter =>
  (work) =>
    databaseService.transaction(async (tx) => {
      checkGeneration();
      await work(tx);
    });

async function sweepLedger(checkGeneration: () => void): Promise<boolean> {
  const submits = await getUnconfirmedSessionSubmits(SUBMIT_SWEEP_LIMIT);
  if (submits.length === 0) return false;
  log.info(`sweep: ${submits.length} submit(s) awaiting server confirmation`);
  const statuses = await readServerStatuses(
    submits.map(({ assignmentId }) => assignmentId),
    true,
  );
  if (statuses.size === 0) {
    log.warn(`sweep: could not read any of ${submits.length} outstanding submit(s) from the server`);
    return false;
  }
  const write = guardedWriter(checkGeneration);
  let hasChanged = false;
  for (const submit of submits) {
    const status = statuses.get(submit.assignmentId);
    if (status === 'Submitted') await endCutOffSubmit(submit, checkGeneration);
    // A submit that was confirmed once is never sent again: the office may have given the session back since.
    if (submit.confirmedAt) continue;
    if (status !== undefined && (await applyServerStatus(submit, status, write))) hasChanged = true;
  }
  return hasChanged;
}

/** Does what follows a submit when the app was closed, or the account left, before the submit came that far. */
async function endCutOffSubmit(
  { assignmentId: sessionId, confirmedAt }: SubmitLedgerRow,
  checkGeneration: () => void,
): Promise<void> {
  const session = await getRecordById(SESSIONS, sessionId);
  const submittedOn = session?.kvt_submittedon;
  if (await isOwnSubmit(sessionId, submittedOn)) {
    await keepSignedNote(sessionId, String(submittedOn), checkGeneration);
  } else if (confirmedAt) {
    // Another submit has taken its place since.
    checkGeneration();
    await forgetSentSubmits(sessionId);
  }
}

async function applyServerStatus(
  submit: SubmitLedgerRow,
  status: string | null,
  write: GuardedWriter,
): Promise<boolean> {
  const { assignmentId: sessionId, repushes } = submit;
  if (status === 'Submitted') {
    await confirmSubmit(sessionId, write);
    return true;
  }
  if (SUBMIT_TERMINAL_STATUSES.has(status)) {
    log.info('session is terminal on the server — closing its submit ledger row', { sessionId, status });
    await write((tx) => deleteSessionSubmitConfirmation(sessionId, tx));
    return true;
  }
  const repushed =
    status !== null && repushes < SUBMIT_REQUEUE_LIMIT && (await queueSubmitAgain(sessionId, write));
  const checkedAt = new Date().toISOString();
  await write((tx) => markSessionSubmitChecked(sessionId, { checkedAt, repushed }, tx));
  escalateIfStranded(submit, checkedAt);
  return repushed;
}

/** False when a change of the session is queued anyway. */
async function queueSubmitAgain(sessionId: string, write: GuardedWriter): Promise<boolean> {
  if ((await databaseService.getDirtyFieldsMap(SESSIONS, [sessionId])).size > 0) return false;
  log.note('server does not hold the submit and nothing is queued — re-queueing the flip', { sessionId });
  dataTrace.lossEvent('submit_discarded_by_server', { record_id: sessionId, table: SESSIONS });
  await write((tx) => tx.enqueueChange(SESSIONS, sessionId, 'update', ['statuscode', 'kvt_submittedon']));
  syncService.pushAfterMutation();
  return true;
}

function escalateIfStranded(submit: SubmitLedgerRow, checkedAt: string): void {
  const { assignmentId: sessionId, submittedOn, escalatedAt, repushes } = submit;
  const submittedAt = parseUtcMs(submittedOn);
  const elapsedMs = Date.parse(checkedAt) - submittedAt;
  if (escalatedAt || !submittedAt || elapsedMs < SUBMIT_ESCALATION_AGE_MS) return;
  log.warn(`submit unconfirmed for ${Math.round(elapsedMs / HOUR_MS)}h — the server has no record of it`, {
    sessionId,
  });
  const details = { record_id: sessionId, table: SESSIONS, elapsed_ms: elapsedMs, repushes };
  dataTrace.lossEvent('submit_unconfirmed', details, 'error');
  markSessionSubmitEscalated(sessionId, checkedAt).catch((error: unknown) => {
    log.warn('escalation stamp failed — the alarm may repeat:', error);
  });
}
