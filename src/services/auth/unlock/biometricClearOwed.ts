// Makes a sign-out safe when the biometric credential can't go at once, because it may still open a database that is
// kept on the device: the clear is recorded first, and done once no owed account has data here. Every doubt about the
// record keeps the credential.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { probeAccountDatabasePresence } from '../../../database/custody/accountDatabasePresence';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import { hasBiometricMarker, readEnrolment } from './biometricEnrolment';
import { type ClearGuard, clearBiometricCredential } from './biometricService';

const { BIOMETRIC_CLEAR_OWED } = STORAGE_KEYS;

export const BIOMETRIC_CLEAR_UNRECORDED_MESSAGE =
  "Sign out didn't complete — Vima couldn't save what it needs to sign out safely, so nothing has been deleted. If this device is low on storage, free up some space, then try again. Or turn off Face ID or fingerprint unlock in Settings, then sign out.";

export type ClearCredential = (guard: ClearGuard) => Promise<unknown>;

interface OwedClear {
  /** Account and environment keys whose sign-out still owes the clear. */
  keys: string[];
  /** The enrolment that the record was made for; a later credential is another one. */
  enrolment: string | null;
}

type Reading =
  | { kind: 'none' }
  | { kind: 'unreadable' }
  /** Current: the credential on the device is the one that the record was made for. */
  | { kind: 'record'; record: OwedClear; isCurrent: boolean };

const log = logger.child('BiometricClearOwed');
const serially = createSerialQueue();

/** Before a sign-out deletes anything; rejects when a credential is enrolled and the clear can't be recorded. */
export function markBiometricClearOwed(keys: readonly string[]): Promise<void> {
  return serially(async () => {
    try {
      const reading = await readOwedClear();
      if (reading.kind === 'unreadable' && (await hasBiometricMarker())) {
        log.warn(
          'an unreadable biometric clear record is on the device; it is kept, and the credential with it',
        );
        return;
      }
      const earlier = reading.kind === 'record' && reading.isCurrent ? reading.record.keys : [];
      await writeOwedClear({ keys: [...new Set([...earlier, ...keys])], enrolment: await readEnrolment() });
    } catch (error) {
      if (!(await hasBiometricMarker())) {
        log.warn(
          'recording the biometric clear failed; no credential is enrolled, so the Sign Out goes on',
          error,
        );
        return;
      }
      log.warn('recording the biometric clear failed; the Sign Out stops before anything is deleted', error);
      throw new Error(BIOMETRIC_CLEAR_UNRECORDED_MESSAGE);
    }
  });
}

/** After a sign-out's teardown: every key that wasn't kept is settled. */
export function settleBiometricClearOwed(
  keys: readonly string[],
  keptKeys: readonly string[],
  clear: ClearCredential = clearBiometricCredential,
): Promise<void> {
  return serially(async () => {
    const reading = await readOrKeep();
    if (!reading) return;
    if (reading.kind === 'unreadable') {
      log.warn('the biometric clear record is unreadable; the credential is kept');
    } else if (reading.kind === 'none') {
      if (keptKeys.length > 0) return;
      await clear(() => true).catch((error: unknown) =>
        log.warn('clearing the biometric enrolment failed', error),
      );
    } else {
      const settled = keys.filter((key) => !keptKeys.includes(key));
      const owed = reading.record.keys.filter((key) => !settled.includes(key));
      if (owed.length === 0) {
        await clearEnrolment(reading.record, clear);
        return;
      }
      await writeOwedClear({ ...reading.record, keys: owed }).catch((error: unknown) =>
        log.warn('narrowing the biometric clear record failed; it is kept as it was', error),
      );
      if (keptKeys.length === 0) await finish(clear);
    }
  });
}

/** At start-up, and after a teardown that stopped part-way: clears once no owed account has data on the device. */
export function finishOwedBiometricClear(clear: ClearCredential = clearBiometricCredential): Promise<void> {
  return serially(() => finish(clear));
}

/** Whether the credential may still be needed to open a kept database file. */
export async function credentialOpensKeptFile(): Promise<boolean> {
  const reading = await readOrKeep();
  if (!reading) return true;
  if (reading.kind === 'none') return false;
  if (reading.kind === 'unreadable') return hasBiometricMarker();
  if (!reading.isCurrent) return false;
  const presences = await Promise.all(reading.record.keys.map(probeAccountDatabasePresence));
  return presences.some((presence) => presence !== 'none');
}

async function finish(clear: ClearCredential): Promise<void> {
  const reading = await readOrKeep();
  if (!reading || reading.kind === 'none') return;
  if (reading.kind === 'unreadable') {
    if (await hasBiometricMarker()) {
      log.warn('the biometric clear record is not one this app wrote; the credential is kept');
    } else {
      await removeOwedClear();
    }
    return;
  }

  const { record, isCurrent } = reading;
  if (!isCurrent) {
    log.info('the biometric credential was enrolled after the clear was recorded; it is not the one owed');
    await removeOwedClear();
    return;
  }
  const presences = await Promise.all(record.keys.map(probeAccountDatabasePresence));
  if (presences.includes('unknown')) return;
  const owed = record.keys.filter((_, index) => presences[index] !== 'none');
  if (owed.length === 0) {
    await clearEnrolment(record, clear);
  } else if (owed.length < record.keys.length) {
    await writeOwedClear({ ...record, keys: owed }).catch((error: unknown) =>
      log.warn('narrowing the biometric clear record failed', error),
    );
  }
}

/** Never touches a credential that was enrolled after the clear was recorded. */
async function clearEnrolment({ enrolment }: OwedClear, clear: ClearCredential): Promise<void> {
  try {
    await clear(async () => (await readEnrolment()) === enrolment);
  } catch (error) {
    log.warn('clearing the biometric enrolment failed (retried at the next launch)', error);
    return;
  }
  await removeOwedClear();
}

// --- Record -------------------------------------------------------------------------------------

async function readOrKeep(): Promise<Reading | null> {
  try {
    return await readOwedClear();
  } catch (error) {
    log.warn('the biometric clear record could not be read; the credential is kept', error);
    return null;
  }
}

async function readOwedClear(): Promise<Reading> {
  const text = await preferencesStorage.earlyGetString(BIOMETRIC_CLEAR_OWED);
  if (text === null) return { kind: 'none' };
  const record = parseOwedClear(text);
  if (!record) return { kind: 'unreadable' };
  return { kind: 'record', record, isCurrent: (await readEnrolment()) === record.enrolment };
}

function parseOwedClear(text: string): OwedClear | null {
  try {
    const value: Partial<OwedClear> | null = JSON.parse(text);
    if (!value || !Array.isArray(value.keys) || value.keys.length === 0) return null;
    const { keys, enrolment } = value;
    if (!keys.every((key) => typeof key === 'string')) return null;
    return enrolment === null || typeof enrolment === 'string' ? { keys, enrolment } : null;
  } catch {
    return null;
  }
}

function writeOwedClear(record: OwedClear): Promise<void> {
  return preferencesStorage.setObjectAsync(BIOMETRIC_CLEAR_OWED, record);
}

async function removeOwedClear(): Promise<void> {
  await preferencesStorage.removeAsync(BIOMETRIC_CLEAR_OWED).catch((error: unknown) => {
    log.warn('removing the biometric clear record failed', error);
  });
}
