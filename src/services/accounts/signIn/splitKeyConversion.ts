// Devices of earlier installations hold only part of the database key; the PIN completes it. The entered PIN is proved
// by opening the database with the completed key, which is then stored whole. Only a database that rejects the key
// speaks against the PIN: storage that can't be read gives no verdict, and nothing is ever deleted here.

import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { isDatabaseFailureCode, type OpenFailureMarkers } from '../../../database/base/openFailures';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorText } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  derivePinFromFullKey,
  isFullLengthKey,
  keyByteLength,
  PARTIAL_KEY_BYTE_LENGTH,
  reconstructFullKey,
} from '../../auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { mirrorKeyIntoResolvedAccountSlot } from '../../auth/keys/mirrorKeyIntoResolvedAccountSlot';
import {
  clearWebSessionDatabaseKey,
  primeWebSessionDatabaseKey,
} from '../../auth/keys/webSessionDatabaseKey';
import { devicePinService } from '../../auth/unlock/devicePinService';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { readPinFlag } from './deviceGate';

const { DATABASE_KEY, PIN_VALUE } = STORAGE_KEYS;

export interface PendingSplitConversion {
  /** Distinct, the account's own slot first. */
  partialKeys: readonly string[];
  hasDevicePin: boolean;
}

export type SplitConversionOutcome =
  /** The database is open and the key stored whole. */
  | 'converted'
  /** The database rejects the key that the PIN completes. */
  | 'failed'
  | 'timeout'
  /** The stored database opens without a key. */
  | 'unproven'
  /** The browser's shared slot holds another account's kept database. */
  | 'another-account'
  /** The file could not be read. */
  | 'locked'
  /** There is no database that could prove the PIN. */
  | 'no-db'
  /** Nothing on the device can prove a PIN; only the server's key helps. */
  | 'unprovable-pin';

type Attempt =
  'opened' | 'rejected' | Exclude<SplitConversionOutcome, 'converted' | 'failed' | 'unprovable-pin'>;

const log = logger.child('AuthStore');

export const isFourDigitPin = (pin: string | null | undefined): pin is string => /^\d{4}$/.test(pin ?? '');

/** Null when the next PIN entry has nothing to complete. Never rejects. */
export async function getPendingSplitConversion(): Promise<PendingSplitConversion | null> {
  try {
    return await findPendingConversion();
  } catch (error) {
    log.warn('getPendingSplitConversion: key-layout read failed (assuming no pending conversion):', error);
    return null;
  }
}

async function findPendingConversion(): Promise<PendingSplitConversion | null> {
  const [accountKey, unscopedKey, pinValue] = await Promise.all([
    secureStorage.get(dbKeyStorageKey(getAccountKey())),
    secureStorage.get(DATABASE_KEY),
    secureStorage.get(PIN_VALUE),
  ]);
  const stored = [accountKey, unscopedKey].filter((key) => key !== null);
  if (stored.some(isFullLengthKey) || isFourDigitPin(pinValue)) return null;
  const partialKeys = [...new Set(stored.filter((key) => keyByteLength(key) === PARTIAL_KEY_BYTE_LENGTH))];
  if (partialKeys.length === 0) return null;

  const hasPinFlag = await databaseKeyService.getHasPinFlagStrict().catch((error: unknown) => {
    log.warn('getPendingSplitConversion: HAS_PIN unreadable — keeping the prompt:', error);
    return null;
  });
  const hasDevicePin = await devicePinService.hasDevicePin();
  if (hasPinFlag !== true && !hasDevicePin && !isFourDigitPin(await secureStorage.get(PIN_VALUE))) {
    log.info(
      `getPendingSplitConversion: a partial is stored but no PIN is provable (HAS_PIN=${hasPinFlag}) — routing to sign-in, which completes the upgrade from the server key instead of asking for digits nobody has`,
    );
    return null;
  }
  const hasDatabase =
    (await initialSyncService.hasCompletedInitialSync()) || (await initialSyncService.hasLegacyLocalDb());
  return hasDatabase ? { partialKeys, hasDevicePin } : null;
}

export async function completeSplitConversionWithPin(
  { partialKeys, hasDevicePin }: PendingSplitConversion,
  pin: string,
  label: string,
): Promise<SplitConversionOutcome> {
  if (!isFourDigitPin(pin)) return 'failed';
  let hasTimedOut = false;
  for (const partialKey of partialKeys) {
    const candidate = reconstructFullKey(partialKey, pin);
    if (!isFullLengthKey(candidate)) continue;
    const attempt = await tryCandidate(candidate, label);
    if (attempt === 'opened') {
      await storeProvenKey(candidate, pin, label);
      log.info(
        `${label}: completed the split key from the entered PIN — stored WHOLE in both slots, device PIN seeded, no download`,
      );
      return 'converted';
    }
    if (attempt === 'timeout') hasTimedOut = true;
    else if (attempt !== 'rejected') return attempt;
  }
  if (!hasDevicePin && (await isPinUnprovable())) {
    log.warn(
      `${label}: no candidate opened the DB and no user PIN is provable (HAS_PIN not true) — NOT counting a wrong-PIN attempt; the server key must recover this install`,
    );
    return 'unprovable-pin';
  }
  return hasTimedOut ? 'timeout' : 'failed';
}

/** A file that can't be read gets one more try before the device gives up judging the PIN. */
async function tryCandidate(candidate: string, label: string): Promise<Attempt> {
  const first = await openWith(candidate, label);
  if (first.attempt !== 'locked') return first.attempt;
  log.note(
    `${label}: the database file could not be read (${first.code}) — retrying this candidate once before judging the PIN`,
  );
  const second = await openWith(candidate, label);
  if (second.attempt === 'locked') {
    log.note(`${label}: the database file still could not be read (${second.code}) — no verdict on the PIN`);
  }
  return second.attempt;
}

async function openWith(candidate: string, label: string): Promise<{ attempt: Attempt; code?: string }> {
  try {
    await openWithTriedKey(() => databaseKeyService.setCandidateFullKey(candidate));
    return { attempt: 'opened' };
  } catch (error) {
    forgetTriedKey();
    const markers = (error ?? {}) as OpenFailureMarkers;
    return { attempt: judgeFailure(error, markers, label), code: markers.brevanOpenFailure };
  }
}

function judgeFailure(error: unknown, markers: OpenFailureMarkers, label: string): Attempt {
  const message = errorText(error);
  if (markers.brevanLegacyDeclined) {
    log.note(`${label}: the pre-multi-account database is not brought into use — NOT a wrong PIN`);
    return 'no-db';
  }
  if (message.includes('DATABASE_FILE_MISSING')) {
    log.warn(`${label}: no database file at the active account's path — NOT a wrong PIN`);
    return 'no-db';
  }
  if (message.includes('DATABASE_OPEN_UNPROVEN')) {
    log.note(`${label}: the stored database opens without the candidate key — no verdict on the PIN`);
    return 'unproven';
  }
  if (markers.brevanAnotherAccountKept) {
    log.note(`${label}: the shared slot holds another account's kept database — no verdict on the PIN`);
    return 'another-account';
  }
  if (isDatabaseFailureCode(markers.brevanOpenFailure)) return 'locked';
  if (message.includes('DATABASE_OPEN_TIMEOUT')) {
    log.note(`${label}: the open timed out — no verdict on this candidate, not counted as a wrong PIN`);
    return 'timeout';
  }
  log.warn(
    `${label}: split-key conversion rejected a candidate (wrong PIN, or this partial is not the one):`,
    error,
  );
  return 'rejected';
}

/** Stores a whole key that the PIN belongs to; from now on the device knows the PIN by its own hash. */
export async function storeProvenKey(key: string, pin: string, label: string): Promise<void> {
  await devicePinService.setDevicePin(pin);
  await devicePinService.setSecurityMethod('pin');
  await databaseKeyService.storeWhole(key);
  await mirrorKeyIntoResolvedAccountSlot(key, label);
  await secureStorage.remove(PIN_VALUE).catch(() => undefined);
}

async function isPinUnprovable(): Promise<boolean> {
  const hasPinFlag = await databaseKeyService.getHasPinFlagStrict().catch(() => true);
  return hasPinFlag !== true;
}

/** Opens the database with a key that is only tried, and deletes nothing. `hold` gives the key to the key service. */
export async function openWithTriedKey(hold: () => void): Promise<void> {
  // One that is still open from before proves no key.
  if (databaseService.isReady()) await databaseService.close();
  hold();
  await primeWebSessionDatabaseKey();
  await databaseService.initializeFromDownload({ allowDeleteOnFailure: false, requireOpenKey: true });
}

/** After every such open that failed. */
export function forgetTriedKey(): void {
  databaseKeyService.clearMemory();
  clearWebSessionDatabaseKey();
}

/** Takes over the PIN that an earlier installation stored. Gives whether the device has a PIN gate. Never rejects. */
export async function seedDeviceGateFromKeyState(label: string): Promise<boolean> {
  try {
    // One that can't be read now must not be replaced.
    if (await secureStorage.getStrict(STORAGE_KEYS.DEVICE_PIN_HASH)) return true;
    const pin = (await secureStorage.get(PIN_VALUE)) || (await readPinOfWholeKey());
    if (!isFourDigitPin(pin)) return false;
    await devicePinService.setDevicePin(pin);
    await devicePinService.setSecurityMethod('pin');
    await secureStorage.remove(PIN_VALUE).catch(() => undefined);
    log.info(`${label}: seeded the device PIN from the legacy key state (same PIN, no re-setup)`);
    return true;
  } catch (error) {
    log.warn(`${label}: could not seed the device PIN from the legacy key state:`, error);
    return false;
  }
}

/** Where a sign-in with the password has stored the key whole meanwhile, the PIN is its end. */
async function readPinOfWholeKey(): Promise<string | null> {
  const key = (await readPinFlag()) === true ? await secureStorage.get(DATABASE_KEY) : null;
  return isFullLengthKey(key) ? derivePinFromFullKey(key) : null;
}

/** The whole key that the stored values imply, without asking anybody. */
export function resolveWholeKeyFromStoredState(
  candidates: readonly (string | null | undefined)[],
  pin: string | null | undefined,
): string | null {
  const whole = candidates.find(isFullLengthKey);
  if (whole) return whole;
  const partials = new Set(candidates.filter((key) => key && keyByteLength(key) === PARTIAL_KEY_BYTE_LENGTH));
  const [partial] = partials;
  if (!partial || partials.size > 1 || !isFourDigitPin(pin)) return null;
  const key = reconstructFullKey(partial, pin);
  return isFullLengthKey(key) ? key : null;
}
