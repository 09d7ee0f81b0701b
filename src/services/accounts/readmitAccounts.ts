// Lets accounts back onto the device that a remote wipe had removed, because the server lists them again. What began
// before the wipe still sees it.
import { clearRemovedMark, hashedIdentity } from './accountMarks';
import { unfreezeAccounts } from './frozenAccounts';
import { removedAccounts } from './markAccountRemoved';
import { clearRemovedAccessNotices } from './removedAccessNotices';

/** The marks are gone when it returns; the rest follows in the background. */
export function readmitAccounts(accountKeys: readonly string[]): void {
  for (const accountKey of accountKeys) clearRemovedMark(accountKey);
  const hashedKeys = accountKeys.map(hashedIdentity);
  void Promise.allSettled([
    removedAccounts.change((list) => list.filter((hashedKey) => !hashedKeys.includes(hashedKey))),
    clearRemovedAccessNotices(accountKeys),
    unfreezeAccounts(accountKeys),
  ]);
}
