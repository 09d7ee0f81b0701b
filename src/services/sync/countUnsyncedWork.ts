import { databaseService } from '../../database/databaseService';
import { countOwedNoteVersions } from './push/signatures/sessionNoteVersionQueue';
import { ListenerList } from './scheduler/ListenerList';
import { syncParts } from './syncParts';

/** The open account's queued changes and signature drawings, and signed notes that the server has yet to keep. */
export async function countUnsyncedWork(): Promise<number> {
  const [changes, signatures, noteVersions] = await Promise.all([
    databaseService.getPendingChangeCount(),
    syncParts.countQueuedSignatureUploads(),
    countOwedNoteVersions(),
  ]);
  return changes + signatures + noteVersions;
}

const sentApart = new ListenerList<[]>();

/** Called when something of the count has gone that no sync or push tells of. Gives the function that ends it. */
export const onSentApart = (listener: () => void): (() => void) => sentApart.add(listener);
export const tellOfWorkSentApart = (): void => sentApart.call();
