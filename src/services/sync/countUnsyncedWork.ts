import { databaseService } from '../../database/databaseService';
import { ListenerList } from './scheduler/ListenerList';
import { syncParts } from './syncParts';

/** The open account's queued changes and signature drawings that have not left this device. */
export async function countUnsyncedWork(): Promise<number> {
  const [changes, signatures] = await Promise.all([
    databaseService.getPendingChangeCount(),
    syncParts.countQueuedSignatureUploads(),
  ]);
  return changes + signatures;
}

const sentApart = new ListenerList<[]>();

/** Called when something of the count has gone that no sync or push tells of. Gives the function that ends it. */
export const onSentApart = (listener: () => void): (() => void) => sentApart.add(listener);
export const tellOfWorkSentApart = (): void => sentApart.call();
