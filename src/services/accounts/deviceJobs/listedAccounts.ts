// The accounts of this device as a wipe reads them: a list that can't be read stops it, since nobody could tell then whose
// sign-ins may go.
import { accountKeyOfEntry, type DiscoveredAccount, entryOwnerEmail } from '../records/accountLists';
import { loadHiddenAccountsStrict, loadStoredAccountsStrict } from '../signIn/storedAccounts';

/** The shown accounts, then those put away. */
export async function listedAccountsStrict(): Promise<DiscoveredAccount[]> {
  return [...(await loadStoredAccountsStrict()), ...(await loadHiddenAccountsStrict())];
}

/** The owner whose last account on this device it is; empty when somebody's other account stays, or nobody is named. */
export function identityEndingWith(accountKey: string, listed: readonly DiscoveredAccount[]): string {
  const entry = listed.find((other) => accountKeyOfEntry(other) === accountKey);
  const owner = entry ? entryOwnerEmail(entry) : '';
  const isOwnerOfAnother = listed.some(
    (other) => accountKeyOfEntry(other) !== accountKey && entryOwnerEmail(other) === owner,
  );
  return isOwnerOfAnother ? '' : owner;
}
