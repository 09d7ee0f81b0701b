import { getAccountKey, isAccountKeyResolved } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { forgetLastAccount } from '../../services/accounts/leaving/endSignIn';
import { findAccountOwnedByOther } from '../../services/auth/identity/accountOwners';

const log = logger.child('AuthStore');

/**
 * For somebody who chooses how this device is unlocked before they open an account: the next start must not lead from
 * their lock into the account that was open before, when that is another person's. Its data stays, and so does its row.
 * Gives whether it was another's.
 */
export async function leaveAccountOfAnother(email: string | null): Promise<boolean> {
  if (!isAccountKeyResolved()) return false;
  const isAnothers = await findAccountOwnedByOther(email ?? '', [getAccountKey()]).then(
    (accountKey) => accountKey !== null,
    () => true,
  );
  if (!isAnothers) return false;
  await forgetLastAccount();
  log.info("the account open before is another person's — the next start asks which one to open");
  return true;
}
