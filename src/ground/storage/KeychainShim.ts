// The keychain of the desktop window: entries in local storage, sealed by the host's keystore. An entry is never
// written in clear, and no read ever removes or rewrites one.
import type { ElectronSecureBridge, ElectronTouchIdBridge, HostBridges } from '../../../host/contract';
import { errorMessage } from '../logger/errorMessage';
import { logger } from '../logger/logger';
import { isDesktopWindow } from '../platform/isDesktopWindow';
import {
  KEYCHAIN_BIOMETRY_TYPE,
  type KeychainAccessControl,
  type KeychainAccessible,
  type KeychainBiometryType,
} from './keychainVocabulary';
import { KeystoreUnreachableError } from './keystoreErrors';

/**
 * The storage key is this prefix plus the service, for example 'brevan_vima.keychain.default'. The
 * username is not part of it, so a service holds one entry and a second username replaces the
 * first.
 */
const KEY_PREFIX = 'brevan_vima.keychain.';
const DEFAULT_SERVICE = 'default';
/**
 * Reads choose their path by this marker. If it changed, entries already sealed would be parsed as
 * clear JSON, fail there and read as absent.
 */
const SEALED_PREFIX = 'enc:v1:';
/**
 * Stands outside the sealed part, as in 'bio:v1:enc:v1:' plus ciphertext, so a read knows that it
 * must prompt before it asks the keystore for anything.
 */
const BIOMETRIC_PREFIX = 'bio:v1:';
const DEFAULT_PROMPT = 'unlock Vima';

const log = logger.child('KeychainShim');

export interface KeychainEntry {
  service: string;
  username: string;
  password: string;
}

export interface KeychainWriteOptions {
  service?: string;
  accessible?: KeychainAccessible;
  accessControl?: KeychainAccessControl;
}

export interface KeychainReadOptions {
  service?: string;
  authenticationPrompt?: string | { title?: string };
}

/**
 * One counter for all services. Writes and removals take their number from it, so a larger number
 * means a later call, whichever finishes first.
 */
let changeCount = 0;
/** The newest change that each entry took: a write that began earlier but was sealed later must not undo it. */
const newestChanges = new Map<string, number>();

/**
 * Both flags stay set until the page is loaded again, so a lasting outage is logged once and not
 * on each call.
 */
let hasLoggedRefusal = false;
let hasLoggedUnreachable = false;

/** False when the page has no local storage. Rejects, and leaves the stored entry alone, when it cannot be sealed. */
export async function setKeychainEntry(
  username: string,
  password: string,
  options: KeychainWriteOptions = {},
): Promise<boolean> {
  const storage = localStore();
  if (!storage) return false;
  const key = storageKey(options.service);
  // The number is taken before the first await. Taken after sealing, it would give the order in
  // which the keystore answered instead of the order of the calls.
  changeCount += 1;
  const change = changeCount;
  // Matches the four values that contain 'Biometry', including those ending in 'OrDevicePasscode'.
  // 'DevicePasscode' and 'ApplicationPassword' are stored as ordinary sealed entries.
  const isBiometric = options.accessControl?.includes('Biometry') ?? false;
  if (isBiometric && !(await isTouchIdAvailable())) {
    throw new Error('Biometric authentication is not available on this device.');
  }

  const ciphertext = await seal(JSON.stringify({ username, password }));
  if (ciphertext === null) {
    throw isBiometric
      ? new Error('Biometric credential requires OS-keystore encryption, which is unavailable right now.')
      : new KeystoreUnreachableError();
  }
  // Say this write is change 1 and a removal made during sealing is change 2: 2 > 1, so the
  // ciphertext is dropped, and the result is still true because the later call decides. No await
  // may come between this check and the two lines after it.
  if ((newestChanges.get(key) ?? 0) > change) return true;
  storage.setItem(key, (isBiometric ? BIOMETRIC_PREFIX : '') + SEALED_PREFIX + ciphertext);
  // Noted only once the value is stored. A change that failed to seal or to store leaves no mark,
  // so an earlier write that is still being sealed can land.
  newestChanges.set(key, change);
  return true;
}

/** False when there is no entry or it cannot be opened; rejects when the keystore is out of reach for now. */
export async function getKeychainEntry(options: KeychainReadOptions = {}): Promise<KeychainEntry | false> {
  let stored = localStore()?.getItem(storageKey(options.service));
  if (!stored) return false;
  if (stored.startsWith(BIOMETRIC_PREFIX)) {
    // A prompt that was not passed ends the read before anything is decrypted.
    if (!(await passesTouchId(options.authenticationPrompt))) return false;
    stored = stored.slice(BIOMETRIC_PREFIX.length);
  }
  // Earlier versions wrote the text itself.
  const text = stored.startsWith(SEALED_PREFIX) ? await unseal(stored.slice(SEALED_PREFIX.length)) : stored;
  // The service comes from the caller's options; the sealed text holds only username and password.
  return text === null ? false : parseEntry(text, options.service ?? DEFAULT_SERVICE);
}

/**
 * Needs no keystore and has no await, so the entry is gone when the call returns its promise. True
 * says that there was a storage to remove from, not that an entry existed.
 */
export async function resetKeychainEntry(options: { service?: string } = {}): Promise<boolean> {
  const storage = localStore();
  const key = storageKey(options.service);
  changeCount += 1;
  newestChanges.set(key, changeCount);
  storage?.removeItem(key);
  return storage !== undefined;
}

export async function getKeychainBiometryType(): Promise<KeychainBiometryType | null> {
  return (await isTouchIdAvailable()) ? KEYCHAIN_BIOMETRY_TYPE.TOUCH_ID : null;
}

// --- Keystore -----------------------------------------------------------------------------------

async function seal(text: string): Promise<string | null> {
  const keystore = keystoreBridge();
  if (!keystore) {
    // A plain browser never has the bridge.
    if (isDesktopWindow()) logRefusalOnce('the keystore bridge is missing');
    return null;
  }
  try {
    const ciphertext = await keystore.encrypt(text);
    if (!ciphertext) logRefusalOnce('encryption is unavailable');
    // Empty ciphertext counts as a refusal, like a rejected call: both give null, and the caller
    // then stores nothing.
    return ciphertext || null;
  } catch (error) {
    logRefusalOnce(errorMessage(error));
    return null;
  }
}

/**
 * Has three outcomes: the text, null for an entry that cannot be opened, and a rejection when the
 * keystore answers 'unavailable'. Only the last tells the caller to try again later.
 */
async function unseal(ciphertext: string): Promise<string | null> {
  const answer = await keystoreBridge()
    ?.decrypt(ciphertext)
    .catch(() => undefined);
  if (answer?.ok) return answer.value;
  if (answer?.reason !== 'unavailable') return null;
  if (!hasLoggedUnreachable) {
    hasLoggedUnreachable = true;
    log.note(
      'OS keystore unreachable — stored secrets are temporarily unreadable. Reads REJECT rather than reading as ' +
        'absent. Values are NOT deleted; the next successful read recovers them.',
    );
  }
  throw new KeystoreUnreachableError();
}

function logRefusalOnce(reason: string): void {
  if (hasLoggedRefusal) return;
  hasLoggedRefusal = true;
  log.error('secure write refused: the keystore cannot seal the value', {
    reason,
  });
}

// --- Touch ID -----------------------------------------------------------------------------------

async function isTouchIdAvailable(): Promise<boolean> {
  try {
    return (await touchIdBridge()?.isAvailable()) === true;
  } catch {
    return false;
  }
}

async function passesTouchId(prompt: KeychainReadOptions['authenticationPrompt']): Promise<boolean> {
  // Uses || so that an empty prompt or title also falls back to the default text.
  const reason = (typeof prompt === 'string' ? prompt : prompt?.title) || DEFAULT_PROMPT;
  const answer = await touchIdBridge()
    ?.prompt(reason)
    .catch(() => undefined);
  // Rejects when Touch ID cannot be used, whereas a cancelled prompt gives false, so a caller can
  // tell the two apart.
  if (answer && !answer.ok && answer.code === 'unavailable') {
    const detail = answer.message || 'Touch ID cannot be used right now.';
    throw new Error(`Biometric authentication is not available: ${detail}`);
  }
  return answer?.ok === true;
}

// --- Entries ------------------------------------------------------------------------------------

function parseEntry(text: string, service: string): KeychainEntry | false {
  try {
    const entry: Partial<KeychainEntry> | null = JSON.parse(text);
    // JSON.parse accepts 'null', hence the optional access. Text such as '{"username":1}' parses
    // too but fails the type check and reads as absent.
    if (typeof entry?.username !== 'string' || typeof entry.password !== 'string') return false;
    return { service, username: entry.username, password: entry.password };
  } catch {
    return false;
  }
}

function storageKey(service = DEFAULT_SERVICE): string {
  return KEY_PREFIX + service;
}

function localStore(): Storage | undefined {
  return globalThis.localStorage ?? undefined;
}

/** Absent in a plain browser. */
export function keystoreBridge(): ElectronSecureBridge | undefined {
  return (globalThis as Partial<HostBridges>).__electronSecure;
}

function touchIdBridge(): ElectronTouchIdBridge | undefined {
  return (globalThis as Partial<HostBridges>).__electronTouchID;
}
