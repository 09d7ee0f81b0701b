// What follows once the server took a row: it gets its new version and leaves the queue, unless the answer leaves open
// whether the server really holds it.

import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import type { SettleOptions } from '../../../database/queue/settlePendingChange';
import { SESSION_DATA_TABLES } from '../../../database/tables/syncedTables';
import { dataTrace } from '../../../ground/logger/dataTrace';
import { logger } from '../../../ground/logger/logger';
import { updateRecordVersion } from '../../../queries/records';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { isUsableEtag } from '../../../shared/ids/entityTags';
import type { PostPushCallback, RowPushResult } from './pushTypes';
import { assignedVersionOf } from './rows/assignedVersionOf';
import { oweColumns } from './rows/heldBackColumns';
import type { RowAttempt } from './rows/RowAttempt';
import { rebaseFor } from './rows/rebaseFor';
import { signatureUploads } from './signatures/attestationOutcome';

type Row = Record<string, unknown>;

interface TakenRow {
  /** The local row as it was read for the push. */
  row: SqlRow;
  /**
   * Null when nothing was said of the row, which `settleAnswer` treats otherwise than an answer
   * without a version.
   */
  answer: Row | null;
  callbacks: PostPushCallback[];
  /** The columns that the request left out. */
  heldBack: readonly string[];
}

const log = logger.child('Sync');

/**
 * Judges by `row` as it was before the push, so stamping a version doesn't change `hadVersion`.
 * For example, an insert into a session data table that had no usable version stays queued when
 * its answer is an object without a new version; with an answer of null, or with a version, it is
 * settled.
 */
export async function settleAnswer(
  attempt: RowAttempt,
  { row, answer, callbacks, heldBack }: TakenRow,
): Promise<RowPushResult> {
  const { tableName: table, operation } = attempt.change;
  const hadVersion = isUsableEtag(row.version);
  const version = assignedVersionOf(answer, attempt.body?.version);
  if (!hadVersion && version) await stampFirstVersion(attempt, version);
  const isSessionInsert = operation === 'insert' && SESSION_DATA_TABLES.includes(table);
  if (isSessionInsert && answer && !hadVersion && !version) return keepUnacknowledged(attempt);
  // Comes before `settle` takes the change from the queue: if this throws, the change is still
  // queued, and the held-back columns aren't lost with it.
  const delivered = await oweColumns(attempt.change, row, heldBack);
  return settle(attempt, callbacks, rebaseFor(table, delivered, version));
}

/**
 * The server has answered by now, so a failed stamp is only logged and settling goes on with the
 * same version. A cancellation is passed on and stops `settleAnswer` before the queue is touched.
 */
async function stampFirstVersion({ change, context }: RowAttempt, version: string): Promise<void> {
  const { tableName: table, recordId } = change;
  try {
    await updateRecordVersion(table, recordId, version, context.beforeWrite);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.debug(`[sync] first-round-trip version stamp failed for ${table}/${recordId}:`, error);
  }
}

/** The server took the row but gave it no version: whether it really holds it shows with the next push. */
async function keepUnacknowledged({ change, context }: RowAttempt): Promise<RowPushResult> {
  const { id, tableName: table, recordId, operation, revision } = change;
  // For the log and the trace only; the stored count is raised by the call below.
  const attempts = change.attempts + 1;
  await databaseService.incrementPendingAttempt(id, revision, context.beforeWrite);
  log.note(
    `[sync] push NOT acknowledged for ${table}/${recordId} (attempt ${attempts}): 2xx with no server-assigned version — keeping the queued row`,
  );
  dataTrace.lossEvent('write_unacknowledged', { table, record_id: recordId, op: operation, attempts });
  return { pushed: false };
}

/**
 * Removes the change by its id together with the revision that was pushed, then hands back the
 * callbacks. For `kvt_attestation`, `signatureUploads` comes last, in a new list, so the caller's
 * own isn't altered.
 */
export async function settle(
  { change, context }: RowAttempt,
  callbacks: PostPushCallback[],
  rebase?: Pick<SettleOptions, 'rebase'>,
): Promise<RowPushResult> {
  const { id, tableName, revision } = change;
  await databaseService.removePendingChange(id, {
    revision,
    delivered: change,
    ...rebase,
    beforeWrite: context.beforeWrite,
  });
  const postPushCallbacks = tableName === 'kvt_attestation' ? [...callbacks, signatureUploads] : callbacks;
  return { pushed: true, postPushCallbacks };
}
