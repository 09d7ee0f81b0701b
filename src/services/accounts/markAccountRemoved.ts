// Makes every window treat an account as removed, before anything of it is deleted.
import { STORAGE_KEYS } from '../../config/storageKeys';
import { hashedIdentity } from '../../ground/ids/hashedIdentity';
import { markRunningStepWiping } from './accountLifecycle';
import { isAccountRemoved, raiseWipeGeneration, writeRemovedMark } from './records/accountMarks';
import { createStoredList } from './records/createStoredList';

export const removedAccounts = createStoredList<string>({
  key: STORAGE_KEYS.REMOVED_ACCOUNTS,
  lock: 'brevan-vima.removed-accounts',
  parseItem: (item) => (typeof item === 'string' ? item : null),
});

/** Rejects when other windows could not be told; the wipe that asked for it is then tried again. */
export async function markAccountRemoved(accountKey: string): Promise<void> {
  const hashedKey = hashedIdentity(accountKey);
  writeRemovedMark(accountKey);
  const raised = raiseWipeGeneration(accountKey);
  markRunningStepWiping();
  await Promise.all([
    raised,
    removedAccounts.change((list) => (list.includes(hashedKey) ? list : [...list, hashedKey])),
  ]);
}

/** As `isAccountRemoved`, and also when only the stored list remembers the removal or cannot be read. */
export async function wasRemovedByWipe(accountKey: string): Promise<boolean> {
  if (isAccountRemoved(accountKey)) return true;
  try {
    return (await removedAccounts.read()).includes(hashedIdentity(accountKey));
  } catch {
    return true;
  }
}
