// Reads collected data so that no data point is missing: a read during which one was recorded is done again.
import {
  awaitDataCollectionWrites,
  startedDataCollectionWrites,
} from '../../services/observations/persistence/dataCollectionWrites';

/** Stops as soon as the answer is no longer wanted. */
export async function readSettledData<T>(isWanted: () => boolean, read: () => Promise<T>): Promise<T> {
  for (;;) {
    const started = startedDataCollectionWrites();
    await awaitDataCollectionWrites();
    const result = await read();
    if (!isWanted() || started === startedDataCollectionWrites()) return result;
  }
}
