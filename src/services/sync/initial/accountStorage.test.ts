/*
 * Checks when an account may take over, wipe or reset a stored database, which depends on the
 * owners recorded beside its bytes. Every test starts from newly opened storage, fills slots
 * through store(), calls the service and then inspects the slots again. The refusals matter as
 * much as the successes: a database that may not be touched has to keep its bytes.
 */
import { beforeEach, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../../../tests/support/browserGlobals';
import { databaseImage } from '../../../../tests/support/database/databaseImages';
import {
  ACCOUNT,
  type DatabaseWindow,
  openDatabaseWindow,
} from '../../../../tests/support/database/databaseWindow';

const page = installBrowserGlobals();
const OTHER = 'production~other';
const OLD_ENTRY = 'old-entry';
const SHARED = 'old-environment';
const SLOT = 'database.plain.bytes::production';
const slotOf = (key: string) => `database.plain.bytes::${key}`;
const BYTES = databaseImage({ sql: "CREATE TABLE note (body TEXT); INSERT INTO note VALUES ('mine')" });
const OTHER_BYTES = databaseImage();

let window: DatabaseWindow;
/**
 * Only the type is imported statically. Loading the module itself up here would run it before the
 * browser globals are installed, so beforeEach imports it once the window and its preferences are
 * ready.
 */
let initialSyncService: typeof import('./initialSyncService').initialSyncService;

beforeEach(async () => {
  page.reset();
  window = await openDatabaseWindow();
  await window.preferencesStorage.init();
  ({ initialSyncService } = await import('./initialSyncService'));
});

interface Stored {
  slot: string;
  bytes: Uint8Array;
  owners?: string[];
}

/**
 * Without owners no owner record is written at all, which is how the cases set up a database of
 * nobody on record.
 */
async function store(entries: readonly Stored[]): Promise<void> {
  for (const { slot, bytes, owners } of entries) {
    await window.slotStore.write(slot, bytes);
    if (owners) await window.slotStore.write(window.slotKeys.slotOwnersKey(slot), owners);
  }
}

/** What a slot holds, and for whom. */
async function read(slot: string) {
  const bytes = await window.slotStore.readBytes(slot);
  // Content is told apart by length alone, so the two images must differ in size; the extra table
  // with its row is there for that. An empty slot gives null.
  const content = bytes && (bytes.length === BYTES.length ? 'mine' : 'theirs');
  return [content, (await window.slotStore.read(window.slotKeys.slotOwnersKey(slot))) ?? null];
}

// The target is what read() returns for SLOT afterwards. The old entry's database is adopted even
// without an owner record, while the shared one needs this account as its sole recorded owner.
it.each<[name: string, stored: Stored[], outcome: string, target: unknown]>([
  ['the entry’s own database', [{ slot: slotOf(OLD_ENTRY), bytes: BYTES }], 'adopted', ['mine', [ACCOUNT]]],
  [
    'a shared database that is on record as this account’s',
    [{ slot: slotOf(SHARED), bytes: BYTES, owners: [ACCOUNT] }],
    'adopted',
    ['mine', [ACCOUNT]],
  ],
  [
    'a shared database of nobody on record',
    [{ slot: slotOf(SHARED), bytes: BYTES }],
    'blocked',
    [null, null],
  ],
  [
    'a shared database of two accounts',
    [{ slot: slotOf(SHARED), bytes: BYTES, owners: [ACCOUNT, OTHER] }],
    'blocked',
    [null, null],
  ],
  [
    'the entry’s database while another account’s is in its place',
    [
      { slot: slotOf(OLD_ENTRY), bytes: BYTES },
      { slot: SLOT, bytes: OTHER_BYTES, owners: [OTHER] },
    ],
    'blocked',
    ['theirs', [OTHER]],
  ],
  ['nothing', [], 'none', [null, null]],
])('finds %s', async (_, stored, outcome, target) => {
  await store(stored);
  const sources = [OLD_ENTRY, SHARED];
  expect(await initialSyncService.adoptLegacyAccountState(sources, ACCOUNT)).toBe(outcome);
  expect(await read(SLOT)).toEqual(target);
  // What was not adopted is still where it was.
  for (const { slot, bytes } of stored) {
    const isMoved = outcome === 'adopted';
    // Adoption moves the bytes, so the source must be empty, and a missing slot counts as length
    // 0. When blocked, every stored slot keeps its full length, including a target that another
    // account occupies.
    expect((await window.slotStore.readBytes(slot))?.length ?? 0).toBe(isMoved ? 0 : bytes.length);
  }
  // A second run finds nothing more to do.
  if (outcome === 'adopted') {
    expect(await initialSyncService.adoptLegacyAccountState(sources, ACCOUNT)).toBe('none');
    expect(await read(SLOT)).toEqual(target);
  }
});

it.each<[name: string, owners: string[] | undefined, isDeleted: boolean]>([
  ['its own database', [ACCOUNT], true],
  ['another account’s database', [OTHER], false],
  ['a database that two accounts share', [ACCOUNT, OTHER], false],
  ['a database of nobody on record', undefined, false],
])('a remote wipe that finds %s', async (_, owners, isDeleted) => {
  await store([{ slot: SLOT, bytes: BYTES, owners }]);
  // Not awaited yet, because the cases differ in how it settles. With another account as sole
  // owner it resolves and deletes nothing; with two owners or no record it rejects.
  const wipe = initialSyncService.deleteEnvStorageStrict(ACCOUNT, { discardUnsyncedWork: 'remote-wipe' });
  // A mixed slot can't be proved free of this account's data: the wipe stays owed.
  if (isDeleted || owners?.length === 1) await wipe;
  else await expect(wipe).rejects.toThrow();
  expect(await window.slotStore.readBytes(SLOT)).toEqual(isDeleted ? null : BYTES);
});

it('keeps an account’s preferences with a database that it may not delete', async () => {
  await store([{ slot: slotOf(ACCOUNT), bytes: BYTES, owners: [ACCOUNT, OTHER] }]);
  window.preferencesStorage.setString(`last_odata_pull_timestamp_${ACCOUNT}`, '2026-01-01');
  const options = { discardUnsyncedWork: 'sign-out-confirmed' } as const;
  // The result lists the accounts whose database was kept. OTHER also owns this one and isn't part
  // of the reset, so the pull timestamp has to stay with the data it belongs to.
  expect(await initialSyncService.resetEnvs([ACCOUNT], options)).toEqual([ACCOUNT]);
  expect(window.preferencesStorage.getString(`last_odata_pull_timestamp_${ACCOUNT}`)).toBe('2026-01-01');

  // Now both recorded owners are being reset, so nobody is left to keep the database for: bytes
  // and timestamp go together.
  expect(await initialSyncService.resetEnvs([ACCOUNT, OTHER], options)).toEqual([]);
  expect(await window.slotStore.readBytes(slotOf(ACCOUNT))).toBeNull();
  expect(window.preferencesStorage.getString(`last_odata_pull_timestamp_${ACCOUNT}`)).toBeUndefined();
});
