import { logger } from '../../../ground/logger/logger';
import type { AuthFields } from '../accountStores';
import { repopulateEnvPicker } from './storedAccounts';

const log = logger.child('AuthStore');

/** Shows the stored accounts to a signed-out user. False, with nothing changed, when there are none. */
export async function routeToEnvManager(
  set: (patch: Partial<AuthFields>) => void,
  reason: string,
  extraState: Partial<AuthFields> = {},
): Promise<boolean> {
  if ((await repopulateEnvPicker('routeToEnvManager')) === 0) return false;
  set({
    isAuthenticated: false,
    envManagerMode: 'manage',
    needsPinEntry: false,
    needsSecuritySetup: false,
    pinLoginAttempts: 0,
    isLoading: false,
    error: null,
    ...extraState,
  });
  log.info(`routeToEnvManager: ${reason}`);
  return true;
}
