// Unlocks the open session with the PIN or the device's biometry. Never rejects: what goes wrong stands in the store.

import { analyticsService } from '../../ground/analytics/analyticsService';
import { errorMessage, errorText } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { runLongOperation } from '../../ground/logger/longOperations';
import { alertOverLock } from '../../ground/platform/ask';
import { openAppSettings } from '../../ground/platform/openExternalUrl';
import { runInTransaction } from '../../ground/reporting/tracing';
import { PIN_LOCKOUT_ALERT } from '../../services/accounts/opening/accountMessages';
import { beginProof, noteUnlocked } from '../../services/accounts/records/whoIsHere';
import { applyPinLockoutTeardown } from '../../services/accounts/signIn/applyPinLockoutTeardown';
import { renewAgingSessionWhenOnline } from '../../services/accounts/signIn/renewAgingSessionWhenOnline';
import {
  addWrongPin,
  checkDevicePin,
  PIN_ATTEMPT_LIMIT,
  resetWrongPinCount,
  wrongPinMessage,
} from '../../services/accounts/signIn/wrongPins';
import { biometricService } from '../../services/auth/unlock/biometricService';
import { showBiometryDeniedAlert } from '../../services/auth/unlock/biometryTexts';
import type { AuthStore } from './AuthState';
import { leaveLockWithoutPin } from './leaveLock';

const BIOMETRIC_PROMPT = 'Unlock Vima';
const UNLOCK_FAILED = 'Unlock failed. Please try again.';
/** A biometric check that failed, or that the person gave up. */
const EXPECTED_BIOMETRIC_FAILURE = /cancel|not correct|errSecAuthFailed|passphrase/i;

const log = logger.child('AuthStore');

/**
 * A refused PIN ends the callback normally, so only a thrown error reaches the catch below. The
 * promise resolves either way, and callers learn the outcome from `isLocked` and `error`.
 */
export async function unlockWithPin(store: AuthStore, pin: string): Promise<void> {
  store.setState({ error: null });
  try {
    await traceUnlock('pin', async () => {
      // Begun before the PIN check and asked again after the awaits, because the situation can
      // change while they run.
      const proof = beginProof();
      if (!(await checkDevicePin(pin, 'unlockWithPin'))) {
        await refuse(store);
        return;
      }
      // The count is cleared before the proof is asked, so a right PIN resets it even when the
      // lock then stays on.
      await resetWrongPinCount();
      if (proof.isCurrent()) await admit(store);
    });
  } catch (error) {
    log.error('unlockWithPin failed', error);
    store.setState({ error: errorMessage(error, UNLOCK_FAILED) });
  }
}

async function admit(store: AuthStore): Promise<void> {
  noteUnlocked();
  analyticsService.track('pin_verified');
  analyticsService.track('app_unlocked', { method: 'pin' });
  // The lock opens before the renewal is awaited, so the screens need not wait for it. A failure
  // of the renewal puts an error in the store but does not lock again.
  store.setState({ isLocked: false, lockReason: null, pinLoginAttempts: 0, error: null });
  await renewAgingSessionWhenOnline('pin');
}

async function refuse(store: AuthStore): Promise<void> {
  // The returned count decides. With a limit of five, the fourth wrong PIN gives 4 and a message
  // with one attempt left, while the fifth gives 5 and falls through to the lockout.
  const attempts = await addWrongPin();
  if (attempts < PIN_ATTEMPT_LIMIT) {
    store.setState({ pinLoginAttempts: attempts, error: wrongPinMessage(attempts) });
    return;
  }
  log.note('unlockWithPin: max PIN attempts reached, forcing full login');
  // The teardown is awaited before the lock is left. If it fails, the lock stays, no alert
  // appears, and the catch of `unlockWithPin` shows the error.
  await applyPinLockoutTeardown('unlock');
  leaveLockWithoutPin();
  alertOverLock(PIN_LOCKOUT_ALERT.title, PIN_LOCKOUT_ALERT.message);
}

export async function unlockWithBiometric(store: AuthStore): Promise<void> {
  store.setState({ error: null });
  try {
    await traceUnlock('biometric', async () => {
      const proof = beginProof();
      // A plain false counts as giving up: the lock stays and no error is shown. Only a throw goes
      // on to `showBiometricFailure`.
      if (!(await biometricService.authenticate(BIOMETRIC_PROMPT))) {
        analyticsService.track('biometric_failure', { reason: 'cancelled' });
        return;
      }
      if (!proof.isCurrent()) return;
      noteUnlocked();
      analyticsService.track('biometric_success');
      analyticsService.track('app_unlocked', { method: 'biometric' });
      // The count of wrong PINs is not touched here, unlike in `admit`. Clearing the override ends
      // a choice of the PIN made with `setUnlockMethod`.
      store.setState({ isLocked: false, lockReason: null, unlockMethodOverride: null });
    });
  } catch (error) {
    showBiometricFailure(store, error);
  }
}

/**
 * A refused permission does not match the pattern, so it is logged as an error, tracked as
 * `not_permitted` and answered with an alert instead of a store error. A text such as "User
 * canceled" matches through "cancel", is logged as a warning and tracked as `auth_failed`.
 */
function showBiometricFailure(store: AuthStore, error: unknown): void {
  const message = errorText(error);
  const isExpected = EXPECTED_BIOMETRIC_FAILURE.test(message);
  const isDenied = message === 'BIOMETRIC_NOT_PERMITTED';
  if (isExpected) log.warn('unlockWithBiometric failed', error);
  else log.error('unlockWithBiometric failed', error);
  analyticsService.track('biometric_failure', {
    reason: isDenied ? 'not_permitted' : isExpected ? 'auth_failed' : 'error',
  });
  if (!isDenied) {
    store.setState({ error: errorMessage(error, UNLOCK_FAILED) });
    return;
  }
  showBiometryDeniedAlert({
    openSettings: () => void openAppSettings(),
    onUsePassword: () => store.getState().signInWithPasswordFromLock(),
  });
}

/**
 * The promise of `work` is returned through both wrappers, so the measured time covers the whole
 * unlock and a rejection still reaches the caller's catch.
 */
function traceUnlock(method: string, work: () => Promise<void>): Promise<void> {
  return runLongOperation('app_unlock', () =>
    runInTransaction({ name: 'app.unlock', op: 'app.unlock', kind: 'critical' }, (span) => {
      span.setAttribute('unlock.method', method);
      return work();
    }),
  );
}
