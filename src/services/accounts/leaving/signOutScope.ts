// Everything that a sign-out of the whole device covers, and the account lists that it reads and may have to put back. A
// list that can't be read stops the sign-out; a damaged one is kept as it is.
import { type AccountKey, type EnvironmentKey, environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { SIGN_OUT_SCOPE_UNREAD_MESSAGE } from '../opening/accountMessages';
import {
  accountKeyOfEntry,
  CorruptAccountListError,
  type DiscoveredAccount,
  parseAccountListStrict,
} from '../records/accountLists';
import { accountLabel } from '../signIn/accountLabel';
import { persistDiscoveredEnvs, persistHiddenAccounts } from '../signIn/storedAccounts';
import type { NamedAccount } from './cleanProofs';

const { DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS } = STORAGE_KEYS;

export interface SignOutScope {
  /** Account and environment keys under which data may lie. */
  envKeys: string[];
  accountKeys: AccountKey[];
  /** Accounts that are not open. */
  parked: NamedAccount[];
  accounts: { accountKey: AccountKey; serverKey: EnvironmentKey }[];
  /** Accounts may be missing here. */
  listsCorrupt: boolean;
}

export interface StoredListReading {
  key: string;
  raw: string | null;
  rows: DiscoveredAccount[];
  corrupt: boolean;
}

const log = logger.child('AuthStore');

/** Rejects, with nothing deleted, when the lists can't be read. */
export async function collectSignOutScope(): Promise<SignOutScope> {
  const open = getAccountKey();
  const scope: SignOutScope = {
    envKeys: [...new Set([open, getEnvironmentName()])],
    accountKeys: [open],
    parked: [],
    accounts: [{ accountKey: open, serverKey: getEnvironmentName() }],
    listsCorrupt: false,
  };
  let lists: StoredListReading[];
  try {
    lists = [
      await readSignOutAccountList(DISCOVERED_ENVS_FULL),
      await readSignOutAccountList(HIDDEN_ACCOUNTS),
    ];
  } catch (error) {
    log.warn(
      'collectSignOutScope: account enumeration failed — the Sign Out stops with nothing deleted',
      error,
    );
    throw new Error(SIGN_OUT_SCOPE_UNREAD_MESSAGE);
  }
  scope.listsCorrupt = lists.some(({ corrupt }) => corrupt);
  for (const row of lists.flatMap(({ rows }) => rows)) addRow(scope, row);
  return scope;
}

function addRow(scope: SignOutScope, row: DiscoveredAccount): void {
  let accountKey: AccountKey;
  let serverKey: EnvironmentKey;
  let label: string;
  try {
    accountKey = accountKeyOfEntry(row);
    serverKey = environmentKeyFor(row.env);
    label = accountLabel(row);
  } catch (error) {
    log.warn(
      "collectSignOutScope: an account row's keys could not be derived — it is left out, as a corrupt list is",
      error,
    );
    scope.listsCorrupt = true;
    return;
  }
  for (const key of [accountKey, serverKey]) if (key && !scope.envKeys.includes(key)) scope.envKeys.push(key);
  if (!accountKey || scope.accountKeys.includes(accountKey)) return;
  scope.accountKeys.push(accountKey);
  scope.accounts.push({ accountKey, serverKey });
  scope.parked.push({ key: accountKey, label });
}

/** Rejects only when storage can't be read. */
export async function readSignOutAccountList(key: string): Promise<StoredListReading> {
  const raw = await secureStorage.getStrict(key);
  try {
    return { key, raw, rows: parseAccountListStrict(raw, key), corrupt: false };
  } catch (error) {
    if (!(error instanceof CorruptAccountListError)) throw error;
    log.note(
      'a stored account list is damaged: its accounts are left out, and the biometric credential is kept',
      error,
    );
    return { key, raw, rows: [], corrupt: true };
  }
}

/** Writes back the rows that stay on the device. Never rejects. */
export async function restoreSignOutAccountList(
  list: StoredListReading,
  keep: (row: DiscoveredAccount) => boolean,
): Promise<void> {
  const staysOrUnclear = (row: DiscoveredAccount) => {
    try {
      return keep(row);
    } catch {
      return true;
    }
  };
  try {
    if (list.corrupt) {
      if (list.raw) await secureStorage.set(list.key, list.raw);
      return;
    }
    const rows = list.rows.filter(staysOrUnclear);
    if (list.key === HIDDEN_ACCOUNTS) await persistHiddenAccounts(rows);
    else if (rows.length > 0) await persistDiscoveredEnvs(rows);
    else await secureStorage.remove(list.key);
  } catch (error) {
    log.warn(`restoreSignOutAccountList: could not write "${list.key}" back`, error);
  }
}
