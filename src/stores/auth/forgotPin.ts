import { queueDeviceGateWipe } from '../../services/accounts/signIn/deviceGate';
import { logger } from '../../services/logger/logger';
import type { AuthStore } from './AuthState';
import { leaveLock } from './leaveLock';

const log = logger.child('AuthStore');

/** Gives the PIN up: the next sign-in with the identity provider chooses a new way to unlock. */
export function forgotPin(store: AuthStore): void {
  queueDeviceGateWipe('forgot PIN');
  const { isAuthenticated, sessionPreservedForReauth } = store.getState();
  leaveLock(store, {
    sessionPreservedForReauth: isAuthenticated || sessionPreservedForReauth,
    requiresForgotPinReset: true,
    isPinEnabled: false,
    pinLoginAttempts: 0,
    error: null,
    hasAttemptedBiometricAutoLogin: true,
  });
  log.info('forgotPin: routing to full login');
}
