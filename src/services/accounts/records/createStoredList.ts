// A list in the preferences that several windows change: each change reads the stored list afresh, one after another in
// this window and under a named lock between windows. An empty list is removed.

import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import { withCrossWindowLock } from './accountMarks';

export interface StoredListOptions<Item> {
  key: string;
  lock: string;
  /** Refuses to change the list where windows cannot be serialised. */
  required?: boolean;
  /** A change starts from an empty list when storage cannot be read, instead of failing. */
  changesUnreadable?: boolean;
  /** Null drops what cannot be understood. */
  parseItem(item: unknown): Item | null;
  afterWrite?(): void;
}

export interface StoredList<Item> {
  /** Rejects when storage cannot be read; a list that does not parse is empty. */
  read(): Promise<Item[]>;
  /** Writes only what differs, and gives the new list. */
  change(
    edit: (list: readonly Item[]) => readonly Item[] | Promise<readonly Item[]>,
  ): Promise<readonly Item[]>;
  /** Runs the work between two changes; it must not change the list itself. */
  exclusively<T>(work: () => Promise<T>): Promise<T>;
}

export function createStoredList<Item>(options: StoredListOptions<Item>): StoredList<Item> {
  const { key, lock, required = false, changesUnreadable = false, parseItem, afterWrite } = options;
  const oneAfterAnother = createSerialQueue();

  const read = async () => {
    const items = parseList(await preferencesStorage.earlyGetString(key));
    return items.map(parseItem).filter((item): item is Item => item !== null);
  };
  const write = async (list: readonly Item[]) => {
    if (list.length > 0) await preferencesStorage.setObjectAsync(key, list);
    else await preferencesStorage.removeAsync(key);
    afterWrite?.();
  };
  const exclusively = <T>(work: () => Promise<T>) =>
    oneAfterAnother(() => withCrossWindowLock(lock, work, { required }));

  return {
    read,
    exclusively,
    change: (edit) =>
      exclusively(async () => {
        const list = await (changesUnreadable ? read().catch(() => []) : read());
        const changed = await edit(list);
        if (JSON.stringify(changed) !== JSON.stringify(list)) await write(changed);
        return changed;
      }),
  };
}

function parseList(text: string | null): unknown[] {
  if (!text) return [];
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
