// Whether accounts that are about to be put away hold unsynced changes.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { syncService } from '../../sync/syncService';
import { accountKeyOfEntry, type DiscoveredAccount } from '../records/accountLists';
import {
  PARKED_COUNT_UNKNOWN,
  type ParkedCount,
  readParkedPendingCount,
} from '../records/parkedPendingCounts';
import { hasLocalDataToLose } from './hasLocalDataToLose';

export type OutgoingWork = 'some' | 'unknown' | 'none';

/** The account that was open last. While its session is preserved its database is still open. */
export async function readActiveAccountKey(sessionPreserved: boolean): Promise<AccountKey | null> {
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
    return sessionPreserved ? syncService.getPendingChangeCount() : null;
  };
  let isCertain = true;
  for (const entry of outgoing) {
    const count = await countOf(accountKeyOfEntry(entry)).catch(() => PARKED_COUNT_UNKNOWN);
    if (typeof count === 'number' && count > 0) return 'some';
    // An account that was never opened here has no count, and nothing to lose.
    const isUnknown = count === PARKED_COUNT_UNKNOWN || (count === null && (await hasDataOf(entry)));
    if (isUnknown) isCertain = false;
  }
  return isCertain ? 'none' : 'unknown';
}

const hasDataOf = (entry: DiscoveredAccount) => hasLocalDataToLose(accountKeyOfEntry(entry), entry.env);
