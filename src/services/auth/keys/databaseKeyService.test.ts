import '../../../../tests/support/installedBrowserGlobals';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { dbKeyStorageKey, displacedKeyStorageKey } from '../../../config/storageKeys';
import { clearActiveAccount, setActiveAccount } from '../../../ground/environment/environments';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { databaseKeyService } from './databaseKeyService';
import { openKeyCauseOf, withOpenKeyCause } from './openKeyFailure';

const ACCOUNT = 'production~jane';
const OWN_SLOT = dbKeyStorageKey(ACCOUNT);
const DISPLACED = displacedKeyStorageKey(ACCOUNT);
/**
 * The seed fills 32 bytes and the end is appended as text: keyOf(1) has 36 bytes and PIN 1234,
 * while keyOf(1, '') has just the 32 of a partial key.
 */
const keyOf = (seed: number, end = '1234') =>
  Buffer.concat([Buffer.alloc(32, seed), Buffer.from(end)]).toString('base64');
const PARTIAL = keyOf(1, '');
const FULL = keyOf(1);

const host = installHostBridges({ database: false });
beforeEach(() => {
  page.reset();
  host.keystore.state = 'available';
  databaseKeyService.clearMemory();
  setActiveAccount('production', ACCOUNT);
});

const store = (entries: Record<string, string>) =>
  Promise.all(Object.entries(entries).map(([key, value]) => secureStorage.set(key, value)));
/**
 * Leaves out the user id, so that toEqual can compare the three key entries exactly.
 */
const gate = async () => {
  const { key, split, whole } = await databaseKeyService.snapshotUnscopedGate();
  return { key, split, whole };
};

describe('the key to open with', () => {
  const split = { database_key_split: 'true' };

  // The last column is a key or a cause, since one of the two is null in an answer. A key of 32 +
  // 8 = 40 bytes opens as it stands, because without the split flag any length from 36 up counts
  // as whole.
  it.each<[string, Record<string, string>, string | null, string]>([
    ['nothing stored', {}, null, 'noKeyStored'],
    ['a whole key', { database_key: FULL }, null, FULL],
    ['a key of another length', { database_key: keyOf(1, '12345678') }, null, keyOf(1, '12345678')],
    ['a split key and its PIN', { database_key: PARTIAL, ...split }, '1234', FULL],
    ['a split key alone', { database_key: PARTIAL, ...split }, null, 'splitNoPin'],
    ['a whole key behind the split flag', { database_key: FULL, ...split }, '1234', FULL],
    ['the same with another PIN', { database_key: FULL, ...split }, '9999', 'splitFullKeyPinMismatch'],
    ['a split key that lost its flag', { database_key: PARTIAL }, null, 'lostSplitFlagNoPin'],
  ])('comes from %s', async (_case, entries, pin, expected) => {
    await store(entries);
    if (pin) databaseKeyService.setPin(pin);
    const { key, cause } = await databaseKeyService.getOpenKeyOrCause();
    expect(key ?? cause).toBe(expected);
  });

  it('repairs on the way what older versions left', async () => {
    await store({ database_key: PARTIAL, database_key_whole: 'true' });
    await databaseKeyService.getOpenKey();
    expect(await gate()).toEqual({ key: PARTIAL, split: 'true', whole: null });

    // The split flag from the first half is still set, so this is a whole key behind it. PIN 1234
    // matches its last four bytes, and the partial key is written back.
    await store({ database_key: FULL });
    databaseKeyService.setPin('1234');
    await databaseKeyService.getOpenKey();
    // getOpenKey doesn't wait for that write, hence the polling.
    await vi.waitFor(async () => expect(await gate()).toMatchObject({ key: PARTIAL, split: 'true' }));
  });

  // An unreadable keychain must not be reported as noKeyStored, or a caller could take an existing
  // key for absent.
  it('is not missing while the keystore is away', async () => {
    await store({ database_key: FULL });
    host.keystore.state = 'locked';
    const failure = await databaseKeyService.getOpenKeyOrThrow().catch((error: Error) => error);
    expect(failure).toHaveProperty('message', 'DATABASE_KEY_UNAVAILABLE (keychainUnreadable)');
    expect(openKeyCauseOf(withOpenKeyCause(new Error('open failed'), failure))).toBe('keychainUnreadable');
  });
});

describe('storing a new key', () => {
  it('keeps the oldest key that the account had', async () => {
    for (const seed of [1, 2, 3]) await databaseKeyService.storeWhole(keyOf(seed));
    expect(await gate()).toEqual({ key: keyOf(3), split: null, whole: 'true' });
    expect(await secureStorage.get(OWN_SLOT)).toBe(keyOf(3));
    // Drops the copy held in memory, so that the recall has to find the key at rest. Storing key 3
    // didn't replace key 1 there with key 2.
    databaseKeyService.clearMemory();
    expect(await databaseKeyService.recallDisplacedKey(ACCOUNT)).toBe(keyOf(1));

    await databaseKeyService.clearDisplacedKey(ACCOUNT);
    expect(await databaseKeyService.recallDisplacedKey(ACCOUNT)).toBeNull();
  });

  // The failures come at three depths: before anything is read, before the gate is touched, and
  // midway through writing it, where the earlier layout has to be put back.
  it.each([
    ['a key of the wrong length', keyOf(2, '123'), null],
    ['a displaced key that can’t be kept', keyOf(2), DISPLACED],
    ['a gate that can’t be written whole', keyOf(2), 'database_key_whole'],
  ])('changes nothing after %s', async (_case, key, unwritable) => {
    await store({ database_key: PARTIAL, database_key_split: 'true', [OWN_SLOT]: FULL });
    // Bound before the spy is installed; otherwise the mock would call itself.
    const set = secureStorage.set.bind(secureStorage);
    const write = vi.spyOn(secureStorage, 'set').mockImplementation(async (name, value) => {
      if (name === unwritable) throw new Error('disk full');
      await set(name, value);
    });
    await expect(databaseKeyService.storeWhole(key)).rejects.toThrow();
    write.mockRestore();
    expect(await gate()).toEqual({ key: PARTIAL, split: 'true', whole: null });
    expect(await secureStorage.get(OWN_SLOT)).toBe(FULL);
  });

  it('drops a key of the environment that would hide it while no account is known', async () => {
    clearActiveAccount();
    await store({ database_key_production: FULL });
    await databaseKeyService.storeWhole(keyOf(2));
    expect(await secureStorage.get('database_key_production')).toBeNull();
    expect(await gate()).toMatchObject({ key: keyOf(2) });
  });
});

describe('changing to another account', () => {
  it('forgets the key that was being read for the one before', async () => {
    await store({ database_key: keyOf(7), [OWN_SLOT]: FULL });
    // Not awaited, so the change of account overtakes this read. Its result, keyOf(7), may be
    // returned but must not stay in memory.
    const readBefore = databaseKeyService.getOpenKey();
    const change = databaseKeyService.activateAccountKey(ACCOUNT);
    await Promise.all([readBefore, databaseKeyService.getOpenKey(), change]);
    expect(await databaseKeyService.getOpenKey()).toBe(FULL);
  });

  it('takes its person and its key', async () => {
    await store({ [OWN_SLOT]: FULL, [`user_id_${ACCOUNT}`]: 'jane-id', database_key_split: 'true' });
    await databaseKeyService.activateAccountKey(ACCOUNT);
    expect(await databaseKeyService.snapshotUnscopedGate()).toEqual({
      key: FULL,
      split: null,
      whole: 'true',
      userId: 'jane-id',
    });
  });

  it('leaves the key in use alone when the account’s own is damaged', async () => {
    // The account's own key has 32 bytes, so activation stops before the gate is written. It has
    // no user id either, and without "preserve" the old one would be removed.
    await store({ database_key: keyOf(7), [OWN_SLOT]: PARTIAL, user_id: 'old' });
    await databaseKeyService.activateAccountKey(ACCOUNT, { identity: 'preserve' });
    expect(await databaseKeyService.snapshotUnscopedGate()).toMatchObject({ key: keyOf(7), userId: 'old' });
  });
});
