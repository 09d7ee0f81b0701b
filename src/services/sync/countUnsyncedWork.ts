import { countKeptSignatures } from '../../database/custody/unsyncedWork';
import { databaseService } from '../../database/databaseService';
import type { UnsentTable } from '../../database/tables/schema/deviceTables';
import { countOwedNoteVersions } from './push/signatures/sessionNoteVersionQueue';
import { ListenerList } from './scheduler/ListenerList';
import { syncParts } from './syncParts';

/** "Unpushed items" lists them, too: `usePendingChangesList.ts`. */
const SENT_APART: Readonly<Record<UnsentTable, () => Promise<number>>> = {
  signature_upload_queue: () => syncParts.countQueuedSignatureUploads(),
  session_note_version_pending: countOwedNoteVersions,
};

/**
 * The open account's queued changes and signature drawings, signatures that wait for their submit, and signed notes that the
 * server has yet to keep.
 */
export async function countUnsyncedWork(): Promise<number> {
  const counts = await Promise.all([
    databaseService.getPendingChangeCount(),
    countKeptSignatures(databaseService),
    ...Object.values(SENT_APART).map((count) => count()),
  ]);
  return counts.reduce((sum, count) => sum + count, 0);
}

const sentApart = new ListenerList<[]>();

/** Called when something of the count has gone that no sync or push tells of. Gives the function that ends it. */
export const onSentApart = (listener: () => void): (() => void) => sentApart.add(listener);
export const tellOfWorkSentApart = (): void => sentApart.call();
