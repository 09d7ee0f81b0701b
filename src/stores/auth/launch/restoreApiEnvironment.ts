/*
 * Reads the page's preference, the host's choice and the stored email together, then sets the
 * environment and the identity of the Brevan API from them. A valid preference is also copied to
 * the host, so that both agree afterwards.
 */
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { setBrevanApiEnvironment, setBrevanApiIdentity } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  readDesktopApiChoice,
  saveDesktopApiChoice,
} from '../../../services/accounts/records/desktopApiChoice';

const log = logger.child('AuthStore');

/** Which deployment of the platform this device talks to. The page's own choice counts before the host's. */
export async function restoreApiEnvironment(): Promise<void> {
  try {
    const [preference, hostChoice, email] = await Promise.all([
      preferencesStorage.earlyGetString(STORAGE_KEYS.BREVAN_API_ENVIRONMENT),
      readDesktopApiChoice(),
      secureStorage.get(STORAGE_KEYS.USER_EMAIL),
    ]);
    // Any other stored text counts as no preference and leaves the decision to the host.
    const requested = preference === 'staging' || preference === 'production' ? preference : null;
    if (requested && requested !== hostChoice) await saveDesktopApiChoice(requested);
    // Only an explicit "staging" leads there: no preference with a host on staging gives staging,
    // and neither set gives production.
    setBrevanApiEnvironment((requested ?? hostChoice) === 'staging' ? 'staging' : 'production');
    setBrevanApiIdentity(email);
  } catch (error) {
    log.warn('Brevan API environment restore failed — staying on production', error);
  }
}
