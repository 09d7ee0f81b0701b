import { logger } from '../../ground/logger/logger';
import { queueDeviceGateWipe } from '../../services/accounts/signIn/deviceGate';
import type { AuthStore } from './AuthState';
import { leaveLockWithoutPin } from './leaveLock';

const log = logger.child('AuthStore');

/** Gives the PIN up: the next sign-in with the identity provider chooses a new way to unlock. */
export function forgotPin(store: AuthStore): void {
  queueDeviceGateWipe('forgot PIN');
  leaveLockWithoutPin(store);
  log.info('forgotPin: routing to full login');
}
