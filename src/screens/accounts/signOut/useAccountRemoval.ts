// Signing a person out of the device, and taking one environment's data off it. Both ask first; what is deleted and what is
// kept is the account layer's business.
import { Alert } from 'react-native';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  accountKeyOfEntry,
  type DiscoveredAccount,
  dedupeAccountEntries,
} from '../../../services/accounts/records/accountLists';
import { readParkedPendingCount } from '../../../services/accounts/records/parkedPendingCounts';
import { supportSessionId } from '../../../services/accounts/records/supportSession';
import { loadHiddenAccounts } from '../../../services/accounts/signIn/storedAccounts';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { countUnsyncedWork } from '../../../services/sync/countUnsyncedWork';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../../stores/auth/useEnvPickerStore';
import { effectiveEmail, environmentName, keyWithEmail } from '../accountRows';
import { log } from '../environmentsLog';
import type { DeviceData } from '../useDeviceData';
import type { RowGuards } from '../useRowGuards';
import { countUnsyncedForAccount } from './countUnsyncedForAccount';
import { disconnectQuestion, signOutQuestion } from './leavingQuestions';

export interface RemovalContext {
  readonly guards: RowGuards;
  readonly rows: readonly DiscoveredAccount[];
  readonly device: DeviceData;
  readonly reread: () => Promise<void>;
}

export interface AccountRemoval {
  /** Asks about the person whose first row is given. */
  readonly confirmSignOutAccount: (entry: DiscoveredAccount) => void;
  /** `open` is what a tap on the row would do. */
  readonly toggleRowOnDevice: (entry: DiscoveredAccount, wantsOnDevice: boolean, open: () => void) => void;
}

/**
 * Both actions count unsynced work inside `guards.prepare` and then show an alert. Nothing is
 * removed during the preparation: `signOut` and `disconnect` run only from the alert's destructive
 * button.
 */
export function useAccountRemoval(context: RemovalContext): AccountRemoval {
  const { guards, device } = context;

  const confirmSignOutAccount = (entry: DiscoveredAccount) => {
    // Under a support session the tap does nothing, not even ask.
    if (supportSessionId()) return;
    void guards.prepare(async () => {
      const { title, message } = await prepareSignOut(entry, context);
      askToRemove(title, message, 'Sign Out', () => signOut(entry, context));
    });
  };

  const toggleRowOnDevice = (entry: DiscoveredAccount, wantsOnDevice: boolean, open: () => void) => {
    // Set inside the preparation and read after it, so that `open` runs once `guards.prepare` has
    // finished and not within it.
    let opensInstead = false;
    const preparation = guards.prepare(async () => {
      // Only a row wanted on the device and not yet there is opened. The settled state is awaited
      // for this. Every other case goes on to the disconnect question, also when the switch asks
      // for a row that is there already.
      if (wantsOnDevice && !(await device.settledOnDevice()).has(accountKeyOfEntry(entry))) {
        opensInstead = true;
        return;
      }
      const key = keyWithEmail(entry, await readStoredEmail());
      // The second argument tells whether this account is the open one, which decides between
      // counting a live queue and a parked one.
      const probe = await countUnsyncedForAccount(key, key === getAccountKey(), entry.env);
      const { title, message } = disconnectQuestion(environmentName(entry), probe);
      askToRemove(title, message, 'Disconnect', () => disconnect(entry, context));
    });
    void preparation.then(() => {
      if (opensInstead) open();
    });
  };
  return { confirmSignOutAccount, toggleRowOnDevice };
}

/**
 * Gathers the accounts that belong to the same person as `entry`, then counts the unsynced work of
 * the open one and of each closed one separately.
 */
async function prepareSignOut(entry: DiscoveredAccount, { rows }: RemovalContext) {
  const openKey = getAccountKey();
  const fallbackEmail = effectiveEmail(entry, await readStoredEmail());
  // An account without an email counts as belonging to the fallback address. Both sides of the
  // comparison are normalized, so spelling differences that `normalizeEmail` removes don't split a
  // person in two.
  const ownerOf = ({ authEmail }: DiscoveredAccount) => normalizeEmail(authEmail || fallbackEmail);
  // The entry goes in front because the question lists the account asked about first. Hidden
  // accounts are added so that their names and unsynced work are part of the question too.
  const known = [entry, ...rows, ...(await loadHiddenAccounts())];
  const accounts = dedupeAccountEntries(known.filter((other) => ownerOf(other) === ownerOf(entry)));
  // Runs parallel to `accounts`: the loop below looks up each key by the account's index, so
  // neither list may be filtered or sorted alone.
  const keys = accounts.map((account) => keyWithEmail(account, fallbackEmail));

  // A failed count becomes null instead of stopping the question. Null is also the value when the
  // open account belongs to somebody else.
  const openCount = keys.includes(openKey) ? await countUnsyncedWork().catch(() => null) : null;
  const parked = [];
  for (const [index, account] of accounts.entries()) {
    const key = keys[index];
    // The open account is already covered by `openCount`, so its parked count is not read as well.
    if (key === undefined || key === openKey) continue;
    parked.push({ name: account.env.name, count: await readParkedPendingCount(key) });
  }
  return signOutQuestion({
    authEmail: entry.authEmail,
    environmentName: environmentName(entry),
    accountNames: accounts.map(environmentName),
    openCount,
    parked,
  });
}

/**
 * A false result from the store leaves the list as it is and shows no alert. After an error the
 * list is reread before the alert, so the rows behind it show what is left on the device.
 */
async function signOut(entry: DiscoveredAccount, { guards, reread }: RemovalContext): Promise<void> {
  guards.setBusy(accountKeyOfEntry(entry), true);
  try {
    if (await useAuthStore.getState().signOutAccount(entry)) await reread();
  } catch (error) {
    await reread();
    log.note('EnvManager: signOutAccount failed', error);
    Alert.alert('Sign Out', failureText(error, "Couldn't sign out. Please try again."));
  } finally {
    guards.setBusy(null);
  }
}

async function disconnect(entry: DiscoveredAccount, { guards, device }: RemovalContext): Promise<void> {
  const key = accountKeyOfEntry(entry);
  guards.setBusy(key, true);
  try {
    // A false result means there is nothing to note, so the row stays as it was. The `finally`
    // still clears the busy mark.
    if (!(await useAuthStore.getState().disconnectAccount(entry))) return;
    // Sync progress is kept under the row's key outside this hook, so it is set back to idle
    // before the row is noted as removed.
    useEnvPickerStore.getState().setSyncProgress(key, { phase: 'idle' });
    device.noteRemoved(key);
  } catch (error) {
    log.note('EnvManager: disconnectAccount failed', error);
    Alert.alert('Disconnect', failureText(error, "Couldn't disconnect. Please try again."));
  } finally {
    guards.setBusy(null);
  }
}

/**
 * Returns as soon as the alert is up. The promise of `remove` is not awaited, so the function
 * passed in has to report its own failures, as `signOut` and `disconnect` do with an alert.
 */
function askToRemove(title: string, message: string, button: string, remove: () => Promise<void>): void {
  Alert.alert(title, message, [
    { text: 'Cancel', style: 'cancel' },
    { text: button, style: 'destructive', onPress: () => void remove() },
  ]);
}

const readStoredEmail = async () => (await secureStorage.get(STORAGE_KEYS.USER_EMAIL)) ?? '';
/**
 * Only an `Error` is put through `errorMessage`; any other thrown value, such as a string, gives
 * the fallback text.
 */
const failureText = (error: unknown, otherwise: string) =>
  error instanceof Error ? errorMessage(error, otherwise) : otherwise;
