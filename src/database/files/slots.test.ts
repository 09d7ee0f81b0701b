/*
 * Seeds slots through the slot store of a window that is opened anew for each test, runs the real
 * delete, write, move and legacy clean-up functions on them, and reads the store back to see
 * whether the bytes went or stayed. The cases turn on what the owners record says. Where it leaves
 * doubt, the slot's name or the caller's own proof can decide, and otherwise the bytes must
 * survive.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { databaseImage } from '../../../tests/support/database/databaseImages';
import {
  ACCOUNT,
  type DatabaseWindow,
  openDatabaseWindow,
} from '../../../tests/support/database/databaseWindow';

const page = installBrowserGlobals();
const OTHER = 'production~other';
const PLAIN = 'database.plain.bytes::production';
const BLOB = 'initial-sync.encrypted.db::production';
const LEGACY = 'database.plain.bytes';
const OWN_NAMED = `database.plain.bytes::${ACCOUNT}`;
const BYTES = new Uint8Array([1, 2, 3]);

let window: DatabaseWindow;
beforeEach(async () => {
  page.reset();
  window = await openDatabaseWindow();
});

/**
 * Writes past the ownership checks of `writeOwnedSlot`, so a record can name another account or be
 * no list at all. Without `owners` no record is written, and one from an earlier call for the same
 * slot stays.
 */
const put = async (slot: string, bytes: Uint8Array, owners?: unknown) => {
  await window.slotStore.write(slot, bytes);
  if (owners !== undefined)
    await window.slotStore.write(window.slotKeys.slotOwnersKey(slot), owners as string[]);
};
const owners = (slot: string) => window.slotStore.read(window.slotKeys.slotOwnersKey(slot));

// Proof from the caller counts only where no owner is recorded: with [OTHER] on record the verdict
// stays 'others' although `provenOwn` is true. For [ACCOUNT, OTHER] and only ACCOUNT asking, one
// of two owners is outside, which gives 'unproven'; with both asking none is outside, and the slot
// is free.
it.each<[slot: string, owners: unknown, accounts: string[], provenOwn: boolean, verdict: string]>([
  [PLAIN, [ACCOUNT], [ACCOUNT], false, 'free'],
  [PLAIN, [ACCOUNT, OTHER], [ACCOUNT], false, 'unproven'],
  [PLAIN, [ACCOUNT, OTHER], [ACCOUNT, OTHER], false, 'free'],
  [PLAIN, [OTHER], [ACCOUNT], true, 'others'],
  [PLAIN, ['?'], [ACCOUNT], true, 'unproven'],
  [PLAIN, 'damaged', [ACCOUNT], true, 'unproven'],
  [PLAIN, undefined, [ACCOUNT], false, 'unproven'],
  [PLAIN, undefined, [ACCOUNT], true, 'free'],
  [OWN_NAMED, undefined, [ACCOUNT], false, 'free'],
])(
  'of slot %s with owners %j, for %j (proven own: %s): %s',
  async (slot, recorded, accounts, provenOwn, verdict) => {
    await put(slot, BYTES, recorded);
    // Asked before the deletion, because a slot without bytes is 'free' whatever its record says.
    expect(await window.slots.slotDeleteVerdict(slot, accounts, provenOwn)).toBe(verdict);
    const outcome = await window.slots.deleteSlotUnlessHeldForOthers(slot, accounts, { provenOwn });
    expect(outcome).toBe({ free: 'deleted', others: 'kept-for-others', unproven: 'kept-unproven' }[verdict]);
    expect((await window.slotStore.readBytes(slot)) === null).toBe(verdict === 'free');
  },
);

it('writes a slot for the account, but never over another account’s database', async () => {
  await put(BLOB, BYTES, [OTHER]);
  await expect(window.slots.writeOwnedSlot(BLOB, new Uint8Array([9]))).rejects.toThrow(
    "another account's kept",
  );
  // The refusal has to come before the first write, so the other account's bytes are still whole.
  expect(await window.slotStore.readBytes(BLOB)).toEqual(BYTES);
  await window.slots.writeOwnedSlot(PLAIN, BYTES);
  expect(await owners(PLAIN)).toEqual([ACCOUNT]);
});

describe('a database adopted into slots named after the account', () => {
  it.each<[name: string, present: Uint8Array | null, outcome: string]>([
    ['moves to an empty slot', null, 'moved'],
    ['moves over the same bytes', BYTES, 'moved'],
    ['stays beside other bytes', new Uint8Array([7]), 'kept'],
  ])('%s', async (_, present, outcome) => {
    const { moveAccountNamedSlotsLogged } = await import('./accountNamedSlots');
    // No owners record goes with these bytes; only the slot's name ties them to the account.
    await put(OWN_NAMED, BYTES);
    if (present) await put(PLAIN, present, [ACCOUNT]);
    expect(await moveAccountNamedSlotsLogged(ACCOUNT, 'test')).toBe(outcome);
    expect(await window.slotStore.readBytes(PLAIN)).toEqual(outcome === 'moved' ? BYTES : present);
    expect((await window.slotStore.readBytes(OWN_NAMED)) === null).toBe(outcome === 'moved');
  });
});

describe('the database of the layout without accounts', () => {
  const withWork = databaseImage({
    sql: "CREATE TABLE __pending_changes (id TEXT); INSERT INTO __pending_changes VALUES ('a')",
  });

  // An object stands for the properties of the error that the call must reject with, anything else
  // for the value it returns.
  it.each<[reason: string | undefined, outcome: unknown]>([
    [undefined, false],
    ['user-start-over', false],
    ['sign-out-confirmed', false],
    ['remote-wipe', { brevanSharedSlotUnproven: true }],
    ['account-deleted', true],
  ])('with unsynced work, on %s: %j', async (discardUnsyncedWork, outcome) => {
    await put(LEGACY, withWork);
    const options = { discardUnsyncedWork } as { discardUnsyncedWork?: 'remote-wipe' };
    const deleting = window.databaseService.deleteLegacyPlainSlotIfClean('test', options);
    if (typeof outcome === 'object') await expect(deleting).rejects.toMatchObject(outcome as object);
    else expect(await deleting).toBe(outcome);
    // A refusal by exception must leave the bytes in place just as `false` does.
    expect((await window.slotStore.readBytes(LEGACY)) === null).toBe(outcome === true);
  });

  it('goes at sign-out once support has exactly its bytes', async () => {
    await put(LEGACY, withWork);
    const copy = await window.databaseService.readLegacyPlainSlotForCopy();
    window.databaseService.noteLegacyPlainSlotCopySent(copy?.digest ?? '');
    const signOut = { discardUnsyncedWork: 'sign-out-confirmed' } as const;
    await put(LEGACY, databaseImage());
    // One byte more than the copy that was sent is enough to keep the slot at sign-out.
    await put(LEGACY, new Uint8Array([...withWork, 0]));
    expect(await window.databaseService.deleteLegacyPlainSlotIfClean('test', signOut)).toBe(false);
    // With the copied bytes back in place, the digest noted earlier counts again.
    await put(LEGACY, withWork);
    expect(await window.databaseService.deleteLegacyPlainSlotIfClean('test', signOut)).toBe(true);
  });
});
