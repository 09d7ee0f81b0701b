import { queueDeviceGateWipe } from '../../services/accounts/signIn/deviceGate';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../services/accounts/signIn/statePatches';
import { logger } from '../../services/logger/logger';
import type { AuthStore } from './AuthState';

const log = logger.child('AuthStore');

/** Gives the PIN up: the next sign-in with the identity provider chooses a new way to unlock. */
export function forgotPin(store: AuthStore): void {
  queueDeviceGateWipe('forgot PIN');
  store.setState({
    ...(store.getState().isAuthenticated && DROP_TO_LOGIN_PRESERVING_DATA),
    needsPinEntry: false,
    requiresForgotPinReset: true,
    isPinEnabled: false,
    pinLoginAttempts: 0,
    error: null,
    hasAttemptedBiometricAutoLogin: true,
  });
  log.info('forgotPin: routing to full login');
}
