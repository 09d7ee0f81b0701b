/*
 * Drives the database service through open, persist and close, with the host's own database
 * switched off, so that the account's data is opened in memory from browser slots and written back
 * as whole images. Each test starts from a reset page and a new window. Opening a second window
 * within a test stands for a reload: it sees only what the first one managed to store. Failures
 * are produced by making slot writes or key reads reject.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { ACCOUNT_SCHEMA, databaseImage } from '../../../tests/support/database/databaseImages';
import {
  ACCOUNT,
  type DatabaseWindow,
  openDatabaseWindow,
} from '../../../tests/support/database/databaseWindow';
import { installHostBridges } from '../../../tests/support/hostBridges';

const page = installBrowserGlobals();
const PLAIN = 'database.plain.bytes::production';
const LEGACY = 'database.plain.bytes';
const AT_REST_KEY = 'db_at_rest_key';

// Secrets are stored only where the host's keystore seals them.
const host = installHostBridges({ database: false });
afterAll(host.uninstall);

let window: DatabaseWindow;
beforeEach(async () => {
  page.reset();
  window = await openDatabaseWindow();
});

/**
 * Stores an image and names the account as the slot's owner before opening, so the service finds a
 * database that belongs to the active account.
 */
async function openOwnDatabase() {
  await window.slotStore.write(PLAIN, databaseImage());
  await window.slotStore.write(window.slotKeys.slotOwnersKey(PLAIN), [ACCOUNT]);
  await window.databaseService.initializeFromDownload();
  return window.databaseService;
}

/** Seals the slot as a run without a session key does: under the key in secure storage. */
async function sealUnderStoredKey(slot: string) {
  const { SealKeys } = await import('../files/SealKeys');
  const { payload } = await new SealKeys()._sealDbBytes(databaseImage());
  await window.slotStore.write(slot, payload);
  await window.slotStore.write(window.slotKeys.slotOwnersKey(slot), [ACCOUNT]);
}

const spyOnWrites = () => vi.spyOn(window.slotStore, 'write');

it('removes the stored key only after the image is stored under the session’s key', async () => {
  await sealUnderStoredKey(PLAIN);
  // While slot writes are refused, the stored image is still the one sealed under the stored key.
  // Deleting that key now would leave the image with nothing to open it.
  const refused = spyOnWrites().mockRejectedValue(new Error('QuotaExceeded'));
  await window.databaseService.initializeFromDownload();
  expect(await window.databaseService.persistNow()).toBe(false);
  expect(await window.secureStorage.get(AT_REST_KEY)).not.toBeNull();

  refused.mockRestore();
  expect(await window.databaseService.persistNow()).toBe(true);
  expect(await window.secureStorage.get(AT_REST_KEY)).toBeNull();
  await window.databaseService.close();
  // The check is that this open does not throw: with the stored key gone, the session's key alone
  // must open the image.
  const reloaded = await openDatabaseWindow();
  await reloaded.databaseService.initializeFromDownload({ requireOpenKey: true });
});

// Both slots are sealed under the same stored key. Persisting the open database doesn't free the
// legacy slot from it, so removing the key then would lose the legacy copy.
it('keeps the stored key while another slot needs it, and the database key while it is in use', async () => {
  await sealUnderStoredKey(LEGACY);
  await sealUnderStoredKey(PLAIN);
  await window.secureStorage.set('database_key', 'whole key');
  await window.secureStorage.set('database_key_whole', 'true');
  await window.databaseService.initializeFromDownload();
  await window.databaseService.persistNow();
  expect(await window.secureStorage.get(AT_REST_KEY)).not.toBeNull();
  expect(await window.secureStorage.get('database_key')).toBe('whole key');
});

it('does not replace a stored key that cannot be read now', async () => {
  const db = await openOwnDatabase();
  db.setSessionDatabaseKey('');
  // A read that fails is not the same as a key that is absent. Creating a new key here would
  // overwrite the one that existing images may be sealed under, so the persist has to give up
  // instead.
  vi.spyOn(window.secureStorage, 'getStrict').mockRejectedValue(new Error('keychain locked'));
  const set = vi.spyOn(window.secureStorage, 'set');
  expect(await db.persistNow()).toBe(false);
  expect(set).not.toHaveBeenCalled();
});

it('stores one snapshot for the writes of a moment, and the last state when it closes', async () => {
  const db = await openOwnDatabase();
  const write = spyOnWrites();
  // Counts only image writes to the account's slot; writes under other slot names don't matter
  // here.
  const snapshots = () => write.mock.calls.filter(([slot]) => slot === PLAIN).length;
  for (let i = 0; i < 10; i += 1) await db.executeSql('INSERT INTO note VALUES (?)', [i]);
  await vi.waitFor(() => expect(snapshots()).toBe(1));
  // Two simultaneous calls share one write, which takes the count from 1 to 2, not to 3.
  await Promise.all([db.persistNow(), db.persistNow()]);
  expect(snapshots()).toBe(2);

  // No persist is awaited after this insert, so the row reaches the slot at the latest through the
  // one that closing performs. The reload then counts 10 + 1 = 11 rows.
  await db.executeSql("INSERT INTO note VALUES ('last')");
  await db.close();
  const reloaded = (await openDatabaseWindow()).databaseService;
  await reloaded.initializeFromDownload();
  expect(await reloaded.executeSql('SELECT count(*) AS n FROM note')).toEqual([{ n: 11 }]);
});

it('says after three failures in a row that nothing is being saved, and once when it is again', async () => {
  const { onPersistFailure, onPersistRecovered } = await import('./persistNotice');
  const told: unknown[] = [];
  // Registered first on purpose: a listener that throws must neither keep the next one from being
  // told nor make the persist itself reject.
  onPersistFailure(() => {
    throw new Error('a notice that fails');
  });
  onPersistFailure((failures) => told.push(failures));
  onPersistRecovered(() => told.push('recovered'));
  const db = await openOwnDatabase();
  const refused = spyOnWrites().mockRejectedValue(new Error('disk is full'));
  for (let i = 0; i < 4; i += 1) expect(await db.persistNow()).toBe(false);
  refused.mockRestore();
  for (let i = 0; i < 2; i += 1) expect(await db.persistNow()).toBe(true);
  // Four failures give two notices, because the first two stay silent. Two successes give one
  // recovery notice, because the second finds nothing to recover from.
  expect(told).toEqual([3, 4, 'recovered']);
});

it('stores nothing for an account that another window removed', async () => {
  const db = await openOwnDatabase();
  await window.slotStore.write(
    window.slotKeys.accountRemovedAtKey(ACCOUNT),
    window.slotKeys.newRemovalMark(),
  );
  // The spy starts after the removal mark is stored, so that write isn't counted against the
  // persist.
  const write = spyOnWrites();
  expect(await db.persistNow()).toBe(false);
  expect(write).not.toHaveBeenCalled();
});

it('never stores its database in the slot of an account that became active meanwhile', async () => {
  const db = await openOwnDatabase();
  const theirs = new Uint8Array([1, 2, 3]);
  const slot = 'database.plain.bytes::qa';
  await window.slotStore.write(slot, theirs);
  await window.slotStore.write(window.slotKeys.slotOwnersKey(slot), ['qa~other']);
  // The account changes while the first one's database is still open. Closing persists once more,
  // and a slot name taken from the account active at that moment would overwrite the other
  // account's three bytes.
  window.setActiveAccount('qa', 'qa~other');
  await db.close();
  expect(await window.slotStore.readBytes(slot)).toEqual(theirs);
});

it('trims the old copy, but never over what somebody else wrote there', async () => {
  const { databaseService, slotStore } = window;
  expect(await databaseService.openLegacySlotForOldCopyPush()).toBe('absent');
  const { deriveSessionSealKey, sealImage } = await import('../files/sealedPayload');
  const { DATABASE_KEY } = await import('../../../tests/support/database/databaseWindow');
  const sealKey = await deriveSessionSealKey(DATABASE_KEY);
  const sealed = () =>
    sealImage(databaseImage({ sql: `${ACCOUNT_SCHEMA} INSERT INTO note VALUES ('a')` }), sealKey);
  await slotStore.write(LEGACY, await sealed());

  // Opens the copy anew from the slot on each call, so reading through it shows what was really
  // stored, not what an earlier copy holds in memory.
  const open = async () => {
    const copy = await databaseService.openLegacySlotForOldCopyPush();
    if (!copy || copy === 'absent') throw new Error('the old copy did not open');
    return copy;
  };
  const copy = await open();
  // The first statement is valid and the second fails, and the batch must then leave nothing
  // behind. That 'a' is still there beside 'b' below shows that its delete was undone, and that a
  // failed batch doesn't end the copy.
  await expect(
    copy.write([
      ['DELETE FROM note', []],
      ['DELETE FROM nowhere', []],
    ]),
  ).rejects.toThrow('no such table');
  await copy.write([["INSERT INTO note VALUES ('b')", []]]);
  expect(await (await open()).db.executeSql('SELECT body FROM note')).toEqual([{ body: 'a' }, { body: 'b' }]);

  // Somebody else replaces the slot while the copy is open. Writing the copy back would erase
  // their version, so it is refused, and from then on the copy refuses even an empty batch.
  await slotStore.write(LEGACY, await sealed());
  await expect(copy.write([['DELETE FROM note', []]])).rejects.toThrow('rewritten since it was opened');
  await expect(copy.write([])).rejects.toThrow('takes no more writes');
  const late = await open();
  // This copy is freshly opened and its slot untouched, so the changed session key alone is the
  // reason for the refusal.
  databaseService.setSessionDatabaseKey('another');
  await expect(late.write([])).rejects.toThrow("no longer this session's");
});
