// Records how the user unlocks this device: with a PIN, with biometry, or with the password every time. With an open
// account it also provides the account's database key. What fails leaves the choice still to be made.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { logger } from '../../ground/logger/logger';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { withAccountLifecycle } from '../../services/accounts/accountLifecycle';
import { syncBiometricPinCredential } from '../../services/accounts/opening/biometricCredentialSync';
import { REMOVED_ACCESS } from '../../services/accounts/records/removedAccess';
import {
  clearDeviceGateWipeIncomplete,
  deviceGateWipeIncomplete,
  deviceGateWipeSettled,
  readDeviceGateFlags,
  wasDeviceGateWiped,
} from '../../services/accounts/signIn/deviceGate';
import { type OpenAccountAtCall, openAccountAtCall } from '../../services/accounts/signIn/openAccountAtCall';
import { isFourDigitPin } from '../../services/accounts/signIn/splitKeyConversion';
import { authService } from '../../services/auth/authService';
import { devicePinService, type SecurityMethod } from '../../services/auth/unlock/devicePinService';
import type { AuthState, AuthStore } from './AuthState';
import { leaveAccountOfAnother } from './leaveAccountOfAnother';
import { provisionDatabaseKey } from './provisionDatabaseKey';
import { SecuritySetupError } from './SecuritySetupError';

export const PIN_REQUIRED_MESSAGE = 'A 4-digit PIN is required.';

const log = logger.child('AuthStore');

export function setupSecurityChoice(store: AuthStore, method: SecurityMethod, pin?: string): Promise<void> {
  // Taken before waiting for the lifecycle's turn, so that the choice belongs to the account that
  // was open at the call and not to one opened meanwhile.
  const account = openAccountAtCall();
  return withAccountLifecycle(async () => {
    const isGone = !account.isStillOpen();
    // A PIN set now must not fall to a wipe that was asked for before it.
    await deviceGateWipeSettled();
    const { isAuthenticated, pendingAccountSelection } = store.getState();
    // Without an open account a removal is no obstacle, because the choice concerns the device.
    // isGone then only decides how biometry is recorded.
    if (pendingAccountSelection || !isAuthenticated) {
      await chooseBeforeAccount(store, method, pin, isGone);
    } else if (isGone) {
      store.setState({ isLoading: false, error: REMOVED_ACCESS });
      throw new SecuritySetupError(REMOVED_ACCESS);
    } else {
      await chooseForOpenAccount(store, account, method, pin);
    }
  });
}

/** Opening an account later provides its key. */
async function chooseBeforeAccount(
  store: AuthStore,
  method: SecurityMethod,
  pin: string | undefined,
  isGone: boolean,
): Promise<void> {
  // The PIN and the email are checked before another person's account is left or anything is
  // written, so a refused choice changes nothing.
  const chosenPin = method === 'pin' ? requirePin(pin) : null;
  const email = method === 'biometric' ? requireEmail(store) : null;
  const isAnothers = await leaveAccountOfAnother(store.getState().userEmail);
  if (chosenPin) {
    await devicePinService.setDevicePin(chosenPin);
  } else if (email) {
    // Then the credential follows with the account that is opened next.
    const hasNoAccount = isGone || isAnothers;
    // With no account to enrol for, only the preference is stored. Otherwise biometry is enabled
    // for the email right away.
    if (hasNoAccount) await preferencesStorage.setStringAsync(STORAGE_KEYS.BIOMETRIC_ENABLED, 'true');
    else await authService.enableBiometric(email);
  }
  await recordMethod(method);
  // Read after the method is recorded, so the flags show the result. A gate that was already there
  // stays on: choosing biometry with the PIN flag set leaves both enabled.
  const flags = await readDeviceGateFlags();
  store.setState({
    needsSecuritySetup: false,
    isAuthenticated: false,
    isPinEnabled: method === 'pin' || flags.isPinEnabled,
    isBiometricEnabled: method === 'biometric' || flags.isBiometricEnabled,
    requiresForgotPinReset: false,
    ...recoveryPatch(store),
  });
  log.info(`setupSecurityChoice: device security method '${method}' recorded before env selection`);
}

async function chooseForOpenAccount(
  store: AuthStore,
  account: OpenAccountAtCall,
  method: SecurityMethod,
  pin: string | undefined,
): Promise<void> {
  // Checked before the key is provisioned, so that a bad PIN costs no request and stores no key.
  const chosenPin = method === 'pin' ? requirePin(pin) : null;
  const email = method === 'biometric' ? requireEmail(store) : null;
  await provisionDatabaseKey(store, account);
  // provisionDatabaseKey made this check inside its own lock, which is released by now. The
  // account may have been removed since, and then no gate is set up for it.
  if (!account.isStillOpen()) throw new SecuritySetupError(REMOVED_ACCESS);

  // The method counts as a gate once it is recorded, so what it needs comes first.
  if (chosenPin) await devicePinService.setDevicePin(chosenPin);
  if (email) await authService.enableBiometric(email);
  await recordMethod(method);
  // The store still holds the biometric setting from before this choice, since it is updated only
  // below. The sync therefore sees whether biometry was already in use when the PIN changed.
  if (chosenPin) {
    const { userEmail, isBiometricEnabled } = store.getState();
    await syncBiometricPinCredential(userEmail, isBiometricEnabled, 'setupSecurityChoice');
  }
  // Reached only when every step above succeeded, so a failure leaves needsSecuritySetup as it
  // was. Only biometry touches isBiometricEnabled; the other methods keep its value.
  store.setState({
    needsSecuritySetup: false,
    isPinEnabled: method === 'pin',
    ...(method === 'biometric' && { isBiometricEnabled: true }),
    ...recoveryPatch(store),
  });
  log.info(`setupSecurityChoice: ${OUTCOME_LOG[method]}`);
}

const OUTCOME_LOG: Record<SecurityMethod, string> = {
  pin: 'device PIN set (whole-key DB)',
  biometric: 'biometric enrolled (no-PIN whole-key mode)',
  password: 'password-every-time (no-PIN whole-key mode)',
};

function requirePin(pin: string | undefined): string {
  // Also turns away a missing PIN, so what is returned is a string of four digits.
  if (!isFourDigitPin(pin)) throw new SecuritySetupError(PIN_REQUIRED_MESSAGE);
  return pin;
}

function requireEmail(store: AuthStore): string {
  const { userEmail } = store.getState();
  // A plain error and no SecuritySetupError, because the person can't supply an email on this
  // screen.
  if (!userEmail) throw new Error('No user email available.');
  return userEmail;
}

/**
 * Both callers store a chosen PIN before they come here. That is why the method is recorded last,
 * and why the hash is cleared only for the other methods: with 'pin' it would be the new one.
 */
async function recordMethod(method: SecurityMethod): Promise<void> {
  // The mark in memory is asked first, and the stored one only when that says nothing.
  const wasWiped = deviceGateWipeIncomplete() || (await wasDeviceGateWiped());
  if (method !== 'pin' && wasWiped) {
    try {
      await devicePinService.clearDevicePin();
      clearDeviceGateWipeIncomplete();
    } catch (error) {
      log.warn('setupSecurityChoice: could not clear the leftover PIN hash — leaving setup pending', error);
      // Stops before the method is recorded. Recording it would finish the setup while the
      // forgotten PIN's hash was still on the device.
      throw new SecuritySetupError('We could not remove the old PIN from this device. Please try again.');
    }
    log.info(`setupSecurityChoice: cleared a forgotten PIN's leftover hash before recording '${method}'`);
  }
  await devicePinService.setSecurityMethod(method);
  // With 'pin' nothing was cleared above, so this is where a new PIN ends the unfinished wipe.
  clearDeviceGateWipeIncomplete();
}

/** The Loading route then opens the database again. */
function recoveryPatch(store: AuthStore): Partial<AuthState> {
  // Both fields change together: leaving the recovery without asking for the initial sync wouldn't
  // lead to the route that opens the database. Without a recovery the empty patch changes nothing.
  return store.getState().needsSecurityRecovery
    ? { needsSecurityRecovery: false, needsInitialSync: true }
    : {};
}
