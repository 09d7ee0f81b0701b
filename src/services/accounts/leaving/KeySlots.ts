// The open account's key as it was before the sign-out of the identity service removed it. It goes back when the
// database that it opens stays on the device.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';

const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, HAS_COMPLETED_INITIAL_SYNC } = STORAGE_KEYS;
const SLOTS = [DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE];

const log = logger.child('AuthStore');

/**
 * Order of use: `read` before the sign-out of the identity service, then `restore` when the
 * database stays. Reading later would find the slots already emptied, and there would be nothing
 * to put back.
 */
export class KeySlots {
  private constructor(
    private readonly values: ReadonlyMap<string, string | null>,
    private readonly hasCompletedSync: string | null,
  ) {}

  static async read(): Promise<KeySlots> {
    // An empty slot is kept as null, which `restore` skips instead of writing.
    const values = new Map<string, string | null>();
    for (const key of SLOTS) values.set(key, await secureStorage.get(key));
    // Falls back to the synchronous read when the early one rejects; a missing value becomes null.
    const completed = await preferencesStorage
      .earlyGetString(HAS_COMPLETED_INITIAL_SYNC)
      .catch(() => preferencesStorage.getString(HAS_COMPLETED_INITIAL_SYNC) ?? null);
    return new KeySlots(values, completed);
  }

  /** Never rejects, as `remove`. */
  async restore(occasion: string): Promise<void> {
    for (const [key, value] of this.values) {
      if (value === null) continue;
      // Each slot fails by itself, so one that can't be written doesn't keep the others from
      // coming back.
      await secureStorage.set(key, value).catch((error: unknown) => {
        log.warn(`logout: restoring ${key} ${occasion} failed`, error);
      });
    }
  }

  /**
   * Can reject, unlike `restore`. Writes nothing when no completed first sync was noted.
   */
  async restoreCompletion(): Promise<void> {
    if (!this.hasCompletedSync) return;
    await preferencesStorage.setStringAsync(HAS_COMPLETED_INITIAL_SYNC, this.hasCompletedSync);
  }

  async remove(): Promise<void> {
    // Empties the slots whatever was read from them.
    for (const key of SLOTS) await secureStorage.remove(key).catch(() => undefined);
  }
}
