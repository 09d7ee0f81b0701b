// Uploads the signature drawings that wait in an old copy.

import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../../../../config/constants';
import { syncParts } from '../../syncParts';
import {
  hasSignatureUploadStatus,
  isPermanentSignatureUploadError,
  signatureUploadRetryAfterMs,
} from '../signatures/SignatureUploadError';
import { SIGNATURE_UPLOAD_RETRY_DELAYS_MS } from '../signatures/signatureUploadDelays';
import type { OldCopyPass } from './OldCopyPass';
import { type OldCopyRecord, oldCopyTableExists, writeOldCopyRecord } from './oldCopyRecords';

/**
 * A row of the copy's own upload queue. The refusal time is optional, because the table is read
 * with all the columns it happens to have.
 */
interface QueuedSignature {
  attestationId: string;
  svg: string;
  refusedAt?: string | null;
}

/** Whether a later pass has something left to try. `queueHasMore` tells so of the copy's changes. */
export async function pushOldCopySignatures(pass: OldCopyPass, queueHasMore: boolean): Promise<boolean> {
  const { copy, records, tally } = pass;
  if (!(await oldCopyTableExists(copy, 'signature_upload_queue'))) return false;
  const signatures = await copy.db.executeSql<QueuedSignature>(
    'SELECT * FROM signature_upload_queue ORDER BY createdAt',
  );
  // Read after the queue has been pushed, so a record that went out earlier in this pass no longer
  // holds its drawing back.
  const queuedIds = await readQueuedAttestations(pass);
  let hasMore = false;
  let isStopped = false;
  for (const signature of signatures) {
    // Already refused before this push looked at it, so it is neither tried nor counted.
    if (signature.refusedAt) continue;
    // Signatures share the table of marks with the changes, and the prefix keeps their ids apart.
    const markId = `signature:${signature.attestationId}`;
    const record = records.get(markId);
    if (record?.state === 'held' || queuedIds.has(signature.attestationId.toLowerCase())) {
      tally.signaturesHeld += 1;
      // The drawing waits for its record. Another pass helps only if the queue itself has
      // something left to try; behind a record that is held for good, the copy may settle.
      if (!record && queueHasMore) hasMore = true;
      continue;
    }
    // For a signature the time in a "sending" mark is when the next try is allowed, not when the
    // last one began.
    const mustWait = record?.state === 'sending' && Date.parse(record.at) > Date.now();
    if (mustWait || isStopped || pass.isStale() || pass.isOver()) {
      tally.signaturesHeld += 1;
      hasMore = true;
      continue;
    }
    const outcome = await upload(pass, signature, markId, record);
    if (outcome === 'sent') {
      tally.signaturesSent += 1;
      continue;
    }
    tally.signaturesHeld += 1;
    if (outcome !== 'held') hasMore = true;
    // After a stop the loop runs on without uploading, so that the remaining signatures are still
    // counted and reported as left over.
    if (outcome === 'stop') isStopped = true;
  }
  return hasMore;
}

async function upload(
  { copy }: OldCopyPass,
  { attestationId, svg }: QueuedSignature,
  markId: string,
  record: OldCopyRecord | undefined,
): Promise<'sent' | 'held' | 'later' | 'stop'> {
  try {
    await syncParts.uploadSignatureSvg(attestationId, svg);
  } catch (error) {
    const isPermanent = isPermanentSignatureUploadError(error);
    const attempts = (record?.attempts ?? 0) + 1;
    // An error without a status says nothing about this drawing, so no attempt is counted and no
    // mark is written.
    if (!isPermanent && !hasSignatureUploadStatus(error)) return 'stop';
    // A permanent error holds the drawing at once, others only when the attempts reach the
    // threshold. Held drawings are not tried again.
    if (isPermanent || attempts >= PUSH_ATTEMPT_PARK_THRESHOLD) {
      await copy.write([writeOldCopyRecord(markId, 'held', { reason: 'refused', attempts })]);
      return 'held';
    }
    const delays = SIGNATURE_UPLOAD_RETRY_DELAYS_MS;
    // The first failure takes the first delay, and failures beyond the end of the list keep taking
    // the last. If the server asks for a longer wait, that one wins.
    const delay = Math.max(
      delays[Math.min(attempts, delays.length) - 1] ?? 0,
      signatureUploadRetryAfterMs(error),
    );
    const at = new Date(Date.now() + delay).toISOString();
    await copy.write([writeOldCopyRecord(markId, 'sending', { attempts, at })]);
    return 'later';
  }
  // Removing the drawing and marking it as sent go in one write, after the upload has succeeded.
  await copy.write([
    ['DELETE FROM signature_upload_queue WHERE attestationId = ?', [attestationId]],
    writeOldCopyRecord(markId, 'sent'),
  ]);
  return 'sent';
}

/** Signatures whose record the server doesn't have yet. */
async function readQueuedAttestations({ copy }: OldCopyPass): Promise<Set<string>> {
  if (!(await oldCopyTableExists(copy, '__pending_changes'))) return new Set();
  const rows = await copy.db.executeSql<{ recordId: string }>(
    "SELECT recordId FROM __pending_changes WHERE tableName = 'kvt_attestation'",
  );
  return new Set(rows.map(({ recordId }) => recordId.toLowerCase()));
}
