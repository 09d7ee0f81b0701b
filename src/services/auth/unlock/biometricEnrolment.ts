// What the device remembers beside the biometric credential: whose it is, for which account, and which enrolment it
// belongs to. Each stored credential begins a new enrolment.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { normalizeEmail } from '../identity/normalizeEmail';

const { BIOMETRIC_OWNER, BIOMETRIC_ACCOUNT, BIOMETRIC_ENROLMENT, BIOMETRIC_ENABLED } = STORAGE_KEYS;
const MARKERS = [BIOMETRIC_OWNER, BIOMETRIC_ACCOUNT, BIOMETRIC_ENROLMENT];

export interface BiometricHolder {
  owner: string | null;
  account: string | null;
}

/** Read from the store itself: another window may have enrolled. */
export async function readBiometricHolder(): Promise<BiometricHolder> {
  const [owner, account] = await Promise.all([
    preferencesStorage.earlyGetString(BIOMETRIC_OWNER),
    preferencesStorage.earlyGetString(BIOMETRIC_ACCOUNT),
  ]);
  return { owner, account };
}

export function readEnrolment(): Promise<string | null> {
  return preferencesStorage.earlyGetString(BIOMETRIC_ENROLMENT);
}

export async function writeEnrolment(email: string, accountKey: string): Promise<void> {
  const random = Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36));
  await preferencesStorage.setManyStringsAsync([
    [BIOMETRIC_OWNER, normalizeEmail(email)],
    [BIOMETRIC_ACCOUNT, accountKey],
    [BIOMETRIC_ENROLMENT, `${Date.now().toString(36)}-${random.join('')}`],
  ]);
}

export async function removeEnrolment(): Promise<void> {
  await Promise.all(MARKERS.map((marker) => preferencesStorage.removeAsync(marker)));
}

/** Whether a credential may be enrolled; a check that fails counts as yes. */
export async function hasBiometricMarker(): Promise<boolean> {
  try {
    const markers = await Promise.all(MARKERS.map((marker) => preferencesStorage.earlyGetString(marker)));
    const enabled = await preferencesStorage.earlyGetString(BIOMETRIC_ENABLED);
    return markers.some(Boolean) || enabled === 'true';
  } catch {
    return true;
  }
}
