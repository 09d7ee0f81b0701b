// Locks the open session, sends the user back to the sign-in screen with everything on the device kept, and keeps the
// way to unlock that the user chose.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { secureStorage } from '../../ground/storage/secureStorage';
import { withAccountLifecycle } from '../../services/accounts/accountLifecycle';
import { syncBiometricPinCredential } from '../../services/accounts/opening/biometricCredentialSync';
import { leaveToSignIn } from '../../services/accounts/opening/showAccount';
import { currentWipeGeneration, isAccountRemoved } from '../../services/accounts/records/accountMarks';
import { noteLocked } from '../../services/accounts/records/whoIsHere';
import { isFourDigitPin } from '../../services/accounts/signIn/splitKeyConversion';
import {
  DROP_TO_LOGIN_PRESERVING_DATA,
  isLockableSession,
} from '../../services/accounts/signIn/statePatches';
import { authService } from '../../services/auth/authService';
import { noteDeadSessionSignInSource } from '../../services/auth/identity/deadSessionSignIn';
import { ownerEmailOutsideSupport, sessionRenewalMessage } from '../../services/auth/identity/slotMessages';
import { databaseKeyService } from '../../services/auth/keys/databaseKeyService';
import { devicePinService } from '../../services/auth/unlock/devicePinService';
import type { AuthStore, UnlockActions } from './AuthState';
import { leaveAccountOfAnother } from './leaveAccountOfAnother';
import { lockWithoutSession } from './leaveLock';
import { SecuritySetupError } from './SecuritySetupError';
import { PIN_REQUIRED_MESSAGE, setupSecurityChoice } from './setupSecurityChoice';
import { unlockWithBiometric, unlockWithPin } from './unlockSession';

const { BIOMETRIC_ENABLED, PIN_VALUE } = STORAGE_KEYS;

const log = logger.child('AuthStore');

export function createUnlockSlice(store: AuthStore): UnlockActions {
  const { getState, setState } = store;
  return {
    lock(reason = null) {
      // Without a lockable session there is nothing a PIN could open again, so this case is handed
      // over and `isLocked` is not set here.
      if (!isLockableSession(getState())) {
        lockWithoutSession(store, reason);
        return;
      }
      // Noted before the store changes, so a subscriber that reacts to `isLocked` finds the lock
      // already recorded.
      noteLocked();
      setState({ isLocked: true, lockReason: reason, error: null, envManagerMode: null });
    },

    unlockWithPin: (pin) => unlockWithPin(store, pin),
    unlockWithBiometric: () => unlockWithBiometric(store),

    /** The count of wrong PINs stays: changing the method is no way to more guesses. */
    setUnlockMethod(method) {
      // Only the PIN is held as an override. Any other method becomes null, the same value that a
      // biometric unlock leaves behind.
      setState({ unlockMethodOverride: method === 'pin' ? 'pin' : null, error: null });
    },

    signInWithPasswordFromLock() {
      leaveToSignIn({ error: null });
      log.info('signInWithPasswordFromLock: routing to full login (data preserved)');
    },

    /** The options matter only where a session can go on without the server; this platform has no such mode. */
    requireReauthentication() {
      const { isAuthenticated, isLocked, userEmail } = getState();
      // Once the session is gone a further call does nothing, so it cannot overwrite the message
      // on the sign-in screen.
      if (!isAuthenticated) return;
      const owner = ownerEmailOutsideSupport(userEmail);
      noteDeadSessionSignInSource('reauth_route', owner);
      const patch = {
        envManagerMode: null,
        hasAttemptedBiometricAutoLogin: true,
        error: sessionRenewalMessage(owner),
      };
      // Behind the lock this takes the same way out as `signInWithPasswordFromLock`, because
      // leaving a lock unopened must not lead to the accounts. With the lock open the fields are
      // set directly, and `patch` is spread last so that its message wins.
      if (isLocked) leaveToSignIn(patch);
      else setState({ ...DROP_TO_LOGIN_PRESERVING_DATA, ...patch });
      log.note('requireReauthentication: routing to login (local data preserved)');
    },

    /** That mode is never entered here, so there is nothing to end. */
    reauthDeadSession: () => withAccountLifecycle(async () => undefined),

    cancelSecurityRecovery() {
      setState({
        needsSecurityRecovery: false,
        isAuthenticated: false,
        needsInitialSync: false,
        error: null,
      });
      log.info('cancelSecurityRecovery: routing to full login (data preserved)');
    },

    setupSecurityChoice: (method, pin) => setupSecurityChoice(store, method, pin),
    verifyPin: (pin) => devicePinService.verifyDevicePin(pin),

    async modifyPin(_currentPin, newPin) {
      // Checked before anything is written, so a refused PIN leaves the present one in force.
      if (!isFourDigitPin(newPin)) throw new SecuritySetupError(PIN_REQUIRED_MESSAGE);
      await devicePinService.setDevicePin(newPin);
      const { userEmail, isBiometricEnabled } = getState();
      // The arguments are evaluated from left to right: the account key and the wipe generation
      // are read only after the open key has arrived, right before the call.
      await syncBiometricPinCredential(
        userEmail,
        isBiometricEnabled,
        'modifyPin',
        await databaseKeyService.getOpenKey(),
        getAccountKey(),
        currentWipeGeneration(),
      );
      setState({ isPinEnabled: true });
      log.info('modifyPin: device PIN changed');
    },

    async enableBiometric() {
      const { userEmail, pendingAccountSelection, isAuthenticated } = getState();
      if (!userEmail) return;
      // True while an account is still to be chosen or nobody is signed in. Only then is
      // `leaveAccountOfAnother` run, so an open account is never left from here.
      const hasNoOpenAccount = pendingAccountSelection || !isAuthenticated;
      if (
        hasNoOpenAccount &&
        ((await leaveAccountOfAnother(userEmail)) || isAccountRemoved(getAccountKey()))
      ) {
        // Here only the wish is kept as a preference, since there is no account of this person to
        // tie the biometry to. The other branch needs the e-mail address and does the full work.
        await preferencesStorage.setStringAsync(BIOMETRIC_ENABLED, 'true');
      } else {
        await authService.enableBiometric(userEmail);
      }
      setState({ isBiometricEnabled: true });
    },

    async disableBiometric() {
      await authService.disableBiometric();
      // Biometry is already off at this point, so a failure to record the choice is only logged
      // and the store is still updated.
      try {
        // The stored PIN is looked up only when the flag is not exactly true. Either one is enough
        // to count as having a PIN.
        const hasPin =
          (await databaseKeyService.getHasPinFlag()) === true || Boolean(await secureStorage.get(PIN_VALUE));
        // Written only when neither sign of a PIN was found. The next start then asks for the
        // password instead of a PIN that nobody chose.
        if (!hasPin) await databaseKeyService.setHasPin(false, null, 'disableBiometric');
      } catch (error) {
        log.warn('disableBiometric: could not record password-every-time choice:', error);
      }
      setState({ isBiometricEnabled: false });
    },

    markBiometricAutoLoginAttempted: () => setState({ hasAttemptedBiometricAutoLogin: true }),
    clearError: () => setState({ error: null }),
  };
}
