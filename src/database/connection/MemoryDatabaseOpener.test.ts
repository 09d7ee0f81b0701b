/*
 * Checks how an in-memory database is opened from what the browser's slots hold: a downloaded
 * image, the account's own sealed image, or one in the older slot. Each test first writes bytes
 * and their owners into a slot, then opens, then looks at both the outcome and whether the slot is
 * still filled. Most of the cases are refusals, where the stored bytes have to survive and no
 * database may be left open.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { ACCOUNT_SCHEMA, databaseImage } from '../../../tests/support/database/databaseImages';
import {
  ACCOUNT,
  DATABASE_KEY,
  type DatabaseWindow,
  openDatabaseWindow,
} from '../../../tests/support/database/databaseWindow';

const page = installBrowserGlobals();
const PLAIN = 'database.plain.bytes::production';
const BLOB = 'initial-sync.encrypted.db::production';
const LEGACY = 'database.plain.bytes';

const image = (extra = '') => databaseImage({ sql: ACCOUNT_SCHEMA + extra });
/**
 * The row in `__pending_changes` is what makes the image hold unsynced work; the note only serves
 * to recognise which image was opened.
 */
const withWork = (body: string) =>
  image(`INSERT INTO note VALUES ('${body}'); INSERT INTO __pending_changes (id) VALUES ('pc-1');`);

let window: DatabaseWindow;
beforeEach(async () => {
  page.reset();
  window = await openDatabaseWindow();
});

/**
 * A slot has its owners stored under a separate key. Both are written, so that a test can also
 * hand the slot to a different account.
 */
const own = async (slot: string, bytes: Uint8Array, owners = [ACCOUNT]) => {
  await window.slotStore.write(slot, bytes);
  await window.slotStore.write(window.slotKeys.slotOwnersKey(slot), owners);
};
/** Stored as an earlier run of the window left it, under the given session key. */
const seal = async (bytes: Uint8Array, sessionKey = DATABASE_KEY) => {
  const { deriveSessionSealKey, sealImage } = await import('../files/sealedPayload');
  return sealImage(bytes, await deriveSessionSealKey(sessionKey));
};
const notes = async () =>
  (await window.databaseService.executeSql<{ body: string }>('SELECT body FROM note')).map(
    ({ body }) => body,
  );
const held = async (slot: string) => (await window.slotStore.readBytes(slot)) !== null;

describe('a downloaded image', () => {
  it('is decrypted, sealed in the place of the account’s slot, and then dropped', async () => {
    await own(
      BLOB,
      databaseImage({ key: 'server key', sql: `${ACCOUNT_SCHEMA} INSERT INTO note VALUES ('new')` }),
    );
    // An outdated key under the environment's plain name must not get in the way of the account's
    // own key, set next, which is the one that fits the image.
    window.databaseService.setEnvServerDatabaseKey('production', 'an older key');
    window.databaseService.setEnvServerDatabaseKey(ACCOUNT, 'server key');
    await window.databaseService.initializeFromDownload();
    // The download's slot is empty and the account's slot filled: the image has moved, and a
    // reload no longer needs the server's key for it.
    expect([await notes(), await held(BLOB), await held(PLAIN)]).toEqual([['new'], false, true]);
  });

  it('never replaces a stored database that holds unsynced work', async () => {
    await own(PLAIN, await seal(withWork('mine')));
    await own(BLOB, image());
    await window.databaseService.initializeFromDownload();
    // The stored note wins, and the download is dropped all the same, so it cannot be tried again
    // at the next open.
    expect([await notes(), await held(BLOB)]).toEqual([['mine'], false]);
  });
});

describe('an open that fails', () => {
  const strict = { allowDeleteOnFailure: false };

  // The images are given as functions because the table is put together before `beforeEach` has
  // opened a window. `requireOpenKey` turns a readable plain image into a failure, since it opens
  // without proving anything about the key. The two rows with `another key` differ only in whether
  // deleting is allowed, and the bytes stay either way.
  it.each<[name: string, bytes: () => Promise<Uint8Array>, slot: string, options: object, error: object]>([
    [
      'a plain download where the key must be proved',
      async () => image(),
      BLOB,
      { requireOpenKey: true },
      { message: 'DATABASE_OPEN_UNPROVEN: the blob database opens without this key' },
    ],
    [
      'a plain database where the key must be proved',
      async () => image(),
      PLAIN,
      { requireOpenKey: true },
      { message: 'DATABASE_OPEN_UNPROVEN: the persisted database opens without this key' },
    ],
    [
      'a database sealed under another key',
      () => seal(image(), 'another key'),
      PLAIN,
      strict,
      { message: 'DATABASE_OPEN_FAILED: sealed DB did not open with this key' },
    ],
    [
      'the same, where a clean one could be deleted',
      () => seal(image(), 'another key'),
      PLAIN,
      {},
      { name: 'UnsyncedWorkKeptError', brevanDataPreserved: true },
    ],
    [
      'a database with work but no clinical schema',
      () => seal(databaseImage({ sql: 'CREATE TABLE other (id TEXT)' })),
      PLAIN,
      {},
      { name: 'UnsyncedWorkKeptError' },
    ],
    [
      'a legacy database with unsynced work',
      () => seal(withWork('old')),
      LEGACY,
      {},
      { message: expect.stringContaining('DATABASE_NOT_PROVISIONED'), brevanLegacyDeclined: true },
    ],
  ])('keeps %s', async (_, bytes, slot, options, error) => {
    await own(slot, await bytes());
    await expect(window.databaseService.initializeFromDownload(options)).rejects.toMatchObject(error);
    // Both halves matter: the slot still has its bytes, and the failed open has left no usable
    // database behind.
    expect([await held(slot), window.databaseService.isReady()]).toEqual([true, false]);
  });

  it('keeps another account’s database in the shared slot', async () => {
    // Sealed with the right key, so only the owner list tells that the image belongs to someone
    // else.
    await own(PLAIN, await seal(image()), ['production~other']);
    await expect(window.databaseService.initializeFromDownload()).rejects.toMatchObject({
      brevanOpenFailure: 'DATABASE_UNREADABLE',
      brevanAnotherAccountKept: true,
    });
    expect(await held(PLAIN)).toBe(true);
  });

  it('deletes an unreadable database only when it is proved free of unsynced work', async () => {
    // With `_migrations` as its only table, the image counts as free of unsynced work and may go.
    // The image above whose only table is `other` gives no such proof and is kept.
    await own(PLAIN, await seal(databaseImage({ sql: 'CREATE TABLE _migrations (version INTEGER)' })));
    await expect(window.databaseService.initializeFromDownload()).rejects.toThrow('lacks core schema');
    expect(await held(PLAIN)).toBe(false);
  });
});

it('keeps what is stored, and says so, when the engine does not load', async () => {
  // `doMock` affects only imports made after it, so this works because the engine is loaded at the
  // open and not with the window. It is undone when the test ends, as the next one needs the real
  // engine.
  vi.doMock('sql.js', () => ({ default: () => Promise.reject(new Error('fetching of the wasm failed')) }));
  onTestFinished(() => void vi.doUnmock('sql.js'));
  await own(BLOB, image());
  await expect(window.databaseService.initializeFromDownload()).rejects.toMatchObject({
    brevanOpenFailure: 'DATABASE_UNREADABLE',
    brevanDataPreserved: true,
  });
  expect(await held(BLOB)).toBe(true);
});

it('builds an empty database only where nothing is stored and no key must be proved', async () => {
  // An empty database would open with whatever key is given and so prove nothing. The same call
  // without the demand succeeds below.
  await expect(window.databaseService.initializeFromDownload({ requireOpenKey: true })).rejects.toThrow(
    'DATABASE_FILE_MISSING: nothing stored for this key to open',
  );
  await window.databaseService.initializeFromDownload();
  // A value written and read back shows that the new database has its tables, not just a
  // connection.
  await window.databaseService.setLocalVariable('a', 'b');
  expect(await window.databaseService.getLocalVariable('a')).toBe('b');
});
