// Opens the open account's database behind the Loading route, or builds a new one from the server, and lets the user in.
// When it can't, the store leads to the screen that can help.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { isClientInitialSyncEnabled } from '../../../database/files/isClientInitialSyncEnabled';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { flowTracker } from '../../../ground/reporting/flowTracker';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { triggerDeviceJobsPoll } from '../../../services/accounts/deviceJobs/deviceJobsService';
import {
  awaitActiveDbPrefetch,
  resolveActiveAccountMeta,
} from '../../../services/accounts/leftovers/activeDbPrefetch';
import { openMarkersOf } from '../../../services/accounts/opening/openFailureOf';
import { showAccount } from '../../../services/accounts/opening/showAccount';
import { REMOVED_ACCESS } from '../../../services/accounts/records/removedAccess';
import { ensureAccountDbKey } from '../../../services/accounts/selection/ensureAccountDbKey';
import { loadDbBackedProfile } from '../../../services/accounts/signIn/loadDbBackedProfile';
import { openAccountAtCall } from '../../../services/accounts/signIn/openAccountAtCall';
import { refreshDiscovery } from '../../../services/accounts/signIn/refreshDiscovery';
import { SlotIdentityMismatchError } from '../../../services/auth/identity/identityErrors';
import { readSlotIdentity } from '../../../services/auth/identity/slotIdentity';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import { runClientInitialSync } from '../../../services/sync/initial/runClientInitialSync';
import { type AuthStore, INITIAL_SYNC_RETRY_BASE_MS } from '../AuthState';
import { NO_SYNC_PROGRESS, routeAfterInitialSyncFailure } from './routeAfterInitialSyncFailure';

/**
 * A report without a fraction writes undefined to the store and so clears the fraction of the step
 * before.
 */
interface Progress {
  message: string;
  fraction?: number;
}

const log = logger.child('AuthStore');

/**
 * Tries the existing database first, builds one only if there is none to use, and then lets the
 * user in. Errors from these three steps go to routeAfterInitialSyncFailure, together with the
 * account as it was at the call.
 */
export function performInitialSync(store: AuthStore): Promise<void> {
  // Taken before the work is queued, so that the check below is about the account this sync was
  // asked for, even if another one is open by then.
  const account = openAccountAtCall();
  return withAccountLifecycle(async () => {
    if (account.isGone()) {
      log.note('performInitialSync: the account was removed from this device; not building it');
      // The Loading route shows no errors, and would wait for a database that never comes.
      const isOpen = account.accountKey === getAccountKey();
      // If another account has been opened meanwhile, only the progress and the error change; its
      // sign-in state isn't this sync's to end.
      store.setState({
        ...NO_SYNC_PROGRESS,
        error: REMOVED_ACCESS,
        ...(isOpen && { isAuthenticated: false, needsInitialSync: false }),
      });
      return;
    }
    store.setState({ initialSyncWaitingForConnection: false });
    // The prefetch works on the same active database, so it has to be finished first. Its failure
    // is ignored here, because opening below succeeds or fails by itself.
    await awaitActiveDbPrefetch().catch(() => undefined);
    try {
      if (!(await openExistingDatabase())) await buildDatabase(store);
      // Inside the try as well: a database that opens but whose profile can't be read takes the
      // same way as a failed sync.
      await letIn(store);
    } catch (error) {
      await routeAfterInitialSyncFailure(store, account, error);
    }
  });
}

/** False when a new one has to be built. */
async function openExistingDatabase(): Promise<boolean> {
  if (!(await initialSyncService.hasCompletedInitialSync())) return false;
  try {
    await databaseService.initializeFromDownload();
    return true;
  } catch (error) {
    // Only this marker may lead to a new build. Every other failure is thrown on, or a passing
    // problem with opening would replace a database that is still good by a fresh download.
    if (!openMarkersOf(error).brevanLegacyDeclined) throw error;
    log.note(
      'performInitialSync: the pre-multi-account database is not brought into use — kept, building a fresh one',
    );
    return false;
  }
}

async function buildDatabase(store: AuthStore): Promise<void> {
  // Checked before any progress is shown or a key is made. The text is written for the user and
  // travels as an ordinary error to the failure route.
  if (!isClientInitialSyncEnabled()) {
    throw new Error(
      'This app can’t set up its local database on this device. Please reinstall the desktop app, or contact support if it continues.',
    );
  }
  const report = ({ message, fraction }: Progress) =>
    store.setState({ syncProgressMessage: message, syncProgressFraction: fraction });
  report({ message: 'Building your database…' });
  const accountKey = getAccountKey();
  const entry = await resolveActiveAccountMeta();
  // With an entry for the active account its key is ensured for the signed-in user. Without one,
  // the slot's recorded identity is checked instead, and a foreign one stops the build before the
  // sync starts, so that one person's data isn't built into another's slot.
  if (entry) {
    await ensureAccountDbKey(entry.env, accountKey, store.getState().userId);
  } else {
    const slot = await readSlotIdentity(accountKey);
    if (slot.kind === 'foreign') {
      throw new SlotIdentityMismatchError(accountKey, slot.slotIdentity, slot.canRepoint);
    }
  }
  await runClientInitialSync(report);
}

async function letIn(store: AuthStore): Promise<void> {
  const { userId, userEmail } = store.getState();
  // Without a user ID the email is withheld too, so the profile isn't looked up by an email alone.
  const profile = await loadDbBackedProfile(userId ? userEmail : null, userId);
  // Also resets what earlier failed attempts left behind: the waiting state, and the retry delay,
  // which goes back to its base value.
  const fields = {
    ...NO_SYNC_PROGRESS,
    needsInitialSync: false,
    initialSyncWaitingForConnection: false,
    initialSyncRetryDelayMs: INITIAL_SYNC_RETRY_BASE_MS,
    userFirstName: profile.userFirstName,
    userLastName: profile.userLastName,
    weekStartsOn: profile.weekStartsOn,
  };
  // Meanwhile the session may have ended.
  if (store.getState().isAuthenticated) showAccount(userEmail, fields);
  else store.setState(fields);
  // With the mark gone, mayClearLeftovers may say yes again, though only while no local database
  // is found. Its "once" therefore lasts until the next sync that succeeds.
  preferencesStorage.remove(STORAGE_KEYS.INITIAL_SYNC_LEFTOVER_CLEARED);
  triggerDeviceJobsPoll('env-switch');
  // Not awaited, so the accounts are looked up again without holding back the end of the sync.
  void refreshDiscovery('unlock');
  flowTracker.end('initial_sync');
}
