// Pushes one queue row: claims it, sends it as it stands now, and settles it by the server's answer. What the row
// becomes when that fails is decided by `classifyPushFailure`.

import { databaseService } from '../../../database/databaseService';
import type { SettleOptions } from '../../../database/settlePendingChange';
import { SESSION_DATA_TABLES } from '../../../database/syncedTables';
import type { SqlRow } from '../../../database/types';
import { updateRecordVersion } from '../../../queries/records';
import { isUsableEtag } from '../../../shared/entityTags';
import { SyncCancelledError } from '../../../shared/SyncCancelledError';
import { featureFlagService } from '../../flags/featureFlagService';
import { dataTrace } from '../../logger/dataTrace';
import { isLevelLogged, logger } from '../../logger/logger';
import { BREADCRUMB_ONLY } from '../../logger/logRecord';
import { syncCallbacks } from '../syncCallbacks';
import { NO_ACTIVE_PROMPT, oweActivePrompt, withoutNewActivePrompt } from './activePrompt';
import { assertNotOnServer, mayBeOnServer } from './assertNotOnServer';
import { assignedVersionOf } from './assignedVersionOf';
import { attestationOutcome, signatureUploads } from './attestationOutcome';
import { buildPushBody } from './buildPushBody';
import { classifyPushFailure } from './classifyPushFailure';
import type { PushMethod } from './cleanRecordForPush';
import type { RowPush } from './PushContext';
import { pushAttestationRecord } from './pushAttestationRecord';
import { pushDelete } from './pushDelete';
import type { PostPushCallback, RowPushResult } from './pushTypes';
import { claimQueueRow } from './queueRows';
import { RowAttempt } from './RowAttempt';
import { rebaseFor } from './rebaseFor';
import { dirtyColumnsOf } from './rowChanges';
import { sendRowToServer } from './sendRowToServer';

/**
 * Takes one change from the local queue to the server and settles the queue by the answer. The
 * steps share one `RowAttempt` and fill it in as they go: the claimed change, the content, the
 * body and whether an answer came. `classifyPushFailure` gets the same object, so each field has
 * to be set before the next step that may throw. After the claim, the path splits into delete,
 * signature and ordinary content, and `beforeWrite` is called again after the long waits and
 * handed on to the database writes.
 */
type Row = Record<string, unknown>;

/** A pushed change of one of them makes the server validate the session again. */
const ASSIGNMENT_SCHEDULE_COLUMNS: readonly string[] = [
  'statuscode',
  'kvt_periodstart',
  'kvt_periodend',
  'kvt_duration',
  'kvt_encounterpractitioner_id',
  'kvt_careplanactivity_id',
  'kvt_authorizationservice_id',
  'kvt_location_id',
  'kvt_bcbasupervisionviatelehealth',
];

const log = logger.child('Sync');

/** Rejects with cancellations, sign-in failures and unexpected errors; every other failure becomes a result. */
export async function pushClaimedRow(push: RowPush): Promise<RowPushResult> {
  const attempt = new RowAttempt(push);
  try {
    // The `await` matters: without it the promise would leave the `try` at once, and a rejection
    // would never reach the `catch`.
    return await sendAndSettle(attempt);
  } catch (error) {
    return classifyPushFailure(error, attempt);
  }
}

async function sendAndSettle(attempt: RowAttempt): Promise<RowPushResult> {
  const { beforeWrite, signal } = attempt.context;
  const claimed = await claimQueueRow(attempt.change, attempt.context);
  beforeWrite();
  const { tableName: table, recordId } = attempt.change;
  if (!claimed) {
    log.debug(`queue row for ${table}/${recordId} is gone — nothing to push`);
    // With no queue row left there is nothing to retry, so this counts as pushed.
    return { pushed: true };
  }
  const { change, record } = claimed;
  // From here on the claimed change replaces the one that the attempt began with; its `revision`
  // goes along with the later removal or attempt count.
  attempt.change = change;
  attempt.content = record ?? null;
  const waits = attempt.waitsForEarlierRequest();
  if (waits) return waits;

  if (change.operation === 'delete') {
    log.info(`DELETE ${table}/${recordId}`);
    const taken = attempt.beginSending();
    if (taken) return taken;
    await pushDelete(table, recordId, signal, attempt.hold);
    // Set before `beforeWrite`, so that if that throws, the failure is judged with the answer
    // already on record.
    attempt.isAnswered = true;
    beforeWrite();
    return settle(attempt, []);
  }

  // `undefined` leads to a lookup here; any other value from the claim is taken as it is, and an
  // empty one ends as an orphan.
  const row = record === undefined ? await databaseService.getRecordById(table, recordId) : record;
  beforeWrite();
  if (!row) return dropOrphanedQueueRow(attempt);
  attempt.content = row;
  // An update of an attestation, or an insert while the flag is off, takes the ordinary content
  // path.
  const isSignature = table === 'kvt_attestation' && change.operation === 'insert';
  return isSignature && featureFlagService.isEnabled('enableSessionNoteSignatures')
    ? pushSignature(attempt, row)
    : pushContent(attempt, row);
}

async function dropOrphanedQueueRow({ change, context }: RowAttempt): Promise<RowPushResult> {
  const { id, tableName: table, recordId, operation, revision } = change;
  log.debug(`record ${table}/${recordId} not found locally, removing pending change`);
  dataTrace.lossEvent(
    'change_orphaned',
    { table, record_id: recordId, op: operation, reason: 'record_missing_local' },
    'info',
  );
  // `delivered` is not passed, unlike in `settle`, because this call sent nothing.
  await databaseService.removePendingChange(id, { revision, beforeWrite: context.beforeWrite });
  return { pushed: true };
}

async function pushSignature(attempt: RowAttempt, row: SqlRow): Promise<RowPushResult> {
  const { beforeWrite, signal } = attempt.context;
  const { recordId } = attempt.change;
  // `beginSending` runs only when no earlier request is in the way; otherwise `??` skips it and
  // the row isn't marked as being sent.
  const refusal = attempt.waitsForEarlierRequest() ?? attempt.beginSending();
  if (refusal) return refusal;
  log.info(`POST kvt_attestation/${recordId} to brevan-3.0's attestation endpoint`);
  // The callback stores the date locally and then renews `attempt.content`, so that later steps
  // see the row with the date it was stamped with.
  const outcome = await pushAttestationRecord(row, signal, async (occurredOn) => {
    await syncCallbacks.stampAttestationOccurredOn(recordId, occurredOn, beforeWrite);
    attempt.content = { ...row, kvt_occurredon: occurredOn };
  });
  attempt.isAnswered = true;
  beforeWrite();
  return attestationOutcome(attempt, outcome, 'brevan-3.0');
}

async function pushContent(attempt: RowAttempt, row: SqlRow): Promise<RowPushResult> {
  const { change, context, hold } = attempt;
  const { tableName: table, recordId, operation } = change;
  const callbacks = table === 'kvt_encounterassignment' ? validationPolling(attempt, row) : [];
  const method: PushMethod = operation === 'insert' ? 'POST' : 'PATCH';
  // When this hands back another object than `row`, a prompt was held back. The identity test
  // `sent === row` decides on that twice: for the content recorded below and for the rebase after
  // the answer.
  const sent = await withoutNewActivePrompt(table, row);
  // Both must succeed before anything goes out: if either rejects, the request is never made.
  const [body] = await Promise.all([
    buildPushBody(change, sent, method, context),
    attempt.recordSending(sent === row ? row : { ...sent, ...NO_ACTIVE_PROMPT }),
  ]);
  context.beforeWrite();
  attempt.body = body;
  tracePush(attempt, method, body);
  // Asked again, since another request for the row may have begun during the waits above.
  const waits = attempt.waitsForEarlierRequest();
  if (waits) return waits;
  if (mayBeOnServer(attempt)) await assertNotOnServer(attempt);
  // Comes last, after the check against the server, so that no wait lies between taking the turn
  // and sending.
  const taken = attempt.beginSending();
  if (taken) return taken;
  const answer = await sendRowToServer(method, table, body, context.signal, hold);
  attempt.isAnswered = true;
  context.beforeWrite();

  const hadVersion = isUsableEtag(row.version);
  const version = assignedVersionOf(answer, body.version);
  if (!hadVersion && version) await stampFirstVersion(attempt, version);
  const isAnswerEmpty = !answer || Object.keys(answer).length === 0;
  const isSessionInsert = operation === 'insert' && SESSION_DATA_TABLES.includes(table);
  // An insert whose answer has fields but yields no version stays queued. An answer of `{}` or
  // none at all is settled, and so is a row that had a usable version before.
  if (isSessionInsert && !hadVersion && !version && !isAnswerEmpty) return keepUnacknowledged(attempt);
  const delivered = sent === row ? row : await oweActivePrompt(recordId, row);
  return settle(attempt, callbacks, rebaseFor(table, delivered, version));

  async function stampFirstVersion({ context: { beforeWrite } }: RowAttempt, first: string): Promise<void> {
    // The server has answered by now, so a failed stamp is logged and the push still goes on to be
    // settled; a cancellation alone is passed on.
    try {
      await updateRecordVersion(table, recordId, first, beforeWrite);
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.debug(`[sync] first-round-trip version stamp failed for ${table}/${recordId}:`, error);
    }
  }
}

/** The server took the row but gave it no version: whether it really holds it shows with the next push. */
async function keepUnacknowledged({ change, context }: RowAttempt): Promise<RowPushResult> {
  const { id, tableName: table, recordId, operation, revision } = change;
  // Serves the log and the trace: with 2 earlier attempts both say 3. The stored count is raised
  // by the call below.
  const attempts = change.attempts + 1;
  await databaseService.incrementPendingAttempt(id, revision, context.beforeWrite);
  log.warn(
    `[sync] push NOT acknowledged for ${table}/${recordId} (attempt ${attempts}): 2xx with no server-assigned version — keeping the queued row`,
    BREADCRUMB_ONLY,
  );
  dataTrace.lossEvent('write_unacknowledged', { table, record_id: recordId, op: operation, attempts });
  return { pushed: false };
}

async function settle(
  { change, context }: RowAttempt,
  callbacks: PostPushCallback[],
  rebase?: Pick<SettleOptions, 'rebase'>,
): Promise<RowPushResult> {
  const { id, tableName, revision, operation } = change;
  await databaseService.removePendingChange(id, {
    revision,
    delivered: operation,
    ...rebase,
    beforeWrite: context.beforeWrite,
  });
  // Holds for a deleted attestation too, since deletes also settle here.
  const postPushCallbacks = tableName === 'kvt_attestation' ? [...callbacks, signatureUploads] : callbacks;
  return { pushed: true, postPushCallbacks };
}

function validationPolling({ change }: RowAttempt, row: SqlRow): PostPushCallback[] {
  const { recordId, operation, dirtyFields } = change;
  if (row.statuscode === 'Submitted') {
    log.info(`pushing submitted encounter assignment ${recordId} (status=${row.statuscode})`);
    return [];
  }
  const dirty = dirtyColumnsOf(dirtyFields);
  // An update without a list of changed columns counts as touching the schedule. With
  // `kvt_duration` in the list it polls; with other columns alone, or for an insert, polling
  // depends on the status `Pending`.
  const changesSchedule =
    operation === 'update' && (!dirty || ASSIGNMENT_SCHEDULE_COLUMNS.some((column) => dirty.has(column)));
  if (row.kvt_validationstatus !== 'Pending' && !changesSchedule) return [];
  return [{ kind: 'validationPolling', run: () => syncCallbacks.enqueueValidationPolling(recordId) }];
}

function tracePush({ change }: RowAttempt, method: PushMethod, body: Row): void {
  const { tableName: table, recordId } = change;
  const names = Object.keys(body);
  if (isLevelLogged('info'))
    log.info(`${method} ${table}/${recordId} (${names.length} cols: ${names.join(', ')})`);
  const dirty = method === 'PATCH' ? dirtyColumnsOf(change.dirtyFields) : null;
  const fields: Row = {};
  for (const name of names) {
    // A column that the push clears is therefore missing from the trace, though the log line above
    // names it.
    if (body[name] === null) continue;
    const column = name.toLowerCase();
    // A PATCH is traced by its changed columns plus `id` and `version`: with `kvt_duration`
    // changed, an unchanged `statuscode` in the body is left out. A POST, or a PATCH without a
    // column list, is traced with all its non-null fields.
    if (!dirty || dirty.has(column) || column === 'version' || column === 'id') fields[name] = body[name];
  }
  dataTrace.captureRecord('push', { table, recordId, op: method, fields });
}
