// Uploads the drawings that wait, one after another, and comes back for those that failed. At most one drain runs for an
// open database; whoever asks for another meanwhile gets one more pass.
import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../../config/constants';
import {
  isConnectionGenerationStale,
  makeConnectionGenerationGuard,
} from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { logger } from '../../ground/logger/logger';
import { supportSessionId } from '../accounts/records/supportSession';
import { verifySlotForCycle } from '../auth/identity/cycleSubject';
import { tellOfWorkSentApart } from '../sync/countUnsyncedWork';
import { createDrain } from '../sync/createDrain';
import { SignatureUploadError } from '../sync/push/signatures/SignatureUploadError';
import { queueSessionNoteVersionFetch } from '../sync/push/signatures/sessionNoteVersionQueue';
import {
  SIGNATURE_UPLOAD_RETRY_DELAYS_MS,
  takeSignatureRetry,
} from '../sync/push/signatures/signatureUploadDelays';
import { flushSignatureDeliveryNotices } from './SignatureDeliveryNotices';
import { SUPERVISING_BCBA_LIVE_SIGNATURE } from './signatureNames';
import {
  listDueSignatureUploads,
  nextSignatureUploadAt,
  noteFailedSignatureUpload,
  type QueuedSignatureUpload,
  removeSignatureUpload,
} from './signatureUploadQueue';
import { storageFailure, uploadSignatureSvg } from './uploadSignatureSvg';

/**
 * Sends the due drawings in sequence, takes each one that succeeds off the queue, and gives each
 * one that fails either a later time or a refusal. A full pass ends by setting one timer for the
 * earliest waiting time, which starts the next drain. The timer handle is shared between passes,
 * so a pass clears it before it reads the queue. Uploads take time, so the connection generation
 * is checked again after each one and inside the write transactions.
 */
const SHORTEST_WAKE_MS = 1_000;

const log = logger.child('signatureUpload');
let wakeTimer: ReturnType<typeof setTimeout> | null = null;

/** Never rejects. */
export const drainSignatureUploads = createDrain(
  async (generation) => {
    // The pass has to finish before the notices, because they read the queue that it changes: a
    // signature counts as delivered only once its row is gone.
    await drainOnce(generation);
    await flushSignatureDeliveryNotices();
    return false;
  },
  (error) => log.note('signature upload drain failed', error),
);

export function kickSignatureUploads(): void {
  void drainSignatureUploads();
}

async function drainOnce(generation: number): Promise<void> {
  // Returns before the timer is touched, so one that is already set stays set.
  if (supportSessionId() !== null) return;
  // This pass does the work the timer was set for. The handle must also become null, since
  // scheduleWakeUp sets no timer while one is held.
  if (wakeTimer !== null) clearTimeout(wakeTimer);
  wakeTimer = null;
  const checkGeneration = makeConnectionGenerationGuard(generation);
  const due = await listDueSignatureUploads(takeSignatureRetry());
  // To another person the server may deny that it knows the signature, which would give the drawing up for good.
  if (due.length > 0) await verifySlotForCycle(new AbortController().signal);
  for (const upload of due) {
    // A failure comes back as a value instead of being thrown, so one bad drawing doesn't keep the
    // later ones from their turn.
    const failure = await tryUpload(upload);
    // Another database may have been opened during the upload. Stopping here leaves the outcome
    // unwritten and also skips setting a timer.
    if (isConnectionGenerationStale(generation)) return;
    if (failure) {
      await recordFailure(upload, failure, checkGeneration);
      continue;
    }
    log.info('signature uploaded to blob storage', { attestationId: upload.attestationId });
    // Before the drawing counts as sent: should the app end in between, the note's version would never be kept.
    await markCosignedNoteVersion(upload.attestationId, checkGeneration);
    await removeSignatureUpload(upload.attestationId, checkGeneration);
  }
  if (due.length > 0) tellOfWorkSentApart();
  await scheduleWakeUp();
}

async function tryUpload({
  attestationId,
  svg,
}: QueuedSignatureUpload): Promise<SignatureUploadError | null> {
  try {
    await uploadSignatureSvg(attestationId, svg);
    return null;
  } catch (error) {
    // Other errors are wrapped, so that recordFailure can read the same fields from whatever went
    // wrong.
    return error instanceof SignatureUploadError ? error : storageFailure(error);
  }
}

async function recordFailure(
  { attestationId, attempts: earlier }: QueuedSignatureUpload,
  { message, step, status, code, permanent, retryAfterMs }: SignatureUploadError,
  checkGeneration: () => void,
): Promise<void> {
  const attempts = earlier + 1;
  if (permanent) {
    // The null time makes the queue mark the row as refused, and listDueSignatureUploads then
    // passes over it.
    await noteFailedSignatureUpload(attestationId, attempts, null, checkGeneration);
    const details = { step, status, code, attempt: attempts };
    log.warn(`${message} — refused: kept on this device, no longer retried`, details);
    return;
  }
  const delays = SIGNATURE_UPLOAD_RETRY_DELAYS_MS;
  // With three delays, the first failure takes the first one, and the fifth still takes the third.
  // An empty list gives index -1 and so 0. A longer wait in retryAfterMs wins.
  const delayMs = Math.max(delays[Math.min(attempts, delays.length) - 1] ?? 0, retryAfterMs);
  const nextAttemptAt = new Date(Date.now() + delayMs).toISOString();
  await noteFailedSignatureUpload(attestationId, attempts, nextAttemptAt, checkGeneration);
  // Compared with === so that the warning comes once, when the count reaches the threshold, and
  // not on each later failure.
  const isAlarming =
    attempts === PUSH_ATTEMPT_PARK_THRESHOLD || (attempts === 1 && code === 'ContainerNotFound');
  if (isAlarming) log.warn(`${message} — still queued after ${attempts} attempt(s)`);
  else log.note(message);
}

/** The server keeps the note as it was co-signed; it can only do so once it has the drawing. */
async function markCosignedNoteVersion(attestationId: string, checkGeneration: () => void): Promise<void> {
  const isKept =
    featureFlagService.isEnabled('enablePreserveSignedNotes') &&
    featureFlagService.isEnabled('enableSupervisorSignatures');
  if (!isKept) return;
  try {
    await databaseService.transaction(async (tx) => {
      checkGeneration();
      // The name condition finds no row for other kinds of signatures, so drainOnce can call this
      // after each upload without knowing the kind.
      const [attestation] = await tx.executeSql<{ sessionId: string | null }>(
        'SELECT kvt_regardingobjectid AS sessionId FROM kvt_attestation WHERE id = ? AND kvt_name = ?',
        [attestationId, SUPERVISING_BCBA_LIVE_SIGNATURE],
      );
      if (attestation?.sessionId) await queueSessionNoteVersionFetch(attestation.sessionId, tx, 'cosign');
    });
  } catch (error) {
    // Swallowed because the drawing itself has arrived: drainOnce goes on to take it off the
    // queue.
    log.note('co-signature uploaded, but its session note version could not be marked', error);
  }
}

async function scheduleWakeUp(): Promise<void> {
  const at = await nextSignatureUploadAt();
  if (at === null || wakeTimer !== null) return;
  // A time can already be past, for example when the drawing still waits for its record to be
  // sent. One that is 5 seconds overdue would give -5000; the floor makes it 1000, so passes don't
  // follow each other without a pause.
  wakeTimer = setTimeout(
    () => {
      wakeTimer = null;
      kickSignatureUploads();
    },
    Math.max(at - Date.now(), SHORTEST_WAKE_MS),
  );
}
