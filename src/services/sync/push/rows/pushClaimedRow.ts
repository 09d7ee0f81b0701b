// Pushes one queue row: claims it, sends it as it stands now, and settles it by the server's answer. What the row
// becomes when that fails is decided by `classifyPushFailure`.

import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { getRecordById } from '../../../../queries/records';
import { syncParts } from '../../syncParts';
import { claimQueueRow } from '../order/queueRows';
import type { RowPush } from '../PushContext';
import type { PostPushCallback, RowPushResult } from '../pushTypes';
import { classifyPushFailure } from '../refusals/classifyPushFailure';
import { settle, settleAnswer } from '../settleAnswer';
import { attestationOutcome } from '../signatures/attestationOutcome';
import { pushAttestationRecord } from '../signatures/pushAttestationRecord';
import { tracePush } from '../tracePush';
import { assertNotOnServer, mayBeOnServer } from './assertNotOnServer';
import { buildPushBody, type PushMethod } from './cleanRecordForPush';
import { dropLostReferences } from './dropLostReferences';
import { heldBackColumns, heldBackTravel, withEmptyColumns, withoutColumns } from './heldBackColumns';
import { pushDelete } from './pushDelete';
import { RowAttempt } from './RowAttempt';
import { dirtyColumnsOf } from './rowChanges';
import { sendRowToServer } from './sendRowToServer';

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
  // The attempt gathers what the push learns on its way: the claimed change, the content, the body
  // and whether an answer came. It is made outside the `try` so that the `catch` can hand it to
  // `classifyPushFailure` with whatever was known when a step threw.
  const attempt = new RowAttempt(push);
  try {
    // Without the `await`, a rejection would leave this function past the `catch` and
    // `classifyPushFailure` would never see it.
    return await sendAndSettle(attempt);
  } catch (error) {
    return classifyPushFailure(error, attempt);
  }
}

/**
 * Claims the row, then takes one of three ways: a delete, a signature or ordinary content. A
 * result from `waitsForEarlierRequest` or `beginSending` ends the attempt before its request goes
 * out.
 */
async function sendAndSettle(attempt: RowAttempt): Promise<RowPushResult> {
  const { beforeWrite, signal } = attempt.context;
  const claimed = await claimQueueRow(attempt.change, attempt.context);
  beforeWrite();
  const { tableName: table, recordId } = attempt.change;
  // Nothing is left to send or to settle, so the row counts as pushed without a request.
  if (!claimed) {
    log.debug(`queue row for ${table}/${recordId} is gone — nothing to push`);
    return { pushed: true };
  }
  const { change, record } = claimed;
  // From here on the claimed change stands in for the one the caller passed, both for the steps
  // below and for `classifyPushFailure`. The earlier sent values are taken over now, before
  // `pushContent` calls `recordSending`.
  attempt.change = change;
  attempt.content = record ?? null;
  attempt.earlierSentValues = change.sentValues;
  const waits = attempt.waitsForEarlierRequest();
  if (waits) return waits;

  // Deletes branch off before the local row is looked up. Further down, a delete whose record is
  // already gone from the database would be dropped as orphaned and never reach the server.
  if (change.operation === 'delete') {
    log.info(`DELETE ${table}/${recordId}`);
    const taken = attempt.beginSending();
    if (taken) return taken;
    await pushDelete(table, recordId, signal, attempt.hold);
    // Set as soon as the request resolves and before anything else can throw, so that a later
    // failure is not taken for a request without an answer.
    attempt.isAnswered = true;
    beforeWrite();
    return settle(attempt, []);
  }

  // `undefined` means that the claim brought no record, so it is read here. A `null` from the
  // claim is not read again and counts as missing.
  const row = record === undefined ? await getRecordById(table, recordId) : record;
  beforeWrite();
  if (!row) return dropOrphanedQueueRow(attempt);
  attempt.content = row;
  // Only a new attestation goes the signature way, and only with the flag on. An update, or an
  // insert with the flag off, is pushed as ordinary content.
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
  await databaseService.removePendingChange(id, { revision, beforeWrite: context.beforeWrite });
  return { pushed: true };
}

async function pushSignature(attempt: RowAttempt, row: SqlRow): Promise<RowPushResult> {
  const { beforeWrite, signal } = attempt.context;
  const { recordId } = attempt.change;
  // `??` calls `beginSending` only when no earlier request has to be waited for, so an attempt
  // that must wait is not marked as begun.
  const refusal = attempt.waitsForEarlierRequest() ?? attempt.beginSending();
  if (refusal) return refusal;
  log.info(`POST kvt_attestation/${recordId} to brevan-3.0's attestation endpoint`);
  // The callback stores the time first and then puts it into a copy of the row, so that the
  // attempt settles with the same `kvt_occurredon` as the database holds.
  const outcome = await pushAttestationRecord(row, signal, async (occurredOn) => {
    await syncParts.stampAttestationOccurredOn(recordId, occurredOn, beforeWrite);
    attempt.content = { ...row, kvt_occurredon: occurredOn };
  });
  attempt.isAnswered = true;
  beforeWrite();
  return attestationOutcome(attempt, outcome, 'brevan-3.0');
}

async function pushContent(attempt: RowAttempt, row: SqlRow): Promise<RowPushResult> {
  const { change, context, hold } = attempt;
  const { tableName: table, operation } = change;
  const callbacks = table === 'kvt_encounterassignment' ? validationPolling(attempt, row) : [];
  // Kept on the attempt before the first wait, so that they are there too when the push ends in
  // `classifyPushFailure`.
  attempt.callbacks = callbacks;
  const method: PushMethod = operation === 'insert' ? 'POST' : 'PATCH';
  const held = await heldBackColumns(change, row);
  // Both must finish before the request: if either rejects, nothing is sent. Held-back columns are
  // left out of what is sent, but go into the record of the sending through `withEmptyColumns`.
  const [sendable] = await Promise.all([
    dropLostReferences(table, withoutColumns(row, held), context),
    attempt.recordSending(withEmptyColumns(row, held)),
  ]);
  const body = buildPushBody(change, sendable, method);
  const heldBack = [...new Set([...held, ...heldBackTravel(change, row)])];
  context.beforeWrite();
  attempt.body = body;
  tracePush(attempt, method, body);
  // Asked a second time because the waits since the check in `sendAndSettle` give time for things
  // to change.
  const waits = attempt.waitsForEarlierRequest();
  if (waits) return waits;
  // Comes before `beginSending`: when it rejects, the row has not been sent by this attempt.
  if (mayBeOnServer(attempt)) await assertNotOnServer(attempt);
  const taken = attempt.beginSending();
  if (taken) return taken;
  const answer = await sendRowToServer(method, table, body, context.signal, hold);
  attempt.isAnswered = true;
  context.beforeWrite();

  return settleAnswer(attempt, { row, answer, callbacks, heldBack });
}

/**
 * Returns the callbacks without running them. A submitted assignment gets none, even when its
 * validation status is `Pending`.
 */
function validationPolling({ change }: RowAttempt, row: SqlRow): PostPushCallback[] {
  const { recordId, operation, dirtyFields } = change;
  if (row.statuscode === 'Submitted') {
    log.info(`pushing submitted encounter assignment ${recordId} (status=${row.statuscode})`);
    return [];
  }
  const dirty = dirtyColumnsOf(dirtyFields);
  // An unknown column list counts as a schedule change. An update of `kvt_location_id` alone polls
  // whatever the validation status; an insert polls only when that is `Pending`.
  const changesSchedule =
    operation === 'update' && (!dirty || ASSIGNMENT_SCHEDULE_COLUMNS.some((column) => dirty.has(column)));
  if (row.kvt_validationstatus !== 'Pending' && !changesSchedule) return [];
  return [{ kind: 'validationPolling', run: () => syncParts.enqueueValidationPolling(recordId) }];
}
