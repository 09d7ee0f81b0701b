// Which key seals and opens the in-memory database's image: one derived from the session database key, which is
// never stored, or a random one kept in secure storage while no session key is set.

import { dbKeyStorageKey, STORAGE_KEYS } from '../../config/storageKeys';
import { getEnvironmentName } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { secureStorage } from '../../ground/storage/secureStorage';
import {
  deriveSessionSealKey,
  isPlainSqlite,
  isSealedPayload,
  type SealedDbPayload,
  sealImage,
  unsealImage,
} from './sealedPayload';
import { activePlainSlot, PLAIN_DB_KEY } from './slotKeys';
import { slotStore } from './slotStore';

const STORED_KEY_BYTES = 32;

const log = logger.child('DatabaseService.web');

export interface OpenedPayload {
  image: Uint8Array;
  /** Stored plain, or sealed under a key that is no longer the sealing key. */
  needsSeal: boolean;
}

export interface SealedImage {
  payload: SealedDbPayload;
  /** The session database key that the sealing key came from; null for the stored key. */
  sessionDbKey: string | null;
}

export class SealKeys {
  sessionDbKey: string | null = null;
  /** The sealing key, made once per session key. */
  private atRestKeyPromise: Promise<CryptoKey> | null = null;
  private owesLegacyPurge = false;

  /** True when the key changed to another one, so that an open database wants to be sealed again. */
  setSessionDatabaseKey(key: string): boolean {
    const next = key || null;
    if (next === this.sessionDbKey) return false;
    this.sessionDbKey = next;
    this.atRestKeyPromise = null;
    return next !== null;
  }

  async _sealDbBytes(image: Uint8Array): Promise<SealedImage> {
    const { sessionDbKey } = this;
    return { payload: await sealImage(image, await this._getAtRestKey()), sessionDbKey };
  }

  /** Null when no key is available; fails when no available key opens the payload. */
  async _openDbBytes(payload: Uint8Array): Promise<OpenedPayload | null> {
    if (isPlainSqlite(payload)) return { image: payload, needsSeal: true };
    if (!isSealedPayload(payload)) throw new Error('persisted DB payload has an unknown format');
    const candidates: CryptoKey[] = [];
    if (this.sessionDbKey || this.atRestKeyPromise) candidates.push(await this._getAtRestKey());
    const stored = await secureStorage.get(STORAGE_KEYS.DB_AT_REST_KEY);
    if (stored) candidates.push(await importStoredKey(stored));

    let firstError: unknown;
    for (const [index, key] of candidates.entries()) {
      try {
        const image = await unsealImage(payload, key);
        if (index > 0) {
          log.info(
            'opened payload sealed under the legacy stored key — re-sealing with the session-derived key',
          );
        }
        return { image, needsSeal: index > 0 };
      } catch (error) {
        firstError ??= error;
      }
    }
    if (firstError) throw firstError;
    return null;
  }

  /** The secrets of the older layout go only after the image is stored under the session-derived key. */
  oweLegacyPurge(): void {
    this.owesLegacyPurge = true;
  }

  async purgeOwedLegacySecrets(stored: SealedImage): Promise<void> {
    if (!this.owesLegacyPurge || !stored.sessionDbKey || stored.sessionDbKey !== this.sessionDbKey) return;
    this.owesLegacyPurge = false;
    await this._purgeLegacyAtRestSecrets();
  }

  private _getAtRestKey(): Promise<CryptoKey> {
    const making = this.atRestKeyPromise;
    if (making) return making;
    const made = this.sessionDbKey ? deriveSessionSealKey(this.sessionDbKey) : storedAtRestKey();
    this.atRestKeyPromise = made;
    made.catch(() => {
      if (this.atRestKeyPromise === made) this.atRestKeyPromise = null;
    });
    return made;
  }

  private async _purgeLegacyAtRestSecrets(): Promise<void> {
    try {
      if (!(await opensAnotherSlot())) await secureStorage.remove(STORAGE_KEYS.DB_AT_REST_KEY);
      if (!(await isDatabaseKeyKept())) {
        await secureStorage.remove(STORAGE_KEYS.DATABASE_KEY);
        await secureStorage.remove(dbKeyStorageKey(getEnvironmentName()));
      }
      log.info('purged legacy at-rest DB secrets (sealing key now session-derived)');
    } catch (error) {
      log.warn('failed to purge legacy at-rest DB secrets', error);
    }
  }
}

/** In either layout of the key service, the stored database key is the one in use. */
async function isDatabaseKeyKept(): Promise<boolean> {
  const flags = [STORAGE_KEYS.DATABASE_KEY_SPLIT, STORAGE_KEYS.DATABASE_KEY_WHOLE];
  const values = await Promise.all(flags.map((flag) => secureStorage.getStrict(flag)));
  return values.includes('true');
}

/** The stored key serves every slot of the installation: another one may still be sealed under it. */
async function opensAnotherSlot(): Promise<boolean> {
  const stored = await secureStorage.getStrict(STORAGE_KEYS.DB_AT_REST_KEY);
  if (!stored) return false;
  const key = await importStoredKey(stored);
  for (const slot of await slotStore.keys()) {
    if (!slot.startsWith(PLAIN_DB_KEY) || slot === activePlainSlot()) continue;
    const payload = await slotStore.readBytes(slot);
    if (!payload || !isSealedPayload(payload)) continue;
    const opens = await unsealImage(payload, key).then(
      () => true,
      () => false,
    );
    if (opens) return true;
  }
  return false;
}

/** Read strictly: an unreadable key taken for a missing one would be replaced, and its payloads lost. */
async function storedAtRestKey(): Promise<CryptoKey> {
  const stored = await secureStorage.getStrict(STORAGE_KEYS.DB_AT_REST_KEY);
  if (stored) return importStoredKey(stored);
  const bytes = crypto.getRandomValues(new Uint8Array(STORED_KEY_BYTES));
  const text = btoa(String.fromCharCode(...bytes));
  await secureStorage.set(STORAGE_KEYS.DB_AT_REST_KEY, text);
  log.info('generated new stored at-rest DB sealing key (no session key)');
  return importStoredKey(text);
}

function importStoredKey(text: string): Promise<CryptoKey> {
  const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
  return crypto.subtle.importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt']);
}
