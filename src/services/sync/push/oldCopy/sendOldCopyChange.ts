// Sends one change of an old copy. That a send begins is written into the copy first, so that a pass that is cut off
// leaves no doubt about which changes may have reached the server.

import type { SqlRow } from '../../../../database/base/types';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { apiClient } from '../../../api/apiClient';
import { cycleVerifiedSubject } from '../../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
import type { PushChange } from '../../../http/pushLines';
import { httpStatusOf, rethrowIfCancelled } from '../../../http/requestErrors';
import { acquirePushHold, markPushHoldSent, type PushHold, releasePushHold } from '../order/pushHolds';
import { enqueueBrevanPushChange } from '../platform/brevanPushBatches';
import { brevanPushOrgId, rowVersionFromEtag } from '../platform/brevanPushRoute';
import { mayPass, pushVerdictOf } from '../refusals/pushVerdict';
import { assignedVersionOf } from '../rows/assignedVersionOf';
import { cleanRecordForPush } from '../rows/cleanRecordForPush';
import { dropUnheldLookups } from '../rows/dropUnheldLookups';
import { LookupCheckUnavailable } from '../rows/LookupCheckUnavailable';
import { dirtyColumnsOf } from '../rows/rowChanges';
import { pushAttestationRecord } from '../signatures/pushAttestationRecord';
import type { OldCopyPass } from './OldCopyPass';
import { type OldCopyChange, versionOf } from './oldCopyChanges';
import { type OldCopyHoldReason, OldCopyWriteFailed, writeOldCopyRecord } from './oldCopyRecords';
import { verifyOldCopyChange } from './verifyOldCopyChange';

/** "stop": nothing goes out now. "later": this one can't be told or sent now. Else why it is held. */
export type OldCopySendResult = 'sent' | 'stop' | 'later' | OldCopyHoldReason;

type Row = Record<string, unknown>;

/**
 * What both ways of sending need. The hold must be owned by this send until it ends.
 */
interface OldCopySend {
  pass: OldCopyPass;
  change: OldCopyChange;
  hold: PushHold;
  /** Null for a delete and for a signature. */
  payload: Row | null;
}

/**
 * Asks for the stored row in the answer, which is where a create finds the version it was given.
 */
const REPRESENTATION = { Prefer: 'return=representation' };

const log = logger.child('OldCopyPush');

/**
 * Takes the hold on the record, verifies the change, prepares the payload, marks the change as
 * sending and only then sends. Failures become a result where they concern this change or the
 * connection; those that must end the pass are thrown.
 */
export async function sendOldCopyChange(
  pass: OldCopyPass,
  change: OldCopyChange,
): Promise<OldCopySendResult> {
  const { tableName: table, recordId } = change;
  const hold = acquirePushHold(table, recordId, { generation: pass.generation });
  // Without the hold on the record nothing may be sent, so the change waits for a later pass.
  if (!hold) return 'later';
  try {
    // A "sending" mark left by an earlier pass means that the server may already have this change,
    // which the verification takes into account.
    const mayHaveLanded = pass.records.get(change.id)?.state === 'sending';
    const verdict = await verifyOldCopyChange(change, mayHaveLanded, pass.signal);
    if (verdict === 'landed') return 'sent';
    if (verdict !== 'sendable') return verdict;
    // Built before the mark is written, so that a failed lookup check doesn't leave a change
    // marked as sending that never went out.
    const payload = await payloadOf(pass, change);
    if (!markPushHoldSent(hold)) return 'later';
    await markSending(pass, change);
    // The await matters: without it a rejected send would pass by the catch, and the hold would be
    // released while the request is still running.
    return await send({ pass, change, hold, payload });
  } catch (error) {
    return resultOfFailure(error, pass, change);
  } finally {
    releasePushHold(hold);
  }
}

/**
 * Only an attestation that never got a version from the server counts, and only while the feature
 * is enabled. Otherwise it goes out like an ordinary row.
 */
const isSignature = ({ tableName, operation, row }: OldCopyChange): boolean =>
  tableName === 'kvt_attestation' &&
  operation !== 'delete' &&
  row !== null &&
  versionOf(row) === null &&
  featureFlagService.isEnabled('enableSessionNoteSignatures');

async function payloadOf({ copy }: OldCopyPass, change: OldCopyChange): Promise<Row | null> {
  const { tableName: table, operation, row, dirtyFields = null } = change;
  if (operation === 'delete' || !row || isSignature(change)) return null;
  // Lookups are checked against the old copy's own database, not the one of the signed-in account.
  const record = await dropUnheldLookups<Row>(table, row, { db: copy.db, dbId: copy.id });
  // A row with a version exists on the server and is patched; one without is created.
  const method = versionOf(row) ? 'PATCH' : 'POST';
  return cleanRecordForPush(record, method, table, operation === 'insert', dirtyColumnsOf(dirtyFields));
}

async function markSending({ copy }: OldCopyPass, { id }: OldCopyChange): Promise<void> {
  try {
    await copy.write([writeOldCopyRecord(id, 'sending')]);
  } catch (error) {
    log.note(
      '[sync] an old copy row could not be marked as sending: the pass stops, the row stays unsent',
      error,
    );
    // Without the mark, a send that is cut off would look as if it had never begun. The error
    // therefore ends the whole pass before anything goes out.
    throw new OldCopyWriteFailed(error);
  }
}

function send(request: OldCopySend): Promise<OldCopySendResult> {
  const { pass, change } = request;
  // Signatures take their own route whichever API serves the other rows.
  if (isSignature(change) && change.row) return sendSignature(pass, change.row);
  const orgId = brevanPushOrgId();
  return orgId === null ? sendToRecordApi(request) : sendToPlatform(request, orgId);
}

async function sendSignature({ copy, signal }: OldCopyPass, row: SqlRow): Promise<OldCopySendResult> {
  // The time of signing that comes back through the callback is stored in the copy's row.
  const outcome = await pushAttestationRecord(row, signal, (occurredOn) =>
    copy.write([
      ['UPDATE kvt_attestation SET kvt_occurredon = ? WHERE id = ?', [occurredOn, row.id ?? null]],
    ]),
  );
  if (outcome.outcome === 'recorded') return 'sent';
  // A transient failure stops the pass and leaves the change for later. Anything else holds it as
  // refused, even a retry that isn't transient.
  return outcome.outcome === 'retry' && outcome.transient ? 'stop' : 'refused';
}

async function sendToPlatform(
  { pass, change, hold, payload }: OldCopySend,
  orgId: string,
): Promise<OldCopySendResult> {
  const { signal } = pass;
  const { tableName: t, recordId: id, operation } = change;
  // The id and the version travel in fields of their own, so they are taken out of the row. A
  // delete has no payload and leaves these empty.
  const { id: _id, version, ...row } = payload ?? {};
  const line: PushChange =
    operation === 'delete'
      ? { t, id, op: 'delete' }
      : { t, id, op: 'upsert', base: rowVersionFromEtag(version), row };
  const result = await enqueueBrevanPushChange(line, {
    orgId,
    signal,
    expectSubject: cycleVerifiedSubject(signal),
    // The change is queued for a batch, so the queue gets a way to ask whether the hold is still
    // owned.
    stillHeld: () => markPushHoldSent(hold),
  });
  // No result and a retry say nothing about the change itself, so they come before the checks that
  // would hold it.
  if (!result || result.retry) return 'stop';
  if (result.conflict) return 'conflict';
  // An answer of "unchanged" is not taken as delivery, even if it is ok: the change is held and
  // stays in the copy.
  return result.ok && !result.unchanged ? 'sent' : 'refused';
}

async function sendToRecordApi({ pass, change, payload }: OldCopySend): Promise<OldCopySendResult> {
  const { tableName: table, recordId, operation, row } = change;
  const options = { signal: pass.signal, expectSubject: cycleVerifiedSubject(pass.signal) };
  if (operation === 'delete') {
    await apiClient.delete(`/tables/${table}/${recordId}`, options);
    return 'sent';
  }
  if (!payload || !row) return 'no-local-row';
  const version = versionOf(row);
  if (version !== null) {
    // The server applies the patch only if its row still has this version. Otherwise it answers
    // 412, which ends as "conflict".
    const headers = { ...REPRESENTATION, 'If-Match': version };
    await apiClient.patch(`/tables/${table}/${recordId}`, payload, { ...options, headers });
    return 'sent';
  }
  const { data } = await apiClient.post<Row | ''>(`/tables/${table}`, payload, {
    ...options,
    headers: REPRESENTATION,
  });
  // An empty body of a successful create counts as sent. A body with fields must also show an
  // assigned version, or the change is held as not acknowledged.
  const isEmpty = !data || Object.keys(data).length === 0;
  return isEmpty || assignedVersionOf(data, payload.version) ? 'sent' : 'not-acknowledged';
}

function resultOfFailure(
  error: unknown,
  { signal }: OldCopyPass,
  { operation }: OldCopyChange,
): OldCopySendResult {
  // These checks come before any status is read, because a failed write to the copy, a cancelled
  // sync or another identity must end the pass and not hold the change.
  if (error instanceof OldCopyWriteFailed) throw error;
  if (error instanceof LookupCheckUnavailable) return 'later';
  if (error instanceof SyncCancelledError || error instanceof SlotIdentityMismatchError) throw error;
  rethrowIfCancelled(error, signal);
  // An error without a status never got an answer, so the pass stops and the change isn't blamed.
  const status = httpStatusOf(error);
  // Of an old copy, too, a 403 speaks of the account and not of the change.
  if (mayPass(pushVerdictOf(error)) || status === undefined || status === 403) return 'stop';
  if (status === 412) return 'conflict';
  // A 409 means that the row exists only when the change is a create. For an update or a delete it
  // is a plain refusal.
  return status === 409 && operation === 'insert' ? 'row-exists' : 'refused';
}
