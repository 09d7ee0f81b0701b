// The time up to which the account's local rows follow the server's. It moves forward only; what asks for
// everything again writes the floor itself.

import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';

/** Stands for the whole months window. */
export const PULL_WATERMARK_FLOOR = '2000-01-01T00:00:00.000Z';

const log = logger.child('Sync');

export function readGlobalWatermark(): string | null {
  return preferencesStorage.getString(envKey(STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP)) ?? null;
}

/** Watermarks are UTC texts of one form: the order of the texts is the order of the times. */
export async function saveGlobalWatermark(iso: string): Promise<void> {
  const current = readGlobalWatermark();
  if (current !== null && iso < current) {
    log.info(`ignoring backwards global watermark write ${iso} (current ${current})`);
    return;
  }
  await preferencesStorage.setStringAsync(envKey(STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP), iso);
}

/** Makes the next pull ask for the whole window. */
export async function resetGlobalWatermark(): Promise<void> {
  await preferencesStorage.setStringAsync(
    envKey(STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP),
    PULL_WATERMARK_FLOOR,
  );
}
