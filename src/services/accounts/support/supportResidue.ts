// Removes what a support session downloaded of a customer. What can't be removed stays recorded, hidden from the account
// lists, and is tried again at every start.
import type { AccountKey } from '../../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { markLegacyCopiesSignedOut } from '../../../database/files/legacyDatabaseDir';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { dropStoredAccounts } from '../signIn/storedAccounts';
import { forgetBuiltAccounts, resetSupportAccounts } from './resetSupportAccounts';

const { SUPPORT_ACTIVE_ACCOUNT_KEY, SUPPORT_ENDED_RESIDUE } = STORAGE_KEYS;

const log = logger.child('supportResidue');
const oneAfterAnother = createSerialQueue();

/** A list of texts as support state stores it; older versions stored one bare text. */
export function parseEmailList(raw: string | null | undefined): string[] {
  if (!raw) return [];
  try {
    const value: unknown = JSON.parse(raw);
    if (Array.isArray(value)) return value.filter((item) => typeof item === 'string' && item !== '');
    return [typeof value === 'string' && value ? value : raw];
  } catch {
    return [raw];
  }
}

/** Gives the keys whose data is still on the device. Never rejects. */
export async function sweepSupportResidue(accountKeys: readonly AccountKey[]): Promise<AccountKey[]> {
  if (accountKeys.length === 0) return [];
  let kept: Set<AccountKey>;
  try {
    await markLegacyCopiesSignedOut(accountKeys);
    kept = new Set(await resetSupportAccounts(accountKeys));
  } catch (error) {
    log.warn('support residue: the sweep failed — every key kept with its file', error);
    return [...accountKeys];
  }
  for (const accountKey of accountKeys) {
    if (kept.has(accountKey)) continue;
    const removals = await Promise.allSettled([
      secureStorage.remove(dbKeyStorageKey(accountKey)),
      secureStorage.remove(userIdStorageKey(accountKey)),
      databaseKeyService.clearDisplacedKey(accountKey),
      removePreferencesOf(accountKey),
    ]);
    if (removals.some(({ status }) => status === 'rejected')) {
      log.warn('support residue: removing the key slots failed — those keys stay recorded, and are retried');
      kept.add(accountKey);
    }
  }
  return accountKeys.filter((accountKey) => kept.has(accountKey));
}

/**
 * At the end of a session, and at the start after one that the app did not survive. What is still there afterwards may get
 * its owner's work, and goes only when it is proved free of it.
 */
export async function sweepSupportSession(accountKeys: readonly AccountKey[]): Promise<AccountKey[]> {
  const kept = await sweepSupportResidue(accountKeys);
  await forgetBuiltAccounts().catch((error: unknown) => {
    log.warn('support residue: forgetting which databases the session built failed', error);
  });
  return kept;
}

export function recordSupportResidue(accountKeys: readonly AccountKey[]): Promise<void> {
  return oneAfterAnother(async () => {
    const recorded = await readRecorded();
    await preferencesStorage.setObjectAsync(SUPPORT_ENDED_RESIDUE, [
      ...new Set([...recorded, ...accountKeys]),
    ]);
  });
}

/** For accounts whose owner has signed in: what a session left there, or found there, is theirs. */
export function releaseSupportResidue(accountKeys: readonly AccountKey[]): Promise<void> {
  return oneAfterAnother(async () => {
    const recorded = await readRecorded();
    const left = recorded.filter((accountKey) => !accountKeys.includes(accountKey));
    if (left.length < recorded.length) await preferencesStorage.setObjectAsync(SUPPORT_ENDED_RESIDUE, left);
  });
}

/** At every start. Never rejects. */
export function retrySupportResidueSweep(): Promise<void> {
  return oneAfterAnother(async () => {
    try {
      const recorded = await readRecorded();
      if (recorded.length === 0) return;
      const kept = await sweepSupportResidue(recorded);
      await dropStoredAccounts(recorded.filter((accountKey) => !kept.includes(accountKey)));
      if (kept.length === 0) {
        await preferencesStorage.removeAsync(SUPPORT_ENDED_RESIDUE);
        return;
      }
      log.warn("support residue: an ended session's data is still kept on the device", {
        count: kept.length,
      });
      await preferencesStorage.setObjectAsync(SUPPORT_ENDED_RESIDUE, kept);
    } catch (error) {
      log.warn("support residue: retrying an ended session's sweep failed", error);
    }
  });
}

/** The accounts that the lists of the screens hide. */
export function supportResidueKeys(leaveOutRunning = false): Set<AccountKey> {
  const ended = parseEmailList(preferencesStorage.getString(SUPPORT_ENDED_RESIDUE));
  const running = leaveOutRunning
    ? []
    : parseEmailList(preferencesStorage.getString(SUPPORT_ACTIVE_ACCOUNT_KEY));
  return new Set([...ended, ...running]);
}

const readRecorded = async () =>
  parseEmailList(await preferencesStorage.earlyGetString(SUPPORT_ENDED_RESIDUE));

/** Their names say whom the session was for. */
async function removePreferencesOf(accountKey: AccountKey): Promise<void> {
  const keys = await preferencesStorage.earlyGetAllKeys();
  const own = keys.filter((key) => key.endsWith(envKey('', accountKey)));
  await Promise.all(own.map((key) => preferencesStorage.removeAsync(key)));
}
