// Counts the unsynced work in a stored database without opening it as the account's own.

import { memoryRunner, openMemoryImage } from '../files/memoryEngine';
import type { OpenedPayload, SealKeys } from '../files/SealKeys';
import { slotStore } from '../files/slotStore';
import { countDatabaseUnsyncedWork } from './unsyncedWork';

/** "no-key": no key to open it is known now. "uncounted": it opens, but its tables cannot say. */
export type StoredSlotCount = number | null | 'no-key' | 'uncounted';

export interface CountOptions {
  /** Tells a key that does not open the slot (null) from storage or an engine that failed (thrown). */
  throwNonKeyFailures?: boolean;
}

export class StoredSlotCounter {
  constructor(private readonly keys: SealKeys) {}

  /** The count, or null when there is none: such a slot is never treated as clean. */
  async countStoredSlot(slot: string): Promise<number | null> {
    const count = await this.countStoredSlotOrNoKey(slot);
    return typeof count === 'number' ? count : null;
  }

  async countStoredSlotOrNoKey(slot: string, options: CountOptions = {}): Promise<StoredSlotCount> {
    try {
      const payload = await slotStore.readBytes(slot);
      if (!payload) return 0;
      const opened = await this.open(payload);
      if (opened === 'wrong-key') return null;
      if (!opened) return 'no-key';
      const count = await countImage(opened.image);
      return count ?? (options.throwNonKeyFailures ? 'uncounted' : null);
    } catch (error) {
      if (options.throwNonKeyFailures) throw error;
      return null;
    }
  }

  private async open(payload: Uint8Array): Promise<OpenedPayload | null | 'wrong-key'> {
    try {
      return await this.keys._openDbBytes(payload);
    } catch (error) {
      // The platform's name for a ciphertext that the key does not open.
      if ((error as Error).name === 'OperationError') return 'wrong-key';
      throw error;
    }
  }
}

async function countImage(image: Uint8Array): Promise<number | null> {
  const database = await openMemoryImage(image);
  try {
    return await countDatabaseUnsyncedWork(memoryRunner(database));
  } finally {
    database.close();
  }
}
