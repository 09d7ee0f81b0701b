// Whether something guards this device, whether the user still has to choose it, and how it is taken away. A keystore
// that doesn't answer never looks like an open device, and never forces a new PIN on somebody who has one.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getEnvironmentName } from '../../../ground/environment/environments';
import { errorText } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { errorReporter } from '../../../ground/reporting/errorReporter';
import { KeychainUnavailableError } from '../../../ground/storage/keystoreErrors';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { sleep } from '../../../shared/time/waiting';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { devicePinService } from '../../auth/unlock/devicePinService';

const { BIOMETRIC_ENABLED, PIN_VALUE } = STORAGE_KEYS;
const KEYCHAIN_RETRY_STEP_MS = 120;

export interface DeviceGateFlags {
  isPinEnabled: boolean;
  isBiometricEnabled: boolean;
}

const log = logger.child('AuthStore');

export async function isPinGateEnabled(): Promise<boolean> {
  if (await devicePinService.hasDevicePin()) return true;
  if (await secureStorage.get(PIN_VALUE)) return true;
  if (!(await databaseKeyService.isSplit())) return false;
  try {
    return (await databaseKeyService.getHasPinFlagStrict()) === true;
  } catch (error) {
    log.warn('isPinGateEnabled: HAS_PIN unreadable — treating the split flag as a real gate:', error);
    return true;
  }
}

/**
 * What earlier versions recorded of the account's PIN; false once the device is unlocked in another way. A lock that asks
 * for a PIN which nobody chose could never be opened.
 */
export async function readPinFlag(): Promise<boolean | null> {
  const method = await devicePinService.getSecurityMethod();
  return method === null || method === 'pin' ? databaseKeyService.getHasPinFlag() : false;
}

/** Never rejects: what can't be read counts as absent. */
export async function readDeviceGateFlags(): Promise<DeviceGateFlags> {
  const [isPinEnabled, isBiometricEnabled] = await Promise.all([
    isPinGateEnabled().catch(() => false),
    readBiometricPreference().catch(() => false),
  ]);
  return { isPinEnabled, isBiometricEnabled };
}

/** Reads the store itself, so it also answers before the preferences are loaded. */
export async function readBiometricPreference(): Promise<boolean> {
  return (await preferencesStorage.earlyGetString(BIOMETRIC_ENABLED)) === 'true';
}

/** The gate was taken away and none was chosen since. Also answers before the preferences are loaded. */
export async function wasDeviceGateWiped(): Promise<boolean> {
  await preferencesStorage.init();
  return devicePinService.wasDeviceGateWiped();
}

/** Whether the user must choose a way to unlock before going on. Never rejects. */
export async function lacksSecurityGate(): Promise<boolean> {
  try {
    const existing = await findExistingGate();
    if (!existing) return true;
    log.note(`lacksSecurityGate: gate already exists — ${existing}`);
    return false;
  } catch (error) {
    if (!(error instanceof KeychainUnavailableError)) {
      log.warn('lacksSecurityGate: read failed — assuming a setup is needed:', error);
      return true;
    }
    log.warn(
      'lacksSecurityGate: Keychain unreadable after retries — NOT forcing setup (re-checks next launch):',
      error,
    );
    errorReporter.captureMessage('LACKS_SECURITY_GATE_KEYCHAIN_UNREADABLE', 'warning', {
      appEnvironment: getEnvironmentName(),
      keychainKey: error.key,
      cause: errorText(error.cause),
    });
    return false;
  }
}

async function findExistingGate(): Promise<string | null> {
  if (await readBiometricPreference()) return 'biometric enrolled';
  if (await devicePinService.hasDevicePin()) return 'device PIN hash present';
  if (await devicePinService.getSecurityMethod()) return 'device security method already recorded';
  const [flagById, pinValue, flagByEmail] = await retryKeychainRead(() =>
    Promise.all([
      databaseKeyService.getHasPinFlagStrict(),
      secureStorage.getStrict(PIN_VALUE),
      databaseKeyService.getHasPinIdentityFlagStrict(),
    ]),
  );
  if (await wasDeviceGateWiped()) {
    log.info(
      'lacksSecurityGate: gate wiped by fresh-install cleanup and none chosen since — requiring setup',
    );
    return null;
  }
  const hasChosen = (flagById ?? flagByEmail) !== null || Boolean(pinValue);
  return hasChosen ? 'legacy per-user PIN flag present' : null;
}

/** Tries again only while the keystore doesn't answer. */
export async function retryKeychainRead<T>(read: () => Promise<T>, attempts = 3): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await read();
    } catch (error) {
      if (!(error instanceof KeychainUnavailableError) || attempt >= attempts) throw error;
      await sleep(KEYCHAIN_RETRY_STEP_MS * attempt);
    }
  }
}

// --- Taking the gate away -----------------------------------------------------------------------

let isWipeIncomplete = false;
let lastWipe: Promise<void> = Promise.resolve();

/** Marks the gate as wiped before the PIN goes; rejects, with the PIN kept, when that can't be recorded. */
export async function wipeDeviceGate(reason: string): Promise<void> {
  try {
    await devicePinService.markDeviceGateWiped();
    if ((await devicePinService.getSecurityMethodStrict()) === 'pin') {
      await devicePinService.clearSecurityMethod();
    }
    await devicePinService.clearDevicePin();
    isWipeIncomplete = false;
  } catch (error) {
    isWipeIncomplete = true;
    log.warn(`wipeDeviceGate (${reason}): could not record the gate as wiped — keeping the PIN hash`, error);
    throw error;
  }
}

/** Wipes run one after another; whoever sets a new PIN waits for `deviceGateWipeSettled`. */
export function queueDeviceGateWipe(reason: string): void {
  lastWipe = lastWipe
    .then(() => wipeDeviceGate(reason))
    .catch((error: unknown) => {
      log.warn(`queueDeviceGateWipe (${reason}): the wipe did not complete`, error);
    });
}

export const deviceGateWipeSettled = (): Promise<void> => lastWipe;

export const deviceGateWipeIncomplete = (): boolean => isWipeIncomplete;

export function clearDeviceGateWipeIncomplete(): void {
  isWipeIncomplete = false;
}
