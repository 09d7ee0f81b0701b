// The key-value store over IndexedDB that keeps database images between runs of a browser window, with the
// records of whose they are.
import { createStore, del, get, keys, set } from 'idb-keyval';

export type SlotValue = Uint8Array | string[] | string;

const store = createStore('brevan-vima-databases', 'slots');

export const slotStore = {
  /** Whatever is stored under the key, undefined when nothing is. */
  read: (key: string): Promise<unknown> => get(key, store),

  write: (key: string, value: SlotValue): Promise<void> => set(key, value, store),

  remove: (key: string): Promise<void> => del(key, store),

  keys: (): Promise<string[]> => keys<string>(store),

  /** The bytes of a slot, or null when it holds none. */
  async readBytes(slot: string): Promise<Uint8Array | null> {
    const value = await get(slot, store);
    return value instanceof Uint8Array && value.length > 0 ? value : null;
  },
};
