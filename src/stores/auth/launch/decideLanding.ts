// The last step of a start: the PIN entry when a PIN guards an account that this device knows, else the sign-in screen.
// A prompt that nothing on the device could answer is never shown.

import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../../services/accounts/records/accountLists';
import { isPinGateEnabled, readPinFlag } from '../../../services/accounts/signIn/deviceGate';
import { getPendingSplitConversion } from '../../../services/accounts/signIn/splitKeyConversion';
import { loadStoredAccounts } from '../../../services/accounts/signIn/storedAccounts';
import { keyByteLength } from '../../../services/auth/keys/databaseKeyParts';
import { devicePinService } from '../../../services/auth/unlock/devicePinService';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import type { AuthState } from '../AuthState';
import type { Launch } from './Launch';
import { restoreStoredAccounts } from './restoreStoredAccounts';

const { DATABASE_KEY, PIN_VALUE } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/**
 * Boils what the device remembers down to four booleans, then takes one of three landings, each
 * through finish: PIN entry, accounts restored by restoreStoredAccounts, or sign-in. The reads
 * come first because isPinInUse is needed by every landing, and the log line shows the inputs
 * together when a user ends up on an unexpected screen.
 */
export async function decideLanding(launch: Launch): Promise<void> {
  const { trace, isBiometricEnabled } = launch;
  const hasDatabase = await trace.phase('startup.initial-sync-flag', () =>
    initialSyncService.hasCompletedInitialSync(),
  );
  const hasPinFlag = await readPinFlag();
  const pendingConversion = await getPendingSplitConversion();
  if (pendingConversion) log.info('initialize: a split database key waits for its PIN');

  // One sign is enough. A pending conversion counts by itself, since its split key can't be
  // completed without the PIN, whatever the flags say.
  const isPinInUse = (await isPinGateEnabled()) || hasPinFlag === true || pendingConversion !== null;
  const accounts = await loadStoredAccounts();
  // The other accounts are looked through only when the active one has no completed sync, so the
  // usual start makes a single check.
  const hasAnyDatabase = hasDatabase || (await hasDatabaseOfAny(accounts));
  if (hasAnyDatabase) await warnUnequalKeys();
  const isAccountKnown =
    hasAnyDatabase || accounts.length > 0 || (await initialSyncService.hasLegacyLocalDb());
  // Three things can answer a PIN: the device PIN, the older stored PIN value, or a pending split
  // key. With none of them no entry could succeed.
  const canVerifyPin =
    (await devicePinService.hasDevicePin()) ||
    Boolean(await secureStorage.get(PIN_VALUE)) ||
    pendingConversion !== null;
  // All four have to agree. With biometry off, a PIN flag of true and one stored account but
  // nothing to check a PIN against, canVerifyPin is false, so the user gets the full sign-in with
  // the reason "requiring a full login instead of an unanswerable prompt".
  const needsPinEntry = !isBiometricEnabled && isPinInUse && isAccountKnown && canVerifyPin;
  log.info(`initialize: needsPinEntry = ${needsPinEntry}`, {
    isBiometricEnabled,
    isPinInUse,
    isAccountKnown,
    canVerifyPin,
    hasPinFlag,
  });

  const land = (message: string, fields: Partial<AuthState>) => finish(launch, isPinInUse, message, fields);
  if (needsPinEntry) {
    land('initialize DONE — PIN entry required before showing the picker', {
      needsPinEntry: true,
    });
    return;
  }
  // Restoring is tried only when neither a database nor a stored account was found. A known
  // account goes on to sign-in and merely logs why.
  if (isAccountKnown) {
    log.info(`initialize: ${signInReason(isBiometricEnabled, isPinInUse)}`);
  } else if (await restoreStoredAccounts()) {
    land('initialize DONE — showing env picker from stored accounts (no OAuth needed)', {});
    return;
  }
  land('initialize DONE — ready for login', { needsPinEntry: false });
}

function signInReason(isBiometricEnabled: boolean, isPinInUse: boolean): string {
  if (isBiometricEnabled) return 'the sign-in screen offers biometry by itself';
  return isPinInUse
    ? 'requiring a full login instead of an unanswerable prompt'
    : 'password-every-time user, or no security gate chosen';
}

/** A session that was signed in while the start ran stays as it is. */
function finish(
  { store, trace, wasAuthenticated, isBiometricEnabled }: Launch,
  isPinInUse: boolean,
  message: string,
  fields: Partial<AuthState>,
): void {
  // Stopped before the branch below, so that the timer can't end the loading state later, also
  // where a session that is already in place is left to manage it.
  trace.clearSafetyTimer();
  const state = store.getState();
  // wasAuthenticated dates from the beginning of the start. False then and true now means that
  // somebody signed in meanwhile; a session that was there from the beginning falls through and is
  // reset below.
  if (!wasAuthenticated && state.isAuthenticated) {
    if (!state.needsSecuritySetup) {
      // Joined with "or", so the start can add a protection that the device remembered but can't
      // switch off one that the new session has set. During security setup both fields are left
      // alone, as that choice is still being made.
      store.setState({
        isBiometricEnabled: state.isBiometricEnabled || isBiometricEnabled,
        isPinEnabled: state.isPinEnabled || isPinInUse,
      });
    }
    log.note('initialize: a session was established while the cold path ran — leaving it in place');
    return;
  }
  // The landing's own fields are spread last and win over these defaults.
  store.setState({
    isAuthenticated: false,
    isBiometricEnabled,
    isPinEnabled: isPinInUse,
    hasAttemptedBiometricAutoLogin: false,
    isLoading: false,
    ...fields,
  });
  log.info(message);
}

/**
 * Stops at the first account with a completed sync. A check that fails counts as no database, so
 * one unreadable account doesn't break the start; an empty list gives false.
 */
async function hasDatabaseOfAny(accounts: readonly DiscoveredAccount[]): Promise<boolean> {
  for (const entry of accounts) {
    const key = accountKeyOfEntry(entry);
    if (await initialSyncService.hasCompletedInitialSyncForEnv(key).catch(() => false)) return true;
  }
  return false;
}

/**
 * Changes nothing and only logs. An account without a key in its own slot has nothing to compare;
 * otherwise the log gets the byte lengths, not the keys.
 */
async function warnUnequalKeys(): Promise<void> {
  const accountKey = await secureStorage.get(dbKeyStorageKey(getAccountKey()));
  const unscopedKey = await secureStorage.get(DATABASE_KEY);
  if (!accountKey || accountKey === unscopedKey) return;
  log.warn('initialize: the key slots differ — unlock will fall back to the account slot', {
    accountKeyBytes: keyByteLength(accountKey),
    unscopedKeyBytes: keyByteLength(unscopedKey ?? ''),
  });
}
