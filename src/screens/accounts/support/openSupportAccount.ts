// Opens one of the customer's environments under the running support session. Whatever an earlier session left of it on the
// device goes first; data that may hold unsynced work is never opened over.
import { Alert } from 'react-native';
import { type AccountKey, accountKeyFor, type DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { databaseService } from '../../../database/databaseService';
import { markLegacyCopiesSignedOut } from '../../../database/files/legacyDatabaseDir';
import { getAccountKey } from '../../../ground/environment/environments';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { setSupportOpenInProgress } from '../../../services/accounts/records/supportSession';
import { proofFor, recordBuiltAccount } from '../../../services/accounts/support/resetSupportAccounts';
import { parseEmailList } from '../../../services/accounts/support/supportResidue';
import type { SupportPriorState } from '../../../services/accounts/support/supportSlotHandover';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import { abortClientInitialSync } from '../../../services/sync/initial/runClientInitialSync';
import { syncService } from '../../../services/sync/syncService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import { log } from '../environmentsLog';

/**
 * Ten seconds, the longest that opening waits for a running sync to settle.
 */
const SETTLE_TIMEOUT_MS = 10_000;
const { ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT, USER_EMAIL } = STORAGE_KEYS;
const { SUPPORT_ACTIVE_ACCOUNT_KEY, SUPPORT_PRIOR_STATE } = STORAGE_KEYS;

/**
 * Shown whenever recording fails, whatever became of the earlier data, because a session that
 * isn't recorded can't be cleaned up afterwards.
 */
const NOT_RECORDED_MESSAGE =
  "The support session couldn't save what it needs to end cleanly, so it was not opened. If this device is low on storage, free up some space, then try again.";
const UNSYNCED_KEPT_MESSAGE =
  "This account's earlier data on this device may hold changes that haven't synced, so it is kept and the support session was not opened. Ending the support session retries the cleanup; please contact the account's owner if this keeps happening.";
const NOT_REMOVED_MESSAGE =
  "This account's earlier data on this device couldn't be fully removed. What's left of it is kept, and the support session was not opened. Please try again.";

/**
 * Only 'removed' lets the open go on. The other two both stop it and differ in what the user is
 * told.
 */
type Removal = 'removed' | 'unsynced-kept' | 'not-removed';

/** True when the account layer has opened it. */
export async function openSupportAccount(env: DiscoveredEnv, targetEmail: string): Promise<boolean> {
  log.note('support open: pausing sync and wiping the row');
  // Sync is paused and the open marked as in progress before anything is touched. The `finally`
  // undoes both, in reverse order, on success, refusal and error alike.
  syncService.pause();
  setSupportOpenInProgress(true);
  try {
    // The `await` matters: without it a rejection would pass by this `catch`, and the `finally`
    // would resume sync while the account was still being opened.
    return await openUnderSession(env, targetEmail);
  } catch (error) {
    log.note('support open: the account did not open', error);
    return false;
  } finally {
    setSupportOpenInProgress(false);
    syncService.resume();
  }
}

/**
 * Stops sync, closes the database if it is the one to be replaced, removes the earlier data and
 * records the session, in that order. Only when both the removal and the recording succeeded is
 * the account selected.
 */
async function openUnderSession(env: DiscoveredEnv, targetEmail: string): Promise<boolean> {
  const accountKey = accountKeyFor(env, targetEmail);
  await stopSync();
  // Worked out before the close and the removal, so the stop below knows whether there is a
  // database to reopen. It is true when the customer's own account is the one open on this device.
  const isOpenAccount = accountKey === getAccountKey();
  if (isOpenAccount) {
    await databaseService.close().catch((error: unknown) => {
      log.note('support open: close before wipe failed', error);
    });
  }
  const removal = await removeEarlierData(accountKey);
  // Recording runs even when the removal failed, so that the end of the session finds the key and
  // tries the cleanup again. `isRemoved` is passed along because only a cleared account may be
  // noted as built by the session.
  const obstacle = (await recordSession(accountKey, removal === 'removed'))
    ? { removed: null, 'unsynced-kept': UNSYNCED_KEPT_MESSAGE, 'not-removed': NOT_REMOVED_MESSAGE }[removal]
    : NOT_RECORDED_MESSAGE;
  if (obstacle) {
    // A refusal has to leave the user where they were. If another account was open, nothing was
    // closed and there is nothing to reopen.
    if (isOpenAccount) await reopenDatabase();
    Alert.alert('Support session', obstacle);
    return false;
  }
  useSupportSessionStore.getState().setSelectedEnv(env);
  await useAuthStore.getState().selectDiscoveredEnv(env, targetEmail);
  log.note('support open: completed');
  useAuthStore.getState().setEnvManagerMode(null);
  return true;
}

async function stopSync(): Promise<void> {
  // The wait is started before the reset and awaited after it, so that it is asked of the sync as
  // it stood before the reset.
  const settled = syncService.waitForSyncSettled(SETTLE_TIMEOUT_MS);
  try {
    syncService.reset();
  } catch {
    // What still runs is waited for all the same.
  }
  // The reset has lifted the pause.
  syncService.pause();
  await settled;
  // The initial download is stopped separately, as the last step before the database is closed or
  // its data removed.
  await abortClientInitialSync();
}

/**
 * Turns every outcome into a `Removal` and doesn't throw. An account whose data was reported as
 * kept, even without an error, counts as not removed.
 */
async function removeEarlierData(accountKey: AccountKey): Promise<Removal> {
  try {
    await markLegacyCopiesSignedOut([accountKey]);
    // The proof is fetched first and handed to the reset. No list in return is read as nothing
    // kept.
    const kept = (await initialSyncService.resetEnvs([accountKey], await proofFor(accountKey))) ?? [];
    if (kept.length === 0) return 'removed';
  } catch (error) {
    log.note("support open: resetting the row's local state failed — not opening over it", error);
    // The promise that the data "is kept" fits only a reset that stopped before it was partly
    // done. With `brevanResetIncomplete` set, the message about what is left is given instead.
    if (isUnsyncedWorkKeptError(error) && !error.brevanResetIncomplete) return 'unsynced-kept';
    return 'not-removed';
  }
  log.note("support open: the row's earlier local data was kept — stopping the open");
  return 'not-removed';
}

/** What the end of the session, or the next start of the app, needs to clean up. */
async function recordSession(accountKey: AccountKey, isRemoved: boolean): Promise<boolean> {
  try {
    // Written once and then left alone. When a second environment is opened in the same session,
    // these entries may already describe the customer, and overwriting would lose the state to go
    // back to.
    if (!(await preferencesStorage.earlyGetString(SUPPORT_PRIOR_STATE))) {
      const read = async (key: string) => (await preferencesStorage.earlyGetString(key)) || null;
      const prior: SupportPriorState = {
        userEmail: await read(USER_EMAIL),
        environment: await read(ENVIRONMENT),
        activeAccountKey: await read(ACTIVE_ACCOUNT_KEY),
        discoveredEnv: await read(DISCOVERED_ENV),
      };
      await preferencesStorage.setStringAsync(SUPPORT_PRIOR_STATE, JSON.stringify(prior));
    }
    const opened = parseEmailList(await preferencesStorage.earlyGetString(SUPPORT_ACTIVE_ACCOUNT_KEY));
    // The set keeps the order and drops repeats: with a and b stored, opening a again still stores
    // a, b. A retry after a refusal therefore adds no second entry.
    const all = [...new Set([...opened, accountKey])];
    await preferencesStorage.setStringAsync(SUPPORT_ACTIVE_ACCOUNT_KEY, JSON.stringify(all));
    // Skipped when earlier data was kept, since what is on the device then did not come from this
    // session.
    if (isRemoved) await recordBuiltAccount(accountKey);
    return true;
  } catch (error) {
    log.warn('support open: recording the session state failed — stopping the open', error);
    return false;
  }
}

async function reopenDatabase(): Promise<void> {
  try {
    // Deleting on failure is switched off, because this database may hold the very work for which
    // the open was refused. An error is only logged, so the alert about the refusal still appears.
    await databaseService.initializeFromDownload({ allowDeleteOnFailure: false });
  } catch (error) {
    log.warn('support open: reopening the active database after the stop failed', error);
  }
}
