// Keeps the key that opens the account's encrypted database. The key lies whole in secure storage; what older versions
// stored in two parts is read, repaired and completed. A change of keys that fails leaves the stored key as it was.

import { isE2eOfflineAuth } from '../../../config/e2eMode';
import type { AccountKey } from '../../../config/environmentKeys';
import { settings } from '../../../config/settings';
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  isKeySplit,
  isKeyWhole,
  readKeyLayout,
  readUnscopedGate,
  restoreKeyLayout,
  type UnscopedGate,
  writeUnscopedGate,
  writeWholeKey,
} from '../discovery/unscopedGate';
import { DisplacedKeys } from './DisplacedKeys';
import {
  FULL_KEY_BYTE_LENGTH,
  isFullLengthKey,
  keyByteLength,
  PARTIAL_KEY_BYTE_LENGTH,
  partialIfPinMatches,
  reconstructFullKey,
  splitFullKey,
} from './databaseKeyParts';
import {
  getHasPinFlag,
  getHasPinFlagStrict,
  getHasPinIdentityFlagStrict,
  hasPinIdentityKey,
  hasPinKey,
  removeHasPinIdentityFlag,
  setHasPin,
} from './hasPinFlags';
import { mirrorKeyIntoResolvedAccountSlot } from './mirrorKeyIntoResolvedAccountSlot';
import { databaseKeyUnavailableError, type OpenKeyFailureCause } from './openKeyFailure';
import { repairOldKeyLayout } from './repairOldKeyLayout';

const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, PIN_VALUE, USER_ID } = STORAGE_KEYS;

export type OpenKey = { key: string; cause: null } | { key: null; cause: OpenKeyFailureCause };

const log = logger.child('databaseKeyService');

class DatabaseKeyService {
  readonly hasPinKey = hasPinKey;
  readonly hasPinIdentityKey = hasPinIdentityKey;
  readonly setHasPin = setHasPin;
  readonly getHasPinFlag = getHasPinFlag;
  readonly getHasPinFlagStrict = getHasPinFlagStrict;
  readonly getHasPinIdentityFlagStrict = getHasPinIdentityFlagStrict;
  readonly removeHasPinIdentityFlag = removeHasPinIdentityFlag;

  private fullKey: string | null = null;
  private pin: string | null = null;
  /** One more whenever the key or the PIN in memory is replaced or forgotten. */
  private memoryChanges = 0;
  private readonly displaced = new DisplacedKeys();

  // --- Key to open with ---------------------------------------------------------------------------

  /** Never rejects. */
  async getOpenKeyOrCause(): Promise<OpenKey> {
    if (this.fullKey) return { key: this.fullKey, cause: null };
    const changesBefore = this.memoryChanges;
    const openKey = await this.readOpenKey();
    // A key that was read while another account was opened must not be taken for that account's.
    if (openKey.key && changesBefore === this.memoryChanges) this.fullKey = openKey.key;
    return openKey;
  }

  private async readOpenKey(): Promise<OpenKey> {
    if (isE2eOfflineAuth()) {
      const { partialDatabaseKey, defaultPin } = settings.e2e;
      return opened(reconstructFullKey(partialDatabaseKey, this.pin ?? defaultPin));
    }
    let stored: string | null;
    try {
      stored = await secureStorage.getStrict(DATABASE_KEY);
    } catch {
      return { key: null, cause: 'keychainUnreadable' };
    }
    if (!stored) return { key: null, cause: 'noKeyStored' };
    if (await this.isSplit()) return this.openSplitKey(stored);

    const byteLength = keyByteLength(stored);
    if (byteLength >= FULL_KEY_BYTE_LENGTH) return opened(stored);
    log.warn(
      `getOpenKey: stored key is ${byteLength} bytes with no split flag — repairing lost DATABASE_KEY_SPLIT flag`,
    );
    await this.repairSplitFlag();
    return this.completeKey(stored, 'lostSplitFlagNoPin');
  }

  async getOpenKey(): Promise<string | null> {
    return (await this.getOpenKeyOrCause()).key;
  }

  async getOpenKeyOrThrow(): Promise<string> {
    const { key, cause } = await this.getOpenKeyOrCause();
    if (key === null) throw databaseKeyUnavailableError(cause);
    return key;
  }

  /** Completes a key that is stored in parts; forgets the key opened with before. */
  setPin(pin: string): void {
    this.remember(null, pin);
  }

  setCandidateFullKey(key: string): void {
    if (!isFullLengthKey(key)) {
      throw new Error('setCandidateFullKey: candidate is not a canonical full key');
    }
    this.remember(key, null);
  }

  getCachedPin(): string | null {
    return this.pin;
  }

  hasFullKey(): boolean {
    return this.fullKey !== null;
  }

  clearMemory(): void {
    this.remember(null, null);
    this.displaced.forgetHeld();
  }

  private remember(fullKey: string | null, pin: string | null): void {
    this.fullKey = fullKey;
    this.pin = pin;
    this.memoryChanges += 1;
  }

  private completeKey(partialKey: string, causeWithoutPin: OpenKeyFailureCause): OpenKey {
    return this.pin
      ? opened(reconstructFullKey(partialKey, this.pin))
      : { key: null, cause: causeWithoutPin };
  }

  private openSplitKey(stored: string): OpenKey {
    const byteLength = keyByteLength(stored);
    log.info(
      `getOpenKey: stored key is ${byteLength} bytes (expected partial: ${PARTIAL_KEY_BYTE_LENGTH}, full: ${FULL_KEY_BYTE_LENGTH})`,
    );
    if (byteLength < FULL_KEY_BYTE_LENGTH) return this.completeKey(stored, 'splitNoPin');
    const partialKey = partialIfPinMatches(stored, this.pin);
    if (!partialKey) {
      log.warn('getOpenKey: split flag set but full-length key found and PIN check failed — returning null');
      return { key: null, cause: 'splitFullKeyPinMismatch' };
    }
    log.warn('getOpenKey: split flag set but full-length key found — repairing storage');
    // The key opens the database either way; the next read repairs what this one could not.
    secureStorage.set(DATABASE_KEY, partialKey).catch(() => undefined);
    return opened(stored);
  }

  private async repairSplitFlag(): Promise<void> {
    try {
      await secureStorage.set(DATABASE_KEY_SPLIT, 'true');
      await secureStorage.remove(DATABASE_KEY_WHOLE);
    } catch (error) {
      log.warn('getOpenKey: split-flag repair failed — will retry on next open', error);
    }
  }

  // --- Stored layout ------------------------------------------------------------------------------

  readonly isWhole = isKeyWhole;
  readonly isSplit = isKeySplit;

  async hasFullLengthKeyBehindSplitFlag(): Promise<boolean> {
    if (!(await this.isSplit())) return false;
    return keyByteLength((await secureStorage.get(DATABASE_KEY)) ?? '') >= FULL_KEY_BYTE_LENGTH;
  }

  /** Stores a whole key for the account. The key that it replaces is kept: an older file may need it. */
  async storeWhole(key: string): Promise<void> {
    const byteLength = keyByteLength(key);
    if (byteLength !== FULL_KEY_BYTE_LENGTH) {
      throw new Error(
        `storeWhole: key is ${byteLength} bytes (expected ${FULL_KEY_BYTE_LENGTH}) — refusing to persist`,
      );
    }
    const before = await readKeyLayout();
    const accountKey = isAccountKeyResolved() ? getAccountKey() : null;
    const displacedKey = accountKey && (await this.displaced.keepBefore(accountKey, key));
    try {
      await writeWholeKey(key);
    } catch (error) {
      await restoreKeyLayout(before);
      throw error;
    }
    await secureStorage.remove(PIN_VALUE).catch(() => undefined);
    await mirrorKeyIntoResolvedAccountSlot(key, 'storeWhole').catch((error: unknown) => {
      log.warn('storeWhole: could not file the key under its account', error);
    });
    this.remember(key, null);
    if (accountKey && displacedKey) this.displaced.hold(accountKey, displacedKey);
  }

  /** The name from when the key was stored in parts. For callers outside this program. */
  splitAndStore(key: string): Promise<void> {
    return this.storeWhole(key);
  }

  /** Writes the key in the form that the stored layout has, and gives what it wrote. */
  async mirrorKeyToUnscopedSlot(key: string): Promise<string> {
    const isPartial = (await this.isSplit()) && isFullLengthKey(key);
    const stored = isPartial ? splitFullKey(key).partialKeyBase64 : key;
    await secureStorage.set(DATABASE_KEY, stored);
    if (this.fullKey !== key) this.fullKey = null;
    return stored;
  }

  /** Repairs what older versions stored, with the PIN that was just typed. */
  async migrateLegacyIfNeeded(pin?: string | null): Promise<void> {
    if (await repairOldKeyLayout(pin)) this.clearMemory();
  }

  // --- Accounts -----------------------------------------------------------------------------------

  /**
   * Makes the unscoped entries describe that account. "preserve" keeps the stored user id when the account has none.
   * Never rejects.
   */
  async activateAccountKey(
    accountKey: AccountKey,
    { identity }: { identity?: 'preserve' } = {},
  ): Promise<void> {
    this.clearMemory();
    try {
      const userId = (await secureStorage.get(userIdStorageKey(accountKey)))?.trim();
      if (userId) await secureStorage.set(USER_ID, userId);
      else if (identity !== 'preserve') await secureStorage.remove(USER_ID);

      const key = await secureStorage.get(dbKeyStorageKey(accountKey));
      if (!key) return;
      if (!isFullLengthKey(key)) {
        log.warn(
          `activateAccountKey: key of ${accountKey} is ${keyByteLength(key)} bytes — not activated as whole`,
        );
        return;
      }
      await writeWholeKey(key);
      // Somebody may have read the key before while this one was being written.
      this.remember(null, null);
    } catch (error) {
      log.warn(`activateAccountKey: failed to hydrate gate for ${accountKey}`, error);
    }
  }

  /** Copies the four entries, to put them back when a change of accounts fails. */
  snapshotUnscopedGate(): Promise<UnscopedGate> {
    return readUnscopedGate();
  }

  async restoreUnscopedGate(gate: UnscopedGate): Promise<void> {
    this.clearMemory();
    await writeUnscopedGate(gate);
  }

  // --- Displaced keys -----------------------------------------------------------------------------

  /** The key that the account had before its key changed. Rejects when the keychain can't be read. */
  recallDisplacedKey(accountKey: AccountKey): Promise<string | null> {
    return this.displaced.recall(accountKey);
  }

  /** For callers outside this program. */
  peekDisplacedKey(accountKey: AccountKey): string | null {
    return this.displaced.peek(accountKey);
  }

  /** Never rejects. */
  clearDisplacedKey(accountKey?: AccountKey): Promise<void> {
    return this.displaced.clear(accountKey);
  }
}

const opened = (key: string): OpenKey => ({ key, cause: null });

export const databaseKeyService = new DatabaseKeyService();
