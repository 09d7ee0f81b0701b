// Opens the selected account's database and signs its owner in. A database that will not open leads through a full sign-in.
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { databaseService } from '../../../database/databaseService';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { refreshServerFeatureFlags } from '../../../ground/flags/serverFeatureFlagService';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { settleWithin } from '../../../shared/time/waiting';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { isFullLengthKey } from '../../auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { FLAG_REFRESH_WAIT_MS } from '../../sync/initial/runClientInitialSync';
import { accountParts } from '../accountParts';
import { triggerDeviceJobsPoll } from '../deviceJobs/deviceJobsService';
import { rearmBiometricCredential } from '../opening/biometricCredentialSync';
import { isDatabaseKeyMismatch, openFailureOf } from '../opening/openFailureOf';
import { showAccount } from '../opening/showAccount';
import { reportDatabaseKeyMismatch } from '../signIn/databaseKeyMismatch';
import { lacksSecurityGate, readDeviceGateFlags, readPinFlag } from '../signIn/deviceGate';
import { loadDbBackedProfile } from '../signIn/loadDbBackedProfile';
import { refreshDiscovery } from '../signIn/refreshDiscovery';
import { backgroundSessionRefresh, syncAfterLanding } from './backgroundSessionRefresh';
import type { SelectedDatabase } from './buildSelectedDatabase';
import { ensureAccountDbKey } from './ensureAccountDbKey';
import { leaveTrail, type Selection, showSelectionProgress } from './Selection';

/**
 * Landing has two routes. The first makes the key current, opens the stored database or takes over
 * the one just built, shows the account and leaves a session refresh running. When there is no
 * database, or the first route fails with a DATABASE_ error, the second runs a silent login and
 * reads its outcome from the auth store. Both re-arm the biometric credential and end with
 * followLanding; other errors go to the caller.
 */
const { FEATURE_FLAG_SERVER_VALUES, USER_EMAIL, USER_ID } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/**
 * 'stored' is opened here, 'fresh' is already open and skips that step, and 'missing' goes
 * straight to the sign-in.
 */
export async function landSelection(selection: Selection, database: SelectedDatabase): Promise<void> {
  const hasLanded = database !== 'missing' && (await tryLocalDatabase(selection, database === 'fresh'));
  if (!hasLanded) await landThroughSignIn(selection);
}

/** False when the database will not open. */
async function tryLocalDatabase(selection: Selection, isOpen: boolean): Promise<boolean> {
  try {
    await landOnLocalDatabase(selection, isOpen);
    return true;
  } catch (error) {
    const message = errorMessage(error, '');
    // Only errors whose message starts with DATABASE_ lead to the second route. A slot mismatch or
    // a wiped account has to end the selection, not start a login.
    if (!(error instanceof Error) || !message.startsWith('DATABASE_')) throw error;
    const context = message.startsWith('DATABASE_OPEN_TIMEOUT') ? [BREADCRUMB_ONLY] : [];
    log.warn(`selectDiscoveredEnv fast-path: ${message} — retrying via slow path`, ...context);
    if (isDatabaseKeyMismatch(message)) {
      const failure = openFailureOf(error, message);
      // Not awaited, so the report does not hold up the sign-in that follows.
      void reportDatabaseKeyMismatch('selectDiscoveredEnv:fast-path', 'destructive-open', failure);
    }
    return false;
  }
}

async function landOnLocalDatabase(selection: Selection, isOpen: boolean): Promise<void> {
  const { env, accountKey, ownerEmail } = selection;
  // Needed for an open database too: besides preparing the open, it leaves the key in the
  // account's slot for later starts.
  await makeKeyCurrent(selection);
  if (!isOpen) {
    leaveTrail('opening the local database');
    showSelectionProgress(`Loading ${env.name}…`);
    leaveTrail('closing the previous env before the fast-path open');
    await databaseService.close();
    // Checked again because the account may have been wiped while the key was fetched and the
    // previous database closed.
    selection.assertNotWiped();
    // A failed open must not cost the file: the sign-in route still has to deal with it.
    await databaseService.initializeFromDownload({ allowDeleteOnFailure: false });
    // A browser may forget the settings and keep the database: a session would be submitted without its signatures.
    if (!preferencesStorage.getString(envKey(FEATURE_FLAG_SERVER_VALUES, accountKey))) {
      await settleWithin(refreshServerFeatureFlags(), FLAG_REFRESH_WAIT_MS);
    }
  }
  const userId = await showLanded(selection);
  preferencesStorage.setString(USER_EMAIL, ownerEmail);
  analyticsService.setUserId(userId, ownerEmail);
  await rearmBiometricCredential(ownerEmail, env.ostrelUrl, 'selectDiscoveredEnv:fast-path');
  followLanding();
  // Left running because it enters the account lifecycle itself and then syncs; the landing would
  // otherwise last that long. It handles its own failures.
  void backgroundSessionRefresh(selection);
}

/**
 * storedKey dates from before the selection changed anything. When it has full length it is
 * written back over whatever the slot holds now. When it is partial or null, the slot's present
 * key is taken, and storedKey only if the slot is empty.
 */
async function makeKeyCurrent({ env, accountKey, storedKey }: Selection): Promise<void> {
  try {
    await ensureAccountDbKey(env, accountKey, accountParts.auth.getState().userId);
  } catch (error) {
    // Another person in the slot ends the landing. Other failures, such as a server out of reach,
    // are tolerated, since a key already on the device may still open the database.
    if (error instanceof SlotIdentityMismatchError) throw error;
    log.warn('selectDiscoveredEnv: the database key could not be checked (continuing)', errorMessage(error));
  }
  const slot = dbKeyStorageKey(accountKey);
  // A part of a key that lay there before must not replace the whole one that was just fetched.
  const key = isFullLengthKey(storedKey) ? storedKey : (await secureStorage.get(slot)) || storedKey;
  if (!key) return;
  await secureStorage.set(slot, key);
  await databaseKeyService.mirrorKeyToUnscopedSlot(key);
  databaseService.setEnvServerDatabaseKey(accountKey, key);
}

/** Gives the practitioner id. */
async function showLanded(selection: Selection): Promise<string | null> {
  const { accountKey, ownerEmail } = selection;
  const auth = accountParts.auth;
  const storedUserId = (await secureStorage.get(userIdStorageKey(accountKey)))?.trim() || null;
  const { resolvedUserId, ...profile } = await loadDbBackedProfile(ownerEmail, storedUserId);
  // The id stored for the account wins over the one found with the profile. A blank stored id
  // became null above, so ?? is enough.
  const userId = storedUserId ?? resolvedUserId;
  if (userId) await secureStorage.set(USER_ID, userId);
  else log.warn('selectDiscoveredEnv: landing with no practitioner id — DB writes needing one will fail');

  // The reset request has to be read before showAccount below sets it to false.
  const needsSecuritySetup = auth.getState().requiresForgotPinReset || (await lacksSecurityGate());
  const flags = needsSecuritySetup ? null : await readDeviceGateFlags();
  const hasPinFlag = needsSecuritySetup ? null : await readPinFlag();
  // Nothing is awaited between this check and showAccount, so an account wiped during the reads
  // above is not shown.
  selection.assertNotWiped();
  // Read after the last await, to merge with the current state. The device flags can only switch a
  // lock on: with isPinEnabled true and a stored flag of false, it stays true. When security setup
  // is needed, both are left alone.
  const { isPinEnabled, isBiometricEnabled, isSwitchingEnv } = auth.getState();
  showAccount(ownerEmail, {
    // During a switch the person may have asked for the manager, to sign out.
    ...(!isSwitchingEnv && { envManagerMode: null }),
    needsInitialSync: false,
    needsSecuritySetup,
    pendingAccountSelection: false,
    requiresForgotPinReset: false,
    userId,
    userEmail: ownerEmail,
    ...profile,
    error: null,
    syncProgressMessage: '',
    syncProgressFraction: undefined,
    ...(flags && {
      isPinEnabled: isPinEnabled || flags.isPinEnabled || hasPinFlag === true,
      isBiometricEnabled: isBiometricEnabled || flags.isBiometricEnabled,
    }),
  });
  return userId;
}

async function landThroughSignIn({ env, accountKey, ownerEmail }: Selection): Promise<void> {
  leaveTrail('signing in');
  showSelectionProgress('Signing in…');
  const auth = accountParts.auth;
  // The caller already holds the account lifecycle, and login is told so. Its outcome is then
  // taken from the store, not from a return value.
  await auth.getState().login({ silent: true, userEmail: ownerEmail, lifecycleHeld: true });
  const { userId, isAuthenticated, isSignInOwed, needsInitialSync } = auth.getState();
  // The sign-in ends without a failure when it keeps a database that would not open.
  const isOpen = isAuthenticated && (needsInitialSync || databaseService.isReady());
  // For example, a user who is authenticated with no initial sync due but whose database is not
  // ready counts as not open, and this throws unless a sign-in is owed.
  if (!isOpen && !isSignInOwed) {
    throw new Error(DB_UNOPENABLE_KEPT_MESSAGE);
  }
  const openKey = await databaseKeyService.getOpenKey();
  const keepInBackground = (key: string, value: string | null) => {
    // A missing key or id must not overwrite what is stored for the account.
    if (!value) return;
    secureStorage
      .set(key, value)
      .catch((error: unknown) => log.warn('selectDiscoveredEnv: could not store the account state', error));
  };
  keepInBackground(dbKeyStorageKey(accountKey), openKey);
  keepInBackground(userIdStorageKey(accountKey), userId);
  await rearmBiometricCredential(ownerEmail, env.ostrelUrl, 'selectDiscoveredEnv:slow-path');
  // With an initial sync still due, no ordinary sync is started from here.
  if (isAuthenticated && !needsInitialSync) void syncAfterLanding();
  followLanding();
}

/** Waits for nothing: these take steps of the account lifecycle themselves. */
function followLanding(): void {
  accountParts.envPicker.getState().clear();
  triggerDeviceJobsPoll('env-switch');
  void refreshDiscovery('unlock');
}
