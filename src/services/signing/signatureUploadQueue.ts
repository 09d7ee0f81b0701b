// The drawings that wait for their upload, and what the sync engine does with a signature that the server judged. Each
// write runs the caller's check first: nothing lands in the database of another account.
import { addDays } from 'date-fns';
import type { SqlTransaction } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import type { QueuedChange } from '../sync/status/pendingChangeTexts';

/** Throws when the write must not happen any more. */
type BeforeWrite = () => void;

export interface QueuedSignatureUpload {
  readonly attestationId: string;
  readonly svg: string;
  /** Uploads that failed. */
  readonly attempts: number;
}

const write = (beforeWrite: BeforeWrite | undefined, work: (tx: SqlTransaction) => Promise<unknown>) =>
  databaseService.transaction(async (tx) => {
    beforeWrite?.();
    await work(tx);
  });

/** Nothing is queued: the push that corrects the time sends it. */
export function stampAttestationOccurredOn(
  attestationId: string,
  occurredOn: string,
  beforeWrite?: BeforeWrite,
): Promise<void> {
  return write(beforeWrite, (tx) =>
    tx.executeSql('UPDATE kvt_attestation SET kvt_occurredon = ? WHERE id = ?', [occurredOn, attestationId]),
  );
}

/** The signature stays on this device and is never sent again. */
export function refuseSignatureUpload(
  attestationId: string,
  refusalCode: string,
  beforeWrite?: BeforeWrite,
): Promise<void> {
  return write(beforeWrite, (tx) =>
    tx.executeSql(
      'UPDATE signature_upload_queue SET refusedAt = ?, refusalCode = ?, nextAttemptAt = NULL WHERE attestationId = ?',
      [new Date().toISOString(), refusalCode, attestationId],
    ),
  );
}

/** For a note that already carries such a signature. */
export function discardSignature(attestationId: string, beforeWrite?: BeforeWrite): Promise<void> {
  return write(beforeWrite, async (tx) => {
    await tx.executeSql('DELETE FROM signature_upload_queue WHERE attestationId = ?', [attestationId]);
    await tx.executeSql('DELETE FROM kvt_attestation WHERE id = ?', [attestationId]);
  });
}

export async function countQueuedSignatureUploads(): Promise<number> {
  const [row] = await databaseService.executeSql<{ n: number }>(
    'SELECT COUNT(*) AS n FROM signature_upload_queue WHERE refusedAt IS NULL',
  );
  return row?.n ?? 0;
}

/** The drawings that count as not sent, as changes of their signatures; the oldest first. */
export function listQueuedSignatureUploads(): Promise<QueuedChange[]> {
  return databaseService.executeSql<QueuedChange>(
    `SELECT '' AS id, 'kvt_attestation' AS tableName, attestationId AS recordId, attempts, createdAt
     FROM signature_upload_queue WHERE refusedAt IS NULL ORDER BY createdAt`,
  );
}

/**
 * The oldest first. A drawing waits until the server has recorded its signature. A time more than a day ahead comes from a
 * clock that was wrong then.
 */
export function listDueSignatureUploads(ignoresWaits = false): Promise<QueuedSignatureUpload[]> {
  const now = new Date();
  return databaseService.executeSql<QueuedSignatureUpload>(
    `SELECT attestationId, svg, attempts FROM signature_upload_queue
     WHERE refusedAt IS NULL AND (? OR nextAttemptAt IS NULL OR nextAttemptAt <= ? OR nextAttemptAt > ?) AND NOT EXISTS (
       SELECT 1 FROM __pending_changes WHERE tableName = 'kvt_attestation' AND recordId = attestationId)
     ORDER BY createdAt`,
    [ignoresWaits, now.toISOString(), addDays(now, 1).toISOString()],
  );
}

/** In milliseconds since the epoch; null when none waits for its time. */
export async function nextSignatureUploadAt(): Promise<number | null> {
  const [row] = await databaseService.executeSql<{ at: string | null }>(
    'SELECT MIN(nextAttemptAt) AS at FROM signature_upload_queue WHERE refusedAt IS NULL',
  );
  return row?.at ? Date.parse(row.at) : null;
}

export function removeSignatureUpload(attestationId: string, beforeWrite: BeforeWrite): Promise<void> {
  return write(beforeWrite, (tx) =>
    tx.executeSql('DELETE FROM signature_upload_queue WHERE attestationId = ?', [attestationId]),
  );
}

/** Without a time, the storage will never take the drawing. */
export function noteFailedSignatureUpload(
  attestationId: string,
  attempts: number,
  nextAttemptAt: string | null,
  beforeWrite: BeforeWrite,
): Promise<void> {
  const refusedAt = nextAttemptAt === null ? new Date().toISOString() : null;
  return write(beforeWrite, (tx) =>
    tx.executeSql(
      'UPDATE signature_upload_queue SET attempts = ?, nextAttemptAt = ?, refusedAt = ?, refusalCode = NULL WHERE attestationId = ?',
      [attempts, nextAttemptAt, refusedAt, attestationId],
    ),
  );
}
