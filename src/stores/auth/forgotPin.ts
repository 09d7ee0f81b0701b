import { logger } from '../../ground/logger/logger';
import { queueDeviceGateWipe } from '../../services/accounts/signIn/deviceGate';
import { leaveLockWithoutPin } from './leaveLock';

const log = logger.child('AuthStore');

/** Gives the PIN up: the next sign-in with the identity provider chooses a new way to unlock. */
export function forgotPin(): void {
  queueDeviceGateWipe('forgot PIN');
  leaveLockWithoutPin();
  log.info('forgotPin: routing to full login');
}
