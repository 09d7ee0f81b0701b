// Names this installation to the server: an id that lives as long as the installation's secure store, and an id that
// tells once that the installation is new.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getRuntimePlatform } from '../../../ground/platform/getRuntimePlatform';
import { KeychainUnavailableError } from '../../../ground/storage/keystoreErrors';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';

/** What older versions stored in place of an id. */
const OLDER_FRESH_INSTALL_FLAG = 'true';

const log = logger.child('DeviceIdentity');

let installationId: Promise<string> | null = null;
/** Undefined until it was read. */
let freshInstallEventId: string | null | undefined;

/** Rejects when the secure store cannot be used; the next call then tries again. */
export function getInstallationId(): Promise<string> {
  installationId ??= readOrMintInstallationId().catch((error: unknown) => {
    installationId = null;
    if (error instanceof KeychainUnavailableError) throw error;
    throw new Error(`could not resolve the installation id: ${errorMessage(error)}`);
  });
  return installationId;
}

async function readOrMintInstallationId(): Promise<string> {
  const stored = await secureStorage.getStrict(STORAGE_KEYS.INSTALLATION_ID);
  if (stored) return stored;
  // A page learns no id of the machine that it runs on.
  const minted = crypto.randomUUID();
  await secureStorage.set(STORAGE_KEYS.INSTALLATION_ID, minted);
  log.info(`minted installation id (${getRuntimePlatform()})`);
  return minted;
}

export async function getFreshInstallEventId(): Promise<string | null> {
  if (freshInstallEventId !== undefined) return freshInstallEventId;
  let stored: string | null;
  try {
    stored = (await preferencesStorage.earlyGetString(STORAGE_KEYS.DEVICE_FRESH_INSTALL)) || null;
  } catch {
    return null;
  }
  if (stored !== OLDER_FRESH_INSTALL_FLAG) {
    freshInstallEventId = stored;
    return stored;
  }
  freshInstallEventId = crypto.randomUUID();
  try {
    await preferencesStorage.setStringAsync(STORAGE_KEYS.DEVICE_FRESH_INSTALL, freshInstallEventId);
  } catch (error) {
    log.warn('could not persist the fresh-install event id:', error);
  }
  return freshInstallEventId;
}

export async function clearFreshInstall(): Promise<void> {
  freshInstallEventId = null;
  await preferencesStorage.removeAsync(STORAGE_KEYS.DEVICE_FRESH_INSTALL);
}
