// Reports that go out once for each account: a preference lists the signatures that were reported already.
// Nothing here fails its caller; a list that can't be read counts as empty.

import { type PreferencesStorage, preferencesStorage } from '../../ground/storage/preferencesStorage';

const KEPT_SIGNATURES = 20;

type ReportStore = Pick<PreferencesStorage, 'earlyGetString' | 'getString' | 'setString'>;

export const databaseKeyMismatchReportedKey = (accountKey: string): string =>
  `database_key_mismatch_reported_${accountKey}`;

export const reportFlagKeys = (accountKey: string): string[] => [
  `support_copy_unsent_reported_${accountKey}`,
  databaseKeyMismatchReportedKey(accountKey),
];

/** True the first time that the signature comes up under the key. */
export async function reportOnce(store: ReportStore, key: string, signature: string): Promise<boolean> {
  const entry = signature.replaceAll(',', ';');
  const reported = await readSignatures(store, key);
  if (reported.includes(entry)) return false;
  store.setString(key, [...reported, entry].slice(-KEPT_SIGNATURES).join(','));
  return true;
}

/** Runs in the background: an account that opened may report again. */
export function clearReportFlags(accountKey: string): void {
  preferencesStorage
    .init()
    .then(() => {
      for (const key of reportFlagKeys(accountKey)) {
        if (preferencesStorage.getString(key)) preferencesStorage.remove(key);
      }
    })
    .catch(() => {
      // A list that stays only keeps one report from being repeated.
    });
}

async function readSignatures(store: ReportStore, key: string): Promise<string[]> {
  try {
    const stored = (await store.earlyGetString(key)) || store.getString(key);
    return stored ? stored.split(',') : [];
  } catch {
    return [];
  }
}
