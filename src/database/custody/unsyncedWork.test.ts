/*
 * Checks the count of unsynced work and the verdicts built on it. Small images made from SQL show
 * what adds to the count and when there is none to give. The later cases go through a whole
 * window: parked counts, deletion of the open database, and the guard over several accounts.
 * Throughout, whatever cannot be counted must not pass as clean.
 */
import { beforeEach, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { databaseImage } from '../../../tests/support/database/databaseImages';
import {
  ACCOUNT,
  type DatabaseWindow,
  openDatabaseWindow,
} from '../../../tests/support/database/databaseWindow';
import { memoryRunner, openMemoryImage } from '../files/memoryEngine';
import { countDatabaseUnsyncedWork } from './unsyncedWork';

const page = installBrowserGlobals();
let window: DatabaseWindow;
beforeEach(async () => {
  page.reset();
  window = await openDatabaseWindow();
});

/**
 * Holds one queued change, so the cases built on it expect one plus what their other tables add.
 * It has no AppLocalVariable table, which must count as no kept signatures and not as a failure.
 */
const QUEUE = "CREATE TABLE __pending_changes (id TEXT); INSERT INTO __pending_changes VALUES ('a');";

// Null and 0 differ: bookkeeping tables alone prove that there is no work, while clinical tables
// without a queue prove nothing. With refusals recorded, one of two signatures counts: 1 + 1 = 2.
// The older layout has no refusedAt column, so the filtered count fails and both rows count: 1 + 2
// = 3.
it.each<[name: string, sql: string, count: number | null]>([
  ['an empty database', 'CREATE TABLE AppLocalVariable (a); CREATE TABLE _migrations (a);', 0],
  ['clinical tables without a queue', 'CREATE TABLE msemr_observation (id TEXT);', null],
  ['a queue', QUEUE, 1],
  [
    'signatures that were not refused',
    `${QUEUE} CREATE TABLE signature_upload_queue (refusedAt TEXT);
     INSERT INTO signature_upload_queue VALUES (NULL), ('2026-01-01');`,
    2,
  ],
  [
    'signatures of an older layout',
    `${QUEUE} CREATE TABLE signature_upload_queue (svg TEXT); INSERT INTO signature_upload_queue VALUES ('a'), ('b');`,
    3,
  ],
  [
    'signed notes that the server has yet to keep',
    `${QUEUE} CREATE TABLE session_note_version_pending (a); INSERT INTO session_note_version_pending VALUES (1), (2);`,
    3,
  ],
  [
    'reports and phase changes, which may be lost',
    `${QUEUE} CREATE TABLE sync_conflict_queue (a); INSERT INTO sync_conflict_queue VALUES (1);
     CREATE TABLE pending_phase_change (a); INSERT INTO pending_phase_change VALUES (1);
     CREATE TABLE session_submit_confirmation (a); INSERT INTO session_submit_confirmation VALUES (1);`,
    1,
  ],
])('counts the unsynced work of %s', async (_, sql, count) => {
  const database = await openMemoryImage(databaseImage({ sql }));
  expect(await countDatabaseUnsyncedWork(memoryRunner(database))).toBe(count);
});

// Only '0' and an empty value let the account pass. Anything else, even a negative number or a
// word, is taken as waiting work.
it.each([
  ['0', 'clean'],
  ['', 'clean'],
  ['2', 'work'],
  ['-1', 'work'],
  ['unknown', 'work'],
])('with a parked count of %j an account without a database is %s', async (parked, verdict) => {
  const { classifyUnsyncedWork } = await import('./unsyncedWork');
  window.preferencesStorage.setString(`pending_at_park_${ACCOUNT}`, parked);
  // No image was stored for the account, so with no parked work the search for its database ends
  // in 'none', which is clean.
  expect(await classifyUnsyncedWork(ACCOUNT)).toBe(verdict);
});

it('deletes the open database once it is proved clean, and closes it either way', async () => {
  const { databaseService: db, slots, slotKeys, slotStore } = window;
  const slot = slotKeys.activePlainSlot();
  await slots.writeOwnedSlot(slot, databaseImage());
  await db.initializeFromDownload();
  await db.executeSql("INSERT INTO __pending_changes (id) VALUES ('a')");
  // The queued row makes the verdict 'work' and not merely 'uncounted'.
  await expect(db.deleteDatabase()).rejects.toMatchObject({ name: 'UnsyncedWorkKeptError', reason: 'work' });
  // After the refusal the database is closed, the reason is recorded and the bytes are still in
  // the slot.
  expect([db.isReady(), window.keptReasons(), (await slotStore.readBytes(slot)) !== null]).toEqual([
    false,
    ['unsynced-work-kept'],
    true,
  ]);

  // The refusal closed the database, so it has to be opened again before its queue can be emptied.
  await db.initializeFromDownload();
  await db.executeSql('DELETE FROM __pending_changes');
  await db.deleteDatabase();
  expect([db.isReady(), await slotStore.readBytes(slot)]).toEqual([false, null]);
});

it('cannot prove clean an account that another window may have open', async () => {
  const { assertNoUnsyncedWork, isProvenClean } = await import('./unsyncedWork');
  // Without these bytes the account would have no database at all and would be proved clean.
  await window.slotStore.write(window.slotKeys.plainKeyForEnv('qa~other'), databaseImage());
  expect(await isProvenClean('qa~other')).toBe(false);
  // One unproven account is enough to fail the whole list. No work was actually found, hence
  // 'uncounted'.
  await expect(assertNoUnsyncedWork([ACCOUNT, 'qa~other'], 'test')).rejects.toMatchObject({
    site: 'test',
    reason: 'uncounted',
  });
  // A given reason ends the guard before anything is counted, so the same account passes.
  await assertNoUnsyncedWork(['qa~other'], 'test', { discardUnsyncedWork: 'remote-wipe' });
});
