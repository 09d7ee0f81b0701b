// The device's asynchronous store of strings under string keys. It outlives the app's restarts and is shared by
// all windows. Most state belongs in `preferencesStorage`, which adds a prefix and a copy in memory.

export const deviceStorage = {
  async getAllKeys(): Promise<string[]> {
    const storage = localStore();
    return Array.from({ length: storage.length }, (_, index) => storage.key(index)).filter(
      (key) => key !== null,
    );
  },

  async getItem(key: string): Promise<string | null> {
    return localStore().getItem(key);
  },

  async multiGet(keys: readonly string[]): Promise<[key: string, value: string | null][]> {
    const storage = localStore();
    return keys.map((key) => [key, storage.getItem(key)]);
  },

  async setItem(key: string, value: string): Promise<void> {
    localStore().setItem(key, value);
  },

  /** All pairs or none: when the store refuses one, those already written get their old values back. */
  async multiSet(entries: readonly (readonly [key: string, value: string])[]): Promise<void> {
    const storage = localStore();
    const previous = entries.map(([key]) => [key, storage.getItem(key)] as const);
    try {
      for (const [key, value] of entries) storage.setItem(key, value);
    } catch (error) {
      for (const [key] of previous) storage.removeItem(key);
      for (const [key, value] of previous) if (value !== null) storage.setItem(key, value);
      throw error;
    }
  },

  async removeItem(key: string): Promise<void> {
    localStore().removeItem(key);
  },

  async multiRemove(keys: readonly string[]): Promise<void> {
    const storage = localStore();
    for (const key of keys) storage.removeItem(key);
  },
};

function localStore(): Storage {
  if (!globalThis.localStorage) throw new Error('local storage is unavailable');
  return globalThis.localStorage;
}
