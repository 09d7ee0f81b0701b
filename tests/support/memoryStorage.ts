// Local storage in memory. `failWith` makes every write fail from then on, as a full or broken disk does.

export interface MemoryStorage extends Storage {
  failWith(error: Error | null): void;
}

export function createMemoryStorage(): MemoryStorage {
  const items = new Map<string, string>();
  let failure: Error | null = null;
  return {
    get length() {
      return items.size;
    },
    key: (index) => [...items.keys()][index] ?? null,
    getItem: (key) => items.get(String(key)) ?? null,
    setItem(key, value) {
      if (failure) throw failure;
      items.set(String(key), String(value));
    },
    removeItem(key) {
      items.delete(String(key));
    },
    clear() {
      items.clear();
    },
    failWith(error) {
      failure = error;
    },
  };
}
