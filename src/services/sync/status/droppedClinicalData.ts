// Remembers for each account that session data of this device was not accepted, until the user dismisses the notice.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

export const DROPPED_CLINICAL_DATA_MESSAGE =
  'Some session data from this device was not accepted because the session had already been submitted, for example ' +
  'from another device. Ask your supervisor to check whether it needs to be added or corrected.';

const noticeKey = (accountKey?: string): string =>
  envKey(STORAGE_KEYS.DROPPED_CLINICAL_DATA_NOTICE, accountKey);

/** Never rejects. */
export async function markDroppedClinicalData(): Promise<void> {
  const key = noticeKey();
  try {
    await preferencesStorage.init();
    if (preferencesStorage.getString(key) === 'true') return;
    await preferencesStorage.setStringAsync(key, 'true');
  } catch {
    // Only what is stored counts: the next dropped change then marks it again.
    await preferencesStorage.removeAsync(key).catch(() => undefined);
  }
}

/** Of the open account when none is named. What can't be read counts as owed, so that no notice is lost. */
export async function readDroppedClinicalDataFlag(accountKey?: string): Promise<boolean> {
  const key = noticeKey(accountKey);
  await preferencesStorage.init().catch(() => undefined);
  if (preferencesStorage.getString(key) === 'true') return true;
  try {
    return (await preferencesStorage.earlyGetString(key)) === 'true';
  } catch {
    return true;
  }
}

/** Never rejects. */
export async function clearDroppedClinicalData(): Promise<void> {
  await preferencesStorage.removeAsync(noticeKey()).catch(() => undefined);
}
