// The steps of a selection, in order: nothing of the open account changes before it is certain that the device may open the
// other one; after that a failure opens the previous account again.
import { accountKeyFor } from '../../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { registerDiscoveredEnvironment, setActiveAccount } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { allowDesktopEnvHosts } from '../../auth/discovery/allowDesktopEnvHosts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { accountParts } from '../accountParts';
import { settleOwedWipeLocked } from '../deviceJobs/settleOwedWipe';
import { closeAndPark, stopAccountServices } from '../leaving/closeAccount';
import type { StoredEnv } from '../records/accountLists';
import { plainEnvironment } from '../records/plainEnvironment';
import { isSupportOpenInProgress } from '../records/supportSession';
import { forgetBuiltAccounts } from '../support/resetSupportAccounts';
import { buildSelectedDatabase } from './buildSelectedDatabase';
import { assertOwnerIsHere, claimCredentialSlot } from './claimCredentialSlot';
import { landSelection } from './landSelection';
import { ownerEmailFor } from './ownerEmailFor';
import { recoverFromFailedSelection } from './recoverFromFailedSelection';
import { leaveTrail, type Selection, showSelectionProgress, snapshotOpenAccount } from './Selection';

/**
 * Replaces the open account with a stored one. A single mutable selection record is built first
 * and filled in as the steps go: the wipe check, the stored key, then the key state of the account
 * being left. Its hasTornDown flag splits the run in two. Until it is set the previous account is
 * untouched; after it come closing, activating, building the database and landing. A failure
 * inside the try block hands the same record to recovery, which reads the flag to decide how much
 * must be put back.
 */
const { ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT, USER_EMAIL } = STORAGE_KEYS;

const log = logger.child('AuthStore');

export async function openSelectedAccount(
  env: StoredEnv,
  authEmail: string | undefined,
  askedAt: number,
  retry: () => Promise<void>,
): Promise<void> {
  leaveTrail(`begin (env=${env.name})`);
  // This stands outside the try block because recovery can't work without a finished selection, so
  // a rejection here goes straight to the caller.
  const selection = await beginSelection(env, authEmail);
  try {
    // The check returned here replaces the placeholder from beginSelection; activateAccount calls
    // it later, after more awaits, just before the account becomes the active one.
    selection.assertNotWiped = await settleOwedWipeLocked(selection.accountKey, askedAt);
    if (selection.isOwnerNamed) await claimCredentialSlot(selection);
    else assertOwnerIsHere(selection);
    // Read while the previous account is still open, so a rejection here costs nothing that has to
    // be reopened.
    selection.storedKey = await secureStorage.get(dbKeyStorageKey(selection.accountKey));

    // Set before the closing starts, not after it: a close that fails halfway must already count
    // as torn down, or recovery would treat the previous account as still open.
    selection.hasTornDown = true;
    // A sign-in that did not come to its end may have left a database open.
    if (selection.previous || databaseService.isReady()) await closeOpenAccount();
    await activateAccount(selection);
    const built = await buildSelectedDatabase(selection);
    // With 'security-setup' the selection resolves without landing, and as nothing is thrown,
    // recovery doesn't run either.
    if (built !== 'security-setup') await landSelection(selection, built);
  } catch (error) {
    await recoverFromFailedSelection(selection, error, retry);
  }
}

async function beginSelection(env: StoredEnv, authEmail: string | undefined): Promise<Selection> {
  const auth = accountParts.auth;
  // Taken before the setState below clears the flag, so that recovery can put it back if nothing
  // was torn down.
  const wasPreservedForReauth = auth.getState().sessionPreservedForReauth;
  const previous = await snapshotOpenAccount();
  auth.setState({
    error: null,
    syncProgressMessage: `Connecting to ${env.name}…`,
    syncProgressFraction: undefined,
    sessionPreservedForReauth: false,
  });
  const ownerEmail = await ownerEmailFor(env, authEmail);
  return {
    env,
    isOwnerNamed: Boolean(authEmail),
    ownerEmail,
    accountKey: accountKeyFor(env, ownerEmail),
    previous,
    wasPreservedForReauth,
    storedKey: null,
    previousGate: null,
    hasTornDown: false,
    // Does nothing until settleOwedWipeLocked has supplied the real check.
    assertNotWiped: () => undefined,
  };
}

async function closeOpenAccount(): Promise<void> {
  leaveTrail('closing the open database');
  showSelectionProgress('Switching…');
  await stopAccountServices();
  await closeAndPark();
  const picker = accountParts.envPicker;
  // Copied before the reset empties the stores, so the list and its progress can be put back into
  // the picker afterwards.
  const { discoveredEnvs, syncProgress } = picker.getState();
  resetAllStores();
  // While nobody switches, the picker is what the user looks at.
  if (!accountParts.auth.getState().isSwitchingEnv) picker.setState({ discoveredEnvs, syncProgress });
}

async function activateAccount(selection: Selection): Promise<void> {
  const { env, accountKey, ownerEmail } = selection;
  showSelectionProgress(`Preparing ${env.name}…`);
  // Both migrations are best effort: a failure is swallowed and the selection goes on with
  // whatever key state is there.
  await initialSyncService.migrateLegacyEnvKeyState().catch(() => undefined);
  await initialSyncService.migrateEnvKeyToAccountKey(env, ownerEmail).catch(() => undefined);

  const environment = plainEnvironment(env);
  // A customer's, opened for support, stands on no list of this device.
  await allowDesktopEnvHosts([environment]);
  const environmentKey = registerDiscoveredEnvironment(environment);
  // No await stands between this check and setActiveAccount, so no other task can run between the
  // two.
  selection.assertNotWiped();
  setActiveAccount(environmentKey, accountKey);
  await preferencesStorage.setManyStringsAsync([
    [ENVIRONMENT, environmentKey],
    [ACTIVE_ACCOUNT_KEY, accountKey],
    [DISCOVERED_ENV, JSON.stringify(environment)],
  ]);
  // Without a named owner the address came from a fallback in ownerEmailFor and may even be empty;
  // writing it would turn a guess into the person signed in last.
  if (selection.isOwnerNamed) await secureStorage.set(USER_EMAIL, ownerEmail);
  // Its owner's work comes in now: no end of an earlier support session may take it along.
  if (!isSupportOpenInProgress()) await forgetBuiltAccounts();
  if (selection.previous) {
    // Until the next step the unscoped key state is still the previous account's.
    selection.previousGate = await databaseKeyService.snapshotUnscopedGate().catch((error: unknown) => {
      log.warn("selectDiscoveredEnv: the previous account's key state could not be read", error);
      // Null makes recovery leave out restoring the gate; the selection itself goes on.
      return null;
    });
  }
  await databaseKeyService.activateAccountKey(accountKey);
}
