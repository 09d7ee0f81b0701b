// Session notes that gave way to another device's are on this device alone: whoever deletes their account here decides
// about them.
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { countReplacedNotes } from '../../../queries/notes/replacedNotes';
import { readParkedNotes } from '../records/parkedNotes';
import { mayWrite } from '../records/whoIsHere';
import { type NamedAccount, type ParkedCounts, provenByParkedRead } from './cleanProofs';
import { confirmDropReplacedNotes, type LeavingMode } from './leavingDialogs';

const log = logger.child('AuthStore');

export async function mayDropOpenNotes(mode: LeavingMode): Promise<boolean> {
  if (!mayWrite() || !databaseService.isReady()) return true;
  const count = await countReplacedNotes().catch((error: unknown) => {
    // A damaged database must hold nobody here.
    log.warn('the notes that gave way to others could not be counted', error);
    return 0;
  });
  return count === 0 || confirmDropReplacedNotes(count, mode);
}

export async function mayDropClosedNotes(
  accounts: readonly NamedAccount[],
  parkedRead: ParkedCounts,
  mode: LeavingMode,
): Promise<boolean> {
  for (const { key, label } of accounts) {
    // Whatever else isn't sent keeps the account here, and its notes with it.
    if (!provenByParkedRead(parkedRead, key)) continue;
    const count = await readParkedNotes(key);
    if (count > 0 && !(await confirmDropReplacedNotes(count, mode, label))) return false;
  }
  return true;
}
