// Settles a queued signature by what the server said to it. A refused one stays on the device, except where the note
// already carries somebody else's.

import { databaseService } from '../../../../database/databaseService';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { notifyCaregiverSignatureDropped, notifyCosignatureDropped } from '../../status/syncNotices';
import { syncParts } from '../../syncParts';
import { countFailedAttempt } from '../order/queueRows';
import type { PostPushCallback, RowPushResult } from '../pushTypes';
import { recordPushFailure } from '../refusals/pushFailures';
import type { RowAttempt } from '../rows/RowAttempt';
import type { AttestationOutcome, AttestationRefusal } from './attestationRefusals';

/**
 * Only these two refusals take the signature off this device as well, through `dropSignature`. A
 * refusal with a code outside this list goes to `keepRefusedSignature`, so a code added here
 * starts to delete.
 */
const DROPPED_CODES: readonly string[] = ['already_cosigned', 'already_signed'];
/** The note moved on, or isn't submitted yet: nothing to look into. */
const EXPECTED_CODES: readonly string[] = ['note_version_changed', 'note_not_submitted'];

/**
 * Compared exactly with the signature's `kvt_name` in `dropSignature`; a signature stored under
 * another spelling would bring up the caregiver notice.
 */
const PROVIDER_SIGNATURE = 'Service Provider Live Signature';

const log = logger.child('Sync');

export const signatureUploads: PostPushCallback = {
  kind: 'signatureUploads',
  // `syncParts` is read when the callback runs, not when this module loads, so the part may be
  // connected later.
  run: () => syncParts.kickSignatureUploads(),
};

/** The label names the server that answered. */
export async function attestationOutcome(
  attempt: RowAttempt,
  outcome: AttestationOutcome,
  label: string,
): Promise<RowPushResult> {
  const { change, context } = attempt;
  const { id, revision } = change;
  switch (outcome.outcome) {
    case 'recorded':
      // `delivered` goes along only here, where the server has confirmed the record; both refusal
      // paths leave it out.
      await databaseService.removePendingChange(id, {
        revision,
        delivered: change,
        beforeWrite: context.beforeWrite,
      });
      // The drawing follows its record: the upload is handed back as a callback and not started
      // here, and only this outcome asks for it.
      return { pushed: true, postPushCallbacks: [signatureUploads] };
    case 'refused':
      if (DROPPED_CODES.includes(outcome.code)) await dropSignature(attempt, outcome);
      else await keepRefusedSignature(attempt, outcome, label);
      // `pushed` means settled here, not recorded. Either branch has taken the change out of the
      // queue, so there is nothing left to send.
      return { pushed: true };
    case 'retry':
      return retryLater(attempt, outcome);
  }
}

async function dropSignature(
  { change, content, context }: RowAttempt,
  { code, cosigner }: AttestationRefusal,
): Promise<void> {
  const { id, recordId, revision } = change;
  // The signature goes first and its queue entry second. If discarding throws, the entry is still
  // queued and the next push meets the same refusal again.
  await syncParts.discardSignature(recordId, context.beforeWrite);
  await databaseService.removePendingChange(id, { revision, beforeWrite: context.beforeWrite });
  traceRefusal(change.recordId, change.operation, code, false, 'info');
  // The else branch stands for `already_cosigned` only because `DROPPED_CODES` holds two codes. A
  // third one would be announced as a lost co-signature.
  if (code === 'already_signed') {
    log.info('[sync] caregiver signature dropped: brevan-3.0 says this note version already holds one');
    // Who submitted on two devices has signed the note, and misses nothing.
    if (content?.kvt_name !== PROVIDER_SIGNATURE) notifyCaregiverSignatureDropped();
  } else {
    log.info('[sync] co-signature dropped: brevan-3.0 says another BCBA already co-signed the note');
    notifyCosignatureDropped(cosigner ?? null);
  }
}

async function keepRefusedSignature(
  { change, context }: RowAttempt,
  { code, status }: AttestationRefusal,
  label: string,
): Promise<void> {
  const { id, recordId, revision, operation } = change;
  // Runs before the queue entry is removed, so a failure here leaves the change queued. An update
  // or a delete leaves the upload alone.
  if (operation === 'insert') await syncParts.refuseSignatureUpload(recordId, code, context.beforeWrite);
  await databaseService.removePendingChange(id, { revision, beforeWrite: context.beforeWrite });
  const isKept = operation !== 'delete';
  const isExpected = EXPECTED_CODES.includes(code);
  traceRefusal(recordId, operation, code, isKept, isExpected ? 'info' : 'warn');
  // Codes from `EXPECTED_CODES` add the `BREADCRUMB_ONLY` fields to the entry; for others the
  // spread of `false` adds nothing.
  log.warn(
    `[sync] signature ${operation} refused by ${label} — ${isKept ? 'kept on this device, ' : ''}no longer pushed`,
    { status, code, ...(isExpected && BREADCRUMB_ONLY) },
  );
}

async function retryLater(
  attempt: RowAttempt,
  { status, code, transient }: Extract<AttestationOutcome, { outcome: 'retry' }>,
): Promise<RowPushResult> {
  const { change, context } = attempt;
  // A transient failure says nothing about the signature, so it uses up no attempt and leaves no
  // push failure; it is only marked as uncertain.
  if (transient) {
    attempt.recordUncertain();
  } else {
    await countFailedAttempt(change, null, context);
    recordPushFailure({
      tableName: change.tableName,
      error: `brevan-3.0 attestation endpoint: HTTP ${status}${code ? ` ${code}` : ''}`,
      item: `insert kvt_attestation/${change.recordId}`,
    });
  }
  // For the log alone: with two attempts on the change, a counted failure reads as attempt 3 and a
  // transient one still as attempt 2.
  const attempts = change.attempts + (transient ? 0 : 1);
  log.note(
    `[sync] signature not recorded by brevan-3.0 (attempt ${attempts}${transient ? ', transient' : ''}): status=${status} code=${code}`,
  );
  return { pushed: false, transient };
}

function traceRefusal(
  recordId: string,
  operation: string,
  code: string,
  isKept: boolean,
  level: 'info' | 'warn',
): void {
  dataTrace.lossEvent(
    'change_discarded',
    {
      table: 'kvt_attestation',
      record_id: recordId,
      op: operation,
      reason: 'attestation_refused',
      code,
      kept_on_device: isKept,
    },
    level,
  );
}
