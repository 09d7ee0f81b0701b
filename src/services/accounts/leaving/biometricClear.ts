// The biometric credential opens the databases of whoever leaves, so it goes with them, and stays while one of them stays:
// the clear is recorded before anything is deleted, and settled afterwards.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import {
  type ClearCredential,
  finishOwedBiometricClear,
  markBiometricClearOwed,
  settleBiometricClearOwed,
} from '../../auth/unlock/biometricClearOwed';
import type { Deletion } from './deleteDatabases';
import type { SignOutScope } from './signOutScope';

const log = logger.child('AuthStore');

/** Gives the keys to settle; none when the credential stays. Rejects when it can't be recorded. */
export async function recordBiometricClear(
  { envKeys, listsCorrupt }: Pick<SignOutScope, 'envKeys' | 'listsCorrupt'>,
  isOpenInScope = true,
): Promise<string[]> {
  // An account that is missing from the scope may need the credential.
  if (listsCorrupt) return [];
  const holders = isOpenInScope ? [getAccountKey(), getEnvironmentName()] : await readHolder(envKeys);
  if (holders.length === 0) return [];
  const keys = [...new Set([...holders, ...envKeys])];
  await markBiometricClearOwed(keys);
  return keys;
}

/** Empty when the credential is none of these accounts'. */
async function readHolder(envKeys: readonly string[]): Promise<string[]> {
  try {
    const account = await preferencesStorage.earlyGetString(STORAGE_KEYS.BIOMETRIC_ACCOUNT);
    return account && envKeys.includes(account) ? [account] : [];
  } catch (error) {
    log.warn("signing out: the biometric credential's account could not be read — it is kept", error);
    return [];
  }
}

export async function settleBiometricClear(
  keys: readonly string[],
  { stoppedPartWay, kept }: Pick<Deletion, 'kept' | 'stoppedPartWay'>,
  clear?: ClearCredential,
): Promise<void> {
  if (keys.length === 0) return;
  if (stoppedPartWay) await finishOwedBiometricClear(clear);
  else await settleBiometricClearOwed(keys, kept, clear);
}
