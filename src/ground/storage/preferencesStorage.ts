// Non-secret device state: strings under one prefix, mirrored in memory so that ordinary reads are synchronous and
// can be made while a screen renders. A value written in this run always wins over what the store held at start.
import { singleFlight } from '../../shared/calls/singleFlight';
import { errorMessage } from '../logger/errorMessage';
import { logger } from '../logger/logger';
import { BREADCRUMB_ONLY } from '../logger/logRecord';
import { deviceStorage } from './deviceStorage';

const PREFIX = '@brevanvima:';
const STORAGE_FULL_PATTERN = /out of space|no space left|disk is full|ENOSPC/i;

const log = logger.child('PreferencesStorage');

export class PreferencesStorage {
  private readonly cache = new Map<string, string>();
  /** Keys written or removed in this run: hydration never brings back their stored value. */
  private readonly touched = new Set<string>();
  private hydrated = false;
  private readonly hydrate = singleFlight(() => this.readStore());

  /** Fills the copy in memory. Never rejects: after a failure the next caller tries again. */
  async init(): Promise<void> {
    if (!this.hydrated) await this.hydrate();
  }

  getString(key: string): string | undefined {
    return this.cache.get(key);
  }

  getBoolean(key: string): boolean {
    return this.cache.get(key) === 'true';
  }

  getNumber(key: string): number | undefined {
    const value = this.cache.get(key);
    if (value === undefined) return undefined;
    const number = Number(value);
    return Number.isNaN(number) ? undefined : number;
  }

  getObject<T = unknown>(key: string): T | undefined {
    const value = this.cache.get(key);
    if (!value) return undefined;
    try {
      return JSON.parse(value) as T;
    } catch (error) {
      log.warn('getObject: failed to parse stored JSON for', key, error);
      return undefined;
    }
  }

  getAllKeys(): string[] {
    return [...this.cache.keys()];
  }

  setString(key: string, value: string): void {
    this.writeInBackground('setString failed for', key, value);
  }

  setBoolean(key: string, value: boolean): void {
    this.writeInBackground('setBoolean failed for', key, String(value));
  }

  setNumber(key: string, value: number): void {
    this.writeInBackground('setNumber failed for', key, String(value));
  }

  setObject(key: string, value: unknown): void {
    this.setObjectAsync(key, value).catch((error: unknown) => {
      const isFull = STORAGE_FULL_PATTERN.test(errorMessage(error, ''));
      log.warn('setObject failed for', key, error, ...(isFull ? [BREADCRUMB_ONLY] : []));
    });
  }

  async setStringAsync(key: string, value: string): Promise<void> {
    this.remember(key, value);
    await deviceStorage.setItem(PREFIX + key, value);
  }

  async setObjectAsync(key: string, value: unknown): Promise<void> {
    await this.setStringAsync(key, JSON.stringify(value));
  }

  async setManyStringsAsync(entries: readonly (readonly [key: string, value: string])[]): Promise<void> {
    if (entries.length === 0) return;
    for (const [key, value] of entries) this.remember(key, value);
    await deviceStorage.multiSet(entries.map(([key, value]) => [PREFIX + key, value]));
  }

  remove(key: string): void {
    this.removeAsync(key).catch((error: unknown) => log.warn('remove failed for', key, error));
  }

  async removeAsync(key: string): Promise<void> {
    this.forget(key);
    await deviceStorage.removeItem(PREFIX + key);
  }

  /** Removes what the copy in memory knows; a failure of the store is of no interest to anyone. */
  clearAll(): void {
    const keys = this.getAllKeys();
    for (const key of keys) this.forget(key);
    deviceStorage.multiRemove(keys.map((key) => PREFIX + key)).catch(() => undefined);
  }

  /** Reads the store itself: for start-up before `init`, and for values that another window may have written. */
  earlyGetString(key: string): Promise<string | null> {
    return deviceStorage.getItem(PREFIX + key);
  }

  async earlyGetAllKeys(): Promise<string[]> {
    return (await listStoredKeys()).map(preferenceKey);
  }

  /** For callers outside this program. */
  async isFreshInstall(): Promise<boolean> {
    return (await deviceStorage.getAllKeys()).length === 0;
  }

  private async readStore(): Promise<void> {
    try {
      const storedKeys = await listStoredKeys();
      const pairs = storedKeys.length > 0 ? await deviceStorage.multiGet(storedKeys) : [];
      for (const [storedKey, value] of pairs) {
        const key = preferenceKey(storedKey);
        if (value !== null && !this.touched.has(key)) this.cache.set(key, value);
      }
      this.hydrated = true;
    } catch (error) {
      log.warn('init failed; cache left unhydrated, next caller retries', error);
    }
  }

  private writeInBackground(failure: string, key: string, value: string): void {
    this.setStringAsync(key, value).catch((error: unknown) => log.warn(failure, key, error));
  }

  private remember(key: string, value: string): void {
    this.cache.set(key, value);
    this.touched.add(key);
  }

  private forget(key: string): void {
    this.cache.delete(key);
    this.touched.add(key);
  }
}

async function listStoredKeys(): Promise<string[]> {
  return (await deviceStorage.getAllKeys()).filter((key) => key.startsWith(PREFIX));
}

function preferenceKey(storedKey: string): string {
  return storedKey.slice(PREFIX.length);
}

export const preferencesStorage = new PreferencesStorage();
