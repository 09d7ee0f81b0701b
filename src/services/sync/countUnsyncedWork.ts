import { databaseService } from '../../database/databaseService';
import { syncCallbacks } from './syncCallbacks';

/** The open account's queued changes and signature drawings that have not left this device. */
export async function countUnsyncedWork(): Promise<number> {
  const [changes, signatures] = await Promise.all([
    databaseService.getPendingChangeCount(),
    syncCallbacks.countQueuedSignatureUploads(),
  ]);
  return changes + signatures;
}
