// Keeps what unlocking needs behind the device's biometry: one credential per installation, which only an enrolled
// finger or face opens. It is never stored for an account that was removed or is no longer the open one.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import {
  getKeychainBiometryType,
  getKeychainEntry,
  type KeychainEntry,
  resetKeychainEntry,
  setKeychainEntry,
} from '../../../ground/storage/KeychainShim';
import {
  KEYCHAIN_ACCESS_CONTROL,
  KEYCHAIN_ACCESSIBLE,
  type KeychainBiometryType,
} from '../../../ground/storage/keychainVocabulary';
import {
  isKeychainInteractionError,
  isUndecryptableEntryError,
} from '../../../ground/storage/keystoreErrors';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import {
  currentWipeGeneration,
  isAccountRemoved,
  trackCredentialWrite,
  wipedSince,
  withCrossWindowLock,
} from '../../accounts/records/accountMarks';
import {
  type BiometricHolder,
  readBiometricHolder,
  removeEnrolment,
  writeEnrolment,
} from './biometricEnrolment';

const SERVICE = 'com.brevanvima.biometric';
const CREDENTIAL_LOCK = 'brevan-vima.biometric-credential';
const REMOVED_MESSAGE = 'This account was removed from the device.';

const ENTRY_OPTIONS = {
  service: SERVICE,
  accessControl: KEYCHAIN_ACCESS_CONTROL.BIOMETRY_ANY,
  accessible: KEYCHAIN_ACCESSIBLE.WHEN_PASSCODE_SET_THIS_DEVICE_ONLY,
  authenticationPrompt: { title: 'Enable biometrics to sign in faster' },
};

/** Words of a refusal that a retry doesn't change. */
const NOT_PERMITTED_WORDS = ['denied', 'not permitted', 'not available', 'not enrolled'];

export interface BiometricCredential {
  email: string;
  refreshToken: string;
  pin: string | null;
  wholeKey: string | null;
}

/** Decides, knowing whose credential it is, whether it may go. */
export type ClearGuard = (holder: BiometricHolder) => boolean | Promise<boolean>;

const log = logger.child('biometricService');

class BiometricService {
  private readonly queue = createSerialQueue();
  /** One more when a store starts, and again when it ends. */
  private storeEdges = 0;

  getSupportedType(): Promise<KeychainBiometryType | null> {
    return getKeychainBiometryType();
  }

  async storeCredentials(
    email: string,
    refreshToken: string,
    pin: string | null,
    wholeKey: string | null,
    accountKey: string,
    wipeGeneration = currentWipeGeneration(),
  ): Promise<void> {
    const isGone = () => isAccountRemoved(accountKey) || wipedSince(accountKey, wipeGeneration);
    const password = JSON.stringify({ t: refreshToken, p: pin || null, k: wholeKey || null });
    const store = async () => {
      if (isGone()) throw new Error(REMOVED_MESSAGE);
      if (getAccountKey() !== accountKey) {
        throw new Error('The active account changed before the biometric credential was stored.');
      }
      await resetKeychainEntry({ service: SERVICE });
      await writeEnrolment(email, accountKey);
      try {
        await writeEntry(email, password);
      } catch (error) {
        await removeEnrolment().catch(() => undefined);
        throw error;
      }
      if (isGone()) {
        await removeCredential();
        throw new Error(REMOVED_MESSAGE);
      }
    };
    await trackCredentialWrite(() =>
      this.serially(async () => {
        this.storeEdges += 1;
        try {
          await store();
        } finally {
          this.storeEdges += 1;
        }
      }),
    );
  }

  /** Null when nothing is stored or the person cancelled; rejects only with "BIOMETRIC_NOT_PERMITTED". */
  async authenticate(title = 'Sign in to Vima'): Promise<BiometricCredential | null> {
    const edgesBefore = this.storeEdges;
    try {
      const entry = await getKeychainEntry({ service: SERVICE, authenticationPrompt: { title } });
      return entry ? parseCredential(entry) : null;
    } catch (error) {
      if (isUndecryptableEntryError(error)) {
        await this.clearUndecryptable(edgesBefore);
        return null;
      }
      log.warn('authenticate', error, ...(isKeychainInteractionError(error) ? [BREADCRUMB_ONLY] : []));
      const message = errorMessage(error, '').toLowerCase();
      if (NOT_PERMITTED_WORDS.some((word) => message.includes(word))) {
        throw new Error('BIOMETRIC_NOT_PERMITTED');
      }
      return null;
    }
  }

  /** False, with nothing touched, when the guard declines. */
  clearCredentials(guard?: ClearGuard): Promise<boolean> {
    return this.serially(async () => {
      if (guard && !(await guard(await readBiometricHolder()))) return false;
      await removeCredential();
      return true;
    });
  }

  private async clearUndecryptable(edgesBefore: number): Promise<void> {
    log.note('authenticate: the stored credential can never be decrypted — clearing it');
    try {
      await this.clearCredentials(() => this.storeEdges === edgesBefore);
    } catch (error) {
      log.warn('authenticate: could not clear the undecryptable credential', error);
    }
  }

  private serially<T>(work: () => Promise<T>): Promise<T> {
    return this.queue(() => withCrossWindowLock(CREDENTIAL_LOCK, work, { required: true }));
  }
}

export const biometricService = new BiometricService();

/** Clears the credential and the choice to use it, but leaves an explicit "no" in place. */
export async function clearBiometricCredential(guard?: ClearGuard): Promise<boolean> {
  const isCleared = await biometricService.clearCredentials(guard);
  if (isCleared && preferencesStorage.getString(STORAGE_KEYS.BIOMETRIC_ENABLED) !== 'false') {
    await preferencesStorage.removeAsync(STORAGE_KEYS.BIOMETRIC_ENABLED);
  }
  return isCleared;
}

async function writeEntry(email: string, password: string): Promise<void> {
  if (!(await setKeychainEntry(email, password, ENTRY_OPTIONS))) {
    throw new Error('The page has no local storage; the biometric credential was not stored.');
  }
}

async function removeCredential(): Promise<void> {
  await resetKeychainEntry({ service: SERVICE });
  await removeEnrolment();
}

/** Older versions stored the PIN's part of the key, or nothing but the refresh token. */
function parseCredential({ username, password }: KeychainEntry): BiometricCredential {
  try {
    const { t, p = null, k = null } = JSON.parse(password);
    if (typeof t === 'string') return { email: username, refreshToken: t, pin: p, wholeKey: k };
  } catch {
    // Not JSON: the refresh token itself.
  }
  return { email: username, refreshToken: password, pin: null, wholeKey: null };
}
