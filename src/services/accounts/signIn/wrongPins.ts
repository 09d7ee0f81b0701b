// Counts wrong PINs in a row. The count survives a restart and a change of the way to unlock: only a right PIN, the
// lockout or a sign-in with the identity provider ends it, so that nobody gets more than five guesses.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import { devicePinService } from '../../auth/unlock/devicePinService';
import { DB_PIN_CHECK_UNAVAILABLE_MESSAGE } from '../opening/accountMessages';
import { seedDeviceGateFromKeyState } from './splitKeyConversion';

export const PIN_ATTEMPT_LIMIT = 5;

const COUNT_KEY = 'device_pin_attempts';

const log = logger.child('AuthStore');
const oneAfterAnother = createSerialQueue();
/** Holds the count also while storage doesn't take it. */
let countHere = 0;

export async function readWrongPinCount(): Promise<number> {
  const stored = Number(await secureStorage.get(COUNT_KEY));
  return Math.max(countHere, Number.isInteger(stored) ? stored : 0);
}

/** Gives the new count. */
export function addWrongPin(): Promise<number> {
  return oneAfterAnother(async () => {
    countHere = (await readWrongPinCount()) + 1;
    analyticsService.track('pin_failed', { attempt: countHere });
    await secureStorage.set(COUNT_KEY, String(countHere)).catch((error: unknown) => {
      log.warn('the count of wrong PINs could not be stored', error);
    });
    return countHere;
  });
}

/** Never rejects: a count that stays only allows fewer guesses. */
export function resetWrongPinCount(): Promise<void> {
  return oneAfterAnother(async () => {
    countHere = 0;
    await secureStorage.remove(COUNT_KEY).catch((error: unknown) => {
      log.warn('the count of wrong PINs could not be reset', error);
    });
  });
}

export function wrongPinMessage(count: number): string {
  const left = PIN_ATTEMPT_LIMIT - count;
  return `Incorrect PIN. ${left} attempt${left === 1 ? '' : 's'} remaining.`;
}

/** Rejects, instead of calling the PIN wrong, when the stored hash can't be read. */
export async function checkDevicePin(pin: string, label: string): Promise<boolean> {
  // The app ended before it could lock the PIN out.
  if ((await readWrongPinCount()) >= PIN_ATTEMPT_LIMIT) return false;
  await seedDeviceGateFromKeyState(label);
  try {
    await secureStorage.getStrict(STORAGE_KEYS.DEVICE_PIN_HASH);
  } catch (error) {
    throw new Error(DB_PIN_CHECK_UNAVAILABLE_MESSAGE, { cause: error });
  }
  return devicePinService.verifyDevicePin(pin);
}
