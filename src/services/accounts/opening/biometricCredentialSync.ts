// Keeps what a biometric unlock releases in step with the key that the account opens with now. Nothing here fails its
// caller: without it the person unlocks with the PIN or signs in.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { isKeychainInteractionError } from '../../../ground/storage/keystoreErrors';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { biometricService } from '../../auth/unlock/biometricService';
import { currentWipeGeneration } from '../records/accountMarks';
import { isSupportSessionServer } from '../records/supportSession';

const log = logger.child('AuthStore');

/** With a whole key the credential opens the database by itself; without one it completes the key with the PIN. */
export async function syncBiometricPinCredential(
  email: string | null | undefined,
  biometricEnabled: boolean,
  site: string,
  wholeKey: string | null = null,
  accountKey: string = getAccountKey(),
  generation: number = currentWipeGeneration(),
): Promise<void> {
  if (!biometricEnabled || !email) return;
  try {
    const refreshToken = (await secureStorage.get(STORAGE_KEYS.REFRESH_TOKEN)) ?? '';
    const pin = wholeKey ? null : databaseKeyService.getCachedPin();
    await biometricService.storeCredentials(email, refreshToken, pin, wholeKey, accountKey, generation);
  } catch (error) {
    const context = isKeychainInteractionError(error) ? [BREADCRUMB_ONLY] : [];
    log.warn(`${site}: could not update biometric credential`, error, ...context);
  }
}

/** After an account switch: the credential now opens the account that is open. */
export async function rearmBiometricCredential(
  email: string | null | undefined,
  ostrelUrl: string,
  site: string,
): Promise<void> {
  try {
    if (isSupportSessionServer(ostrelUrl)) {
      log.info(`${site}: support session — leaving the biometric credential alone`);
      return;
    }
    if (preferencesStorage.getString(STORAGE_KEYS.BIOMETRIC_ENABLED) !== 'true') return;
    const accountKey = getAccountKey();
    const generation = currentWipeGeneration();
    const openKey = await databaseKeyService.getOpenKey();
    if (!openKey) {
      log.note(`${site}: no open key for the active account — leaving the biometric credential as it is`);
      return;
    }
    await syncBiometricPinCredential(email, true, site, openKey, accountKey, generation);
  } catch (error) {
    log.warn(`${site}: could not re-arm the biometric credential`, errorMessage(error));
  }
}
