// Tells a downloaded image that was cut short from one whose key does not fit, before anybody deletes anything.
import { logger } from '../../ground/logger/logger';
import { isWholeImageSize } from './serverImage';
import { activeBlobSlot, INITIAL_BLOB_KEY } from './slotKeys';
import { slotStore } from './slotStore';

const log = logger.child('DatabaseService.web');

export async function isDownloadedDatabaseCorrupted(): Promise<boolean> {
  try {
    const stored = [await slotStore.read(activeBlobSlot()), await slotStore.read(INITIAL_BLOB_KEY)];
    const images = stored.filter((value) => value instanceof Uint8Array);
    const image = images.find(({ length }) => length > 0) ?? images[0];
    if (!image || isWholeImageSize(image.length)) return false;
    log.warn(
      `isDownloadedDatabaseCorrupted: bad blob size ${image.length} (not a multiple of 4096) — corrupted`,
    );
    return true;
  } catch (error) {
    log.warn('isDownloadedDatabaseCorrupted: inspection failed, assuming wrong key:', error);
    return false;
  }
}
