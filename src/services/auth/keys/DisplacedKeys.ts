// Keeps the key that an account had before its key changed: a file that was put aside is still encrypted with it. An
// account keeps its oldest displaced key until that is cleared.
import type { AccountKey } from '../../../config/environmentKeys';
import {
  dbKeyStorageKey,
  displacedKeyRetiredPrefKey,
  displacedKeyStorageKey,
} from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { isFullLengthKey } from './databaseKeyParts';

const RETIRED = '1';

const log = logger.child('databaseKeyService');

export class DisplacedKeys {
  private held: { accountKey: AccountKey; key: string } | null = null;
  private readonly retiring = new Map<AccountKey, Promise<void>>();
  /** Neither removed nor blanked: ignored for the rest of the run. */
  private readonly retiredWithoutRemoval = new Set<AccountKey>();

  peek(accountKey: AccountKey): string | null {
    return this.held?.accountKey === accountKey ? this.held.key : null;
  }

  forgetHeld(): void {
    this.held = null;
  }

  hold(accountKey: AccountKey, key: string): void {
    this.held = { accountKey, key };
  }

  /** Rejects when the keychain can't be read. */
  async recall(accountKey: AccountKey): Promise<string | null> {
    await this.retiring.get(accountKey);
    if (this.peek(accountKey) === null && !this.retiredWithoutRemoval.has(accountKey)) {
      const stored = await secureStorage.getStrict(displacedKeyStorageKey(accountKey));
      if (isFullLengthKey(stored)) {
        const isRetired = preferencesStorage.getString(displacedKeyRetiredPrefKey(accountKey)) === RETIRED;
        if (isRetired) await this.retire(accountKey);
        else this.hold(accountKey, stored);
      }
    }
    return this.peek(accountKey);
  }

  /** To be called before the account gets another key. Gives the key that it displaces, once that is safe at rest. */
  async keepBefore(accountKey: AccountKey, newKey: string): Promise<string | null> {
    let previousKey: string | null;
    let keptKey: string | null;
    try {
      previousKey = await secureStorage.getStrict(dbKeyStorageKey(accountKey));
      keptKey = await this.recall(accountKey);
    } catch (error) {
      log.warn('storeWhole: could not read the account’s current key — refusing to overwrite it', error);
      throw error;
    }
    if (!isFullLengthKey(previousKey) || previousKey === newKey || keptKey) return null;
    try {
      await this.persist(accountKey, previousKey);
    } catch (error) {
      log.note('storeWhole: could not keep the displaced key at rest — refusing to overwrite it', error);
      throw error;
    }
    return previousKey;
  }

  private async persist(accountKey: AccountKey, key: string): Promise<void> {
    await preferencesStorage.removeAsync(displacedKeyRetiredPrefKey(accountKey));
    await secureStorage.set(displacedKeyStorageKey(accountKey), key);
    this.retiredWithoutRemoval.delete(accountKey);
  }

  /** Without an account, the one whose key is held in memory. Never rejects. */
  async clear(accountKey = this.held?.accountKey): Promise<void> {
    if (!accountKey) return;
    if (this.held?.accountKey === accountKey) this.held = null;
    const retirement = this.retire(accountKey);
    this.retiring.set(accountKey, retirement);
    await retirement;
    if (this.retiring.get(accountKey) === retirement) this.retiring.delete(accountKey);
  }

  private async retire(accountKey: AccountKey): Promise<void> {
    const storageKey = displacedKeyStorageKey(accountKey);
    const retiredKey = displacedKeyRetiredPrefKey(accountKey);
    try {
      await secureStorage.remove(storageKey).catch(() => secureStorage.set(storageKey, ''));
      this.retiredWithoutRemoval.delete(accountKey);
      await preferencesStorage.removeAsync(retiredKey).catch(() => undefined);
    } catch {
      this.retiredWithoutRemoval.add(accountKey);
      await this.markRetired(retiredKey);
    }
  }

  private async markRetired(retiredKey: string): Promise<void> {
    try {
      await preferencesStorage.setStringAsync(retiredKey, RETIRED);
      log.note('could not remove the displaced key at rest — marked retired instead');
    } catch (error) {
      log.error(
        'could not retire the displaced key at rest, nor mark it retired — it is ignored for this run only',
        error,
      );
    }
  }
}
