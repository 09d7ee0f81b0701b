// Lets accounts back onto the device that a remote wipe had removed, because the server lists them again. What began
// before the wipe still sees it.

import { hashedIdentity } from '../../ground/ids/hashedIdentity';
import { removedAccounts } from './markAccountRemoved';
import { clearRemovedMark } from './records/accountMarks';
import { unfreezeAccounts } from './records/frozenAccounts';
import { clearRemovedAccessNotices } from './records/removedAccessNotices';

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
