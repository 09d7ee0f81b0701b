// Reads and writes the two lists of accounts on this device: those that the picker shows, and those that were put away
// when the device went to another person.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { allowDesktopEnvHosts } from '../../auth/discovery/allowDesktopEnvHosts';
import { accountParts } from '../accountParts';
import {
  accountKeyOfEntry,
  type DiscoveredAccount,
  dedupeAccountEntries,
  parseAccountList,
  parseAccountListStrict,
} from '../records/accountLists';
import { isAccountRemoved, withCrossWindowLock } from '../records/accountMarks';

const { DISCOVERED_ENVS_FULL, DISCOVERED_ENVS_LIST, HIDDEN_ACCOUNTS } = STORAGE_KEYS;
const ROSTER_LOCK = 'brevan-vima.account-roster';

const log = logger.child('AuthStore');

/** What can't be read gives no accounts, as `loadHiddenAccounts`. */
export async function loadStoredAccounts(): Promise<DiscoveredAccount[]> {
  return parseAccountList(await secureStorage.get(DISCOVERED_ENVS_FULL));
}

/** Rejects when the list can't be read or is damaged, as `loadHiddenAccountsStrict`. */
export async function loadStoredAccountsStrict(): Promise<DiscoveredAccount[]> {
  return parseAccountListStrict(await secureStorage.getStrict(DISCOVERED_ENVS_FULL), DISCOVERED_ENVS_FULL);
}

export async function loadHiddenAccounts(): Promise<DiscoveredAccount[]> {
  return parseAccountList(await secureStorage.get(HIDDEN_ACCOUNTS));
}

export async function loadHiddenAccountsStrict(): Promise<DiscoveredAccount[]> {
  return parseAccountListStrict(await secureStorage.getStrict(HIDDEN_ACCOUNTS), HIDDEN_ACCOUNTS);
}

export function persistHiddenAccounts(entries: readonly DiscoveredAccount[]): Promise<void> {
  return writeSecretList(HIDDEN_ACCOUNTS, dedupeAccountEntries(entries));
}

/**
 * Stores the shown accounts and hands them to the picker. With the list that the caller started from, only the caller's
 * own changes are made: what another window added meanwhile stays.
 */
export async function persistDiscoveredEnvs(
  list: readonly DiscoveredAccount[],
  previous?: readonly DiscoveredAccount[],
): Promise<void> {
  const wanted = dedupeAccountEntries(list);
  await allowDesktopEnvHosts(wanted.map(({ env }) => env));
  await withCrossWindowLock(ROSTER_LOCK, async () => {
    const merged = previous ? mergeChanges(await loadStoredAccountsStrict(), wanted, previous) : wanted;
    const accounts = merged.filter((entry) => !isAccountRemoved(accountKeyOfEntry(entry)));
    await writeShownAccounts(accounts);
    accountParts.envPicker.getState().setDiscoveredEnvs(accounts);
  });
}

/** Takes accounts off the stored list. The picker stays as it is. Gives how many there were. */
export function dropStoredAccounts(accountKeys: readonly AccountKey[]): Promise<number> {
  return withCrossWindowLock(ROSTER_LOCK, async () => {
    const stored = await loadStoredAccountsStrict();
    const left = stored.filter((entry) => !accountKeys.includes(accountKeyOfEntry(entry)));
    if (left.length < stored.length) await writeShownAccounts(left);
    return stored.length - left.length;
  });
}

/** Gives how many accounts the picker got. Never rejects. */
export async function repopulateEnvPicker(reason: string): Promise<number> {
  try {
    const accounts = await loadStoredAccounts();
    accountParts.envPicker.getState().setDiscoveredEnvs(accounts);
    log.info(`${reason}: repopulated the env picker with ${accounts.length} account(s)`);
    return accounts.length;
  } catch (error) {
    log.warn(`${reason}: could not repopulate the env picker`, error);
    return 0;
  }
}

function mergeChanges(
  stored: readonly DiscoveredAccount[],
  wanted: readonly DiscoveredAccount[],
  previous: readonly DiscoveredAccount[],
): DiscoveredAccount[] {
  const wantedByKey = new Map(wanted.map((entry) => [accountKeyOfEntry(entry), entry]));
  const dropped = new Set(previous.map(accountKeyOfEntry).filter((key) => !wantedByKey.has(key)));
  const merged = new Map<string, DiscoveredAccount>();
  for (const entry of stored) {
    const key = accountKeyOfEntry(entry);
    if (!dropped.has(key)) merged.set(key, wantedByKey.get(key) ?? entry);
  }
  for (const [key, entry] of wantedByKey) {
    if (!merged.has(key)) merged.set(key, entry);
  }
  return dedupeAccountEntries([...merged.values()]);
}

async function writeShownAccounts(accounts: readonly DiscoveredAccount[]): Promise<void> {
  await writeSecretList(DISCOVERED_ENVS_FULL, accounts);
  const summaries = accounts.map(({ env: { name, environmentUrl, ostrelUrl, initialSyncUrl } }) => ({
    name,
    environmentUrl,
    ostrelUrl,
    initialSyncUrl,
  }));
  await preferencesStorage.setObjectAsync(DISCOVERED_ENVS_LIST, summaries);
}

async function writeSecretList(key: string, entries: readonly DiscoveredAccount[]): Promise<void> {
  if (entries.length > 0) await secureStorage.set(key, JSON.stringify(entries));
  else await secureStorage.remove(key);
}
