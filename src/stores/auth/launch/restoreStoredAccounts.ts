/*
 * Brings the stored accounts back into the environment picker at launch. The list is first cleared
 * of duplicates and of accounts that were removed or wiped, then each database key is moved to its
 * account's name, and only then does the picker get the list and the sync state of each entry. All
 * of it runs inside one account lifecycle step.
 */
import { isClientInitialSyncEnabled } from '../../../database/files/isClientInitialSyncEnabled';
import { logger } from '../../../ground/logger/logger';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { reconcileLegacySessionAccounts } from '../../../services/accounts/leftovers/reconcileLegacySessionAccounts';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../../services/accounts/records/accountLists';
import {
  currentWipeGeneration,
  isAccountRemoved,
  wipedSince,
} from '../../../services/accounts/records/accountMarks';
import { READY, startEnvInitialSync } from '../../../services/accounts/signIn/startEnvInitialSync';
import { loadStoredAccounts, persistDiscoveredEnvs } from '../../../services/accounts/signIn/storedAccounts';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import { useEnvPickerStore } from '../useEnvPickerStore';

const log = logger.child('AuthStore');

/** Shows the stored accounts in the picker. False when there are none. Never rejects. */
export async function restoreStoredAccounts(): Promise<boolean> {
  // Taken before waiting for the lifecycle step, so an account wiped during that wait is still
  // recognised by readAccounts().
  const askedAt = currentWipeGeneration();
  try {
    return await withAccountLifecycle(async () => {
      const accounts = await readAccounts(askedAt);
      if (accounts.length === 0) return false;
      for (const { env, authEmail } of accounts) {
        // Comes before showProgress(), which asks by account key. One failed move doesn't keep the
        // other accounts from showing.
        await initialSyncService.migrateEnvKeyToAccountKey(env, authEmail).catch(() => undefined);
      }
      useEnvPickerStore.getState().setDiscoveredEnvs(accounts);
      for (const entry of accounts) await showProgress(entry);
      return true;
    });
  } catch (error) {
    log.warn('initialize: failed to restore stored envs:', error);
    return false;
  }
}

async function readAccounts(askedAt: number): Promise<DiscoveredAccount[]> {
  const isHere = (entry: DiscoveredAccount) => {
    const key = accountKeyOfEntry(entry);
    return !isAccountRemoved(key) && !wipedSince(key, askedAt);
  };
  const stored = await loadStoredAccounts();
  // A Map keeps the last value set for a key, so reversing first lets the earliest entry win. Its
  // place is that of the last duplicate: [A1, B, A2] becomes [B, A1].
  const firstOfEach = new Map([...stored].reverse().map((entry) => [accountKeyOfEntry(entry), entry]));
  const accounts = [...firstOfEach.values()].reverse().filter(isHere);
  const reconciled = await reconcileLegacySessionAccounts(accounts);
  // Reconciling is taken to have changed something when the count differs; otherwise nothing is
  // written.
  if (reconciled.length !== accounts.length) await persistDiscoveredEnvs(reconciled, accounts);
  // Filtered again, because an account may have been removed or wiped during the awaits above.
  return reconciled.filter(isHere);
}

async function showProgress(entry: DiscoveredAccount): Promise<void> {
  const accountKey = accountKeyOfEntry(entry);
  const picker = useEnvPickerStore.getState();
  // A check that fails counts as not completed.
  const isReady = await initialSyncService.hasCompletedInitialSyncForEnv(accountKey).catch(() => false);
  picker.setSyncProgress(accountKey, isReady ? READY : { phase: 'idle' });
  // Started from here only where the client doesn't build its database itself.
  if (!isReady && !isClientInitialSyncEnabled()) startEnvInitialSync(entry.env, entry.authEmail, 'launch');
}
