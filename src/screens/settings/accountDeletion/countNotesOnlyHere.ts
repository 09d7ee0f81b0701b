// Session notes that the organization doesn't have, and that go with their accounts: those that nobody has finished, and
// those that gave way to another device's.
import type { AccountKey } from '../../../config/environmentKeys';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { countReplacedNotes } from '../../../queries/notes/replacedNotes';
import { accountParts } from '../../../services/accounts/accountParts';
import { readParkedNotes } from '../../../services/accounts/records/parkedNotes';

const log = logger.child('DeleteAccountFlow');

/** Never rejects: it is read for a question alone. */
export async function countNotesOnlyHere(accountKeys: readonly AccountKey[]): Promise<number> {
  const openKey = databaseService.openAccountKey();
  try {
    const counts = await Promise.all([
      accountParts.sessionNotePersister.countUnfinishedNotes(accountKeys),
      ...accountKeys.map((key) => (key === openKey ? countReplacedNotes() : readParkedNotes(key))),
    ]);
    return counts.reduce((sum, count) => sum + count, 0);
  } catch (error) {
    log.warn('the session notes on this device could not be counted', error);
    return 0;
  }
}
