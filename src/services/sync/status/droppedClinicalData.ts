// Tells that session data of this device was not accepted, and remembers it for each account until the notice is dismissed.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { postRefusalNoticeOnce } from './syncNotices';

export const DROPPED_CLINICAL_DATA_MESSAGE =
  'Some session data from this device was not accepted because the session had already been submitted, for example ' +
  'from another device. Ask your supervisor to check whether it needs to be added or corrected.';

/** For whatever else keeps the server from taking it, and for several reasons at once. */
const REFUSED_CLINICAL_DATA_MESSAGE =
  'Some session data from this device was not accepted by your organization’s server, for example because the ' +
  'session or the target that it belongs to was removed. Ask your supervisor to check whether it needs to be added or corrected.';

/** What is stored of an owed notice, with its text. */
const MESSAGES: Readonly<Record<string, string>> = {
  true: DROPPED_CLINICAL_DATA_MESSAGE,
  refused: REFUSED_CLINICAL_DATA_MESSAGE,
};

const noticeKey = (accountKey?: string): string =>
  envKey(STORAGE_KEYS.DROPPED_CLINICAL_DATA_NOTICE, accountKey);

/** `isSubmitted`: the session had been submitted already. Never rejects. */
export async function markDroppedClinicalData(isSubmitted = true): Promise<void> {
  postRefusalNoticeOnce(isSubmitted ? DROPPED_CLINICAL_DATA_MESSAGE : REFUSED_CLINICAL_DATA_MESSAGE);
  const key = noticeKey();
  let owed: string | undefined;
  try {
    await preferencesStorage.init();
    owed = preferencesStorage.getString(key);
    if (owed === 'refused' || (owed && isSubmitted)) return;
    await preferencesStorage.setStringAsync(key, isSubmitted ? 'true' : 'refused');
  } catch {
    // Only what is stored counts: the next dropped change then marks it again.
    if (!owed) await preferencesStorage.removeAsync(key).catch(() => undefined);
  }
}

/** Of the open account when none is named. What can't be read counts as owed, so that no notice is lost. */
export async function readDroppedClinicalDataFlag(accountKey?: string): Promise<boolean> {
  return (await readDroppedClinicalDataMessage(accountKey)) !== null;
}

/** The text of the notice that is owed, if any. */
export async function readDroppedClinicalDataMessage(accountKey?: string): Promise<string | null> {
  const key = noticeKey(accountKey);
  await preferencesStorage.init().catch(() => undefined);
  const known = MESSAGES[preferencesStorage.getString(key) ?? ''];
  if (known) return known;
  try {
    return MESSAGES[(await preferencesStorage.earlyGetString(key)) ?? ''] ?? null;
  } catch {
    return DROPPED_CLINICAL_DATA_MESSAGE;
  }
}

/** For the notices of several accounts at once. */
export const joinDroppedClinicalDataMessages = (messages: readonly string[]): string =>
  messages.every((message) => message === DROPPED_CLINICAL_DATA_MESSAGE)
    ? DROPPED_CLINICAL_DATA_MESSAGE
    : REFUSED_CLINICAL_DATA_MESSAGE;

/** Never rejects. */
export async function clearDroppedClinicalData(): Promise<void> {
  await preferencesStorage.removeAsync(noticeKey()).catch(() => undefined);
}
