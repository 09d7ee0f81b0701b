// Refuses a push while the credential slot holds somebody other than the owner of the open account. A cycle that has
// checked the slot says so for its signal, and its pushes don't ask again.

import type { AccountKey } from '../../../config/environmentKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { reconcileStoredBearer } from '../../auth/credentials/reconcileStoredBearer';
import { rememberCycleSubject } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { readSlotIdentity } from '../../auth/identity/slotIdentity';
import { throwIfSyncCancelled } from '../status/cancellation';

const log = logger.child('Sync');
const verifiedAccounts = new WeakMap<AbortSignal, AccountKey>();

/** For the cycle: the slot holds the account's owner, or nobody who speaks against it. */
export function rememberVerifiedAccount(signal: AbortSignal, accountKey: AccountKey): void {
  verifiedAccounts.set(signal, accountKey);
}

export async function checkPushIdentity(signal: AbortSignal): Promise<void> {
  const accountKey = getAccountKey();
  if (verifiedAccounts.get(signal) === accountKey) return;
  const verdict = await readSlotIdentity(accountKey, { signal });
  throwIfSyncCancelled(signal);
  await reconcileStoredBearer(verdict, accountKey);
  if (verdict.kind === 'foreign') {
    log.note('[sync] push refused — the credential slot holds another identity; the queue is left intact');
    throw new SlotIdentityMismatchError(accountKey, verdict.slotIdentity, verdict.canRepoint);
  }
  if (verdict.kind === 'match') rememberCycleSubject(signal, verdict.slot);
}
