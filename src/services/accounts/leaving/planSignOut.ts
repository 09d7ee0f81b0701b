// Works out what the sign-out of an account covers: normally every account of the same person on this device.
import { type AccountKey, accountKeyFor, environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import type { DiscoveredAccount } from '../records/accountLists';
import { accountLabel } from '../signIn/accountLabel';
import { loadHiddenAccountsStrict, loadStoredAccountsStrict } from '../signIn/storedAccounts';
import { readSignOutAccountList, type SignOutScope } from './signOutScope';

const { DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS, USER_EMAIL } = STORAGE_KEYS;

export interface SignOutOptions {
  thisAccountOnly?: boolean;
  /** The server has deleted the account, or taken it from this device: nothing is left to push. */
  serverAccountDeleted?: boolean;
  /** With `serverAccountDeleted`: support gets a copy of the database before it goes. */
  sendFirst?: boolean;
  /** The end of a support session: read-only until now, and the engineer stays signed in. */
  keepIdentitySession?: boolean;
  /** The caller already runs a step of the account lifecycle. */
  lifecycleHeld?: boolean;
}

export interface SignOutPlan extends SignOutScope {
  options: SignOutOptions;
  /** Normalised e-mail of the person. */
  owner: string;
  /** The open account, when it is in the scope. */
  openRow: DiscoveredAccount | undefined;
  /** Another account of the person stays on the device. */
  hasOtherAccounts: boolean;
  /** The person's tokens and the credential slot stay. */
  keepsIdentity: boolean;
  hidden: readonly DiscoveredAccount[];
  keyOf(row: DiscoveredAccount): AccountKey;
  isInScope(row: DiscoveredAccount): boolean;
}

const log = logger.child('AuthStore');

export async function planSignOut(account: DiscoveredAccount, options: SignOutOptions): Promise<SignOutPlan> {
  const { thisAccountOnly = false, keepIdentitySession = false, serverAccountDeleted = false } = options;
  if (thisAccountOnly && !account.authEmail) {
    throw new Error('This account has no recorded identity, so it cannot be removed on its own.');
  }
  const identity =
    account.authEmail || (await secureStorage.get(USER_EMAIL)) || account.env.ostrelEmail || '';
  const keyOf = (row: DiscoveredAccount) => accountKeyFor(row.env, row.authEmail || identity);
  const ownerOf = (row: DiscoveredAccount) => normalizeEmail(row.authEmail || identity);
  const isInScope = (row: DiscoveredAccount) =>
    thisAccountOnly ? keyOf(row) === keyOf(account) : ownerOf(row) === ownerOf(account);

  const { shown, hidden, isUnread } = await readLists(thisAccountOnly);
  const rows = new Map<AccountKey, DiscoveredAccount>([[keyOf(account), account]]);
  for (const row of [...shown, ...hidden])
    if (isInScope(row) && !rows.has(keyOf(row))) rows.set(keyOf(row), row);
  const accounts = [...rows].map(([accountKey, row]) => ({
    accountKey,
    serverKey: environmentKeyFor(row.env),
  }));
  const hasOtherAccounts = [...shown, ...hidden].some(
    (row) => !isInScope(row) && ownerOf(row) === ownerOf(account),
  );
  // Older versions kept the data under the environment's key.
  const hasOlderData = !keepIdentitySession && !thisAccountOnly;
  const openKey = getAccountKey();
  return {
    options,
    owner: ownerOf(account),
    accounts,
    accountKeys: [...rows.keys()],
    envKeys: [
      ...new Set(
        accounts.flatMap(({ accountKey, serverKey }) =>
          hasOlderData ? [accountKey, serverKey] : [accountKey],
        ),
      ),
    ],
    parked: [...rows]
      .filter(([accountKey]) => accountKey !== openKey)
      .map(([accountKey, row]) => ({ key: accountKey, label: accountLabel(row) })),
    listsCorrupt: isUnread,
    openRow: rows.get(openKey),
    hasOtherAccounts,
    keepsIdentity: keepIdentitySession || hasOtherAccounts || (serverAccountDeleted && thisAccountOnly),
    hidden,
    keyOf,
    isInScope,
  };
}

/** Removing one account alone needs both lists whole: they say whether the person has others. */
async function readLists(
  isStrict: boolean,
): Promise<{ shown: DiscoveredAccount[]; hidden: DiscoveredAccount[]; isUnread: boolean }> {
  if (isStrict) {
    const hidden = await loadHiddenAccountsStrict();
    return { shown: await loadStoredAccountsStrict(), hidden, isUnread: false };
  }
  let isUnread = false;
  const read = async (key: string): Promise<DiscoveredAccount[]> => {
    try {
      const { rows, corrupt } = await readSignOutAccountList(key);
      isUnread ||= corrupt;
      return rows;
    } catch (error) {
      log.warn(
        `signOutAccount: "${key}" could not be read — its accounts are left out, and the biometric credential is kept`,
        error,
      );
      isUnread = true;
      return [];
    }
  };
  const shown = await read(DISCOVERED_ENVS_FULL);
  const hidden = await read(HIDDEN_ACCOUNTS);
  return { shown, hidden, isUnread };
}
