import { databaseService } from '../../database/databaseService';
import { syncParts } from './syncParts';

/** The open account's queued changes and signature drawings that have not left this device. */
export async function countUnsyncedWork(): Promise<number> {
  const [changes, signatures] = await Promise.all([
    databaseService.getPendingChangeCount(),
    syncParts.countQueuedSignatureUploads(),
  ]);
  return changes + signatures;
}
