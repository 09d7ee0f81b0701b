// Whether accounts that are about to be put away hold unsynced changes.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../../services/accounts/records/accountLists';
import {
  type ParkedCount,
  readParkedPendingCount,
} from '../../../services/accounts/records/parkedPendingCounts';
import { syncService } from '../../../services/sync/syncService';

/**
 * One count above zero is enough for 'some'. 'none' needs a number for every account, and
 * 'unknown' means that at least one couldn't be counted.
 */
export type OutgoingWork = 'some' | 'unknown' | 'none';

/** The account that was open last. While its session is preserved its database is still open. */
export async function readActiveAccountKey(sessionPreserved: boolean): Promise<AccountKey | null> {
  // A stored key that can't be read gives null. Then no entry matches as the active one, and each
  // is judged by its parked count.
  if (sessionPreserved) return isAccountKeyResolved() ? getAccountKey() : null;
  return preferencesStorage.earlyGetString(STORAGE_KEYS.ACTIVE_ACCOUNT_KEY).catch(() => null);
}

export async function summarizeOutgoingPending(
  outgoing: readonly DiscoveredAccount[],
  sessionPreserved: boolean,
): Promise<OutgoingWork> {
  const activeKey = await readActiveAccountKey(sessionPreserved);
  const countOf = async (key: AccountKey): Promise<ParkedCount> => {
    if (key !== activeKey) return readParkedPendingCount(key);
    // Only a preserved session can be asked for a live count. Otherwise the account that was open
    // last counts as unknown, and its parked count isn't consulted.
    return sessionPreserved ? syncService.getPendingChangeCount() : null;
  };
  let isCertain = true;
  // Counts of 0, null and 3 give 'some', 0 and null give 'unknown', and 0 and 0 give 'none'. An
  // empty list gives 'none' too.
  for (const entry of outgoing) {
    const count = await countOf(accountKeyOfEntry(entry)).catch(() => null);
    if (typeof count !== 'number') isCertain = false;
    else if (count > 0) return 'some';
  }
  return isCertain ? 'none' : 'unknown';
}
