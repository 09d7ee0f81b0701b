/*
 * Runs whole pull phases against a test server and checks which watermark comes back, which tables
 * are asked for again and what is left noted for the next cycle. The window is opened before the
 * modules are imported, and the shared variables are then filled from those imports, so a test
 * works with the state that belongs to its own window. Server rules stage the failures: one with a
 * times limit runs out, the others last until they are removed. The server's request log shows how
 * a phase divided its work.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { serveTests } from '../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';

const PULL = { path: '/api/v1/pull' };

const server = await serveTests();
let window: SyncWindow;
let runPhase: (since?: string | null) => Promise<string | null>;
let lastPullPhase: typeof import('./lastPullPhase').lastPullPhase;
let owedTables: () => string[];

beforeEach(async () => {
  window = await openSyncWindow(server);
  const { runPullPhase } = await import('./runPullPhase');
  const { owedRepulls } = await import('./owed/owedRepulls');
  ({ lastPullPhase } = await import('./lastPullPhase'));
  // The signal is not aborted in these tests, and a missing since stands for a device without a
  // watermark.
  runPhase = (since = null) => runPullPhase(since, new AbortController().signal);
  owedTables = () => owedRepulls().map(({ table }) => table);
});
afterEach(() => window.close());

/** The tables that each pull since the last call asked for; "all" for a whole one. */
function askedTables(): (string | number)[] {
  // A query without a tables parameter is a whole pull; "annotation,msemr_goal" would give 2.
  // Clearing the log afterwards makes the next call start from nothing.
  const asked = server.control.requests(undefined, '/api/v1/pull').map(({ query }) => query.tables);
  server.control.clearRequests();
  return asked.map((tables) => tables?.split(',').length ?? 'all');
}

const incompleteTables = () =>
  window.preferencesStorage.getNumber(`last_pull_incomplete_tables_${window.accountKey}`);

it('gives the time of its start, less what clocks may differ, once every table came', async () => {
  const before = Date.now();
  // A null watermark becomes NaN here, which fails both comparisons instead of slipping through.
  const watermark = Date.parse((await runPhase()) ?? '');
  // If before is 100,000 and the phase starts at 100,005, the watermark is 70,005: not below
  // 70,000, and not above the present time less 30,000.
  expect(watermark).toBeGreaterThanOrEqual(before - 30_000);
  expect(watermark).toBeLessThanOrEqual(Date.now() - 30_000);
  expect([askedTables(), incompleteTables()]).toEqual([['all'], 0]);
  expect(lastPullPhase).toMatchObject({ isIncomplete: false, timings: { recordCount: expect.any(Number) } });
});

describe('a clock that runs ahead of the server’s', () => {
  const HOUR_MS = 60 * 60_000;

  it('does not make the next pull skip what the server changes meanwhile', async () => {
    // The server now stamps rows an hour behind the device. With a watermark taken from the
    // device's clock, say 12:00, a change stamped 11:00 would look old and be missed.
    server.control.setClock({ stampOffsetMs: -HOUR_MS });
    const watermark = await runPhase();
    const id = window.id('mia-count');
    server.control.changeRow('north', 'msemr_goal', id, { msemr_name: 'Renamed' });
    await runPhase(watermark);
    expect(await window.rows('SELECT msemr_name AS name FROM msemr_goal WHERE id = ?', id)).toEqual([
      { name: 'Renamed' },
    ]);
    expect(askedTables()).toEqual(['all', 'all']);
  });

  it('may be put right in the middle of a pull', async () => {
    const now = Date.now();
    // Only Date is faked, so real timers go on working. The phase begins with a clock ten minutes
    // fast, which is put right before the phase is awaited.
    vi.useFakeTimers({ now: now + 10 * 60_000, toFake: ['Date'] });
    const phase = runPhase();
    vi.setSystemTime(now);
    expect(Date.parse((await phase) ?? '')).toBeLessThan(now);
    vi.useRealTimers();
  });

  it('is made up for once it has left a watermark behind', async () => {
    const { saveGlobalWatermark, readGlobalWatermark } = await import('./requests/globalWatermark');
    await saveGlobalWatermark(new Date(Date.now() + HOUR_MS).toISOString());
    const watermark = Date.parse((await runPhase(readGlobalWatermark())) ?? '');
    expect(watermark).toBeLessThan(Date.now());
    const asked = server.control.requests(undefined, '/api/v1/pull').map(({ query }) => query.modifiedSince);
    // The last request has to start from the floor, not from the time in the future that was
    // stored.
    expect(asked.at(-1)).toBe('2000-01-01T00:00:00.000Z');
    // The lower time must then be storable, or later pulls would go on from the future one.
    await saveGlobalWatermark(new Date(watermark).toISOString());
    expect(readGlobalWatermark()).toBe(new Date(watermark).toISOString());
  });
});

describe('a phase that some tables did not complete', () => {
  it('asks only for the rest, now and in the next cycle, and moves the watermark to the oldest of them', async () => {
    const failing = server.control.addRule({ match: PULL, do: { pullError: 'msemr_goal' } });
    const started = Date.now();
    expect(await runPhase()).toBeNull();
    // One phase made three requests: the whole pull, then two for the failed table alone.
    expect([askedTables(), incompleteTables()]).toEqual([['all', 1, 1], 1]);
    // The other tables completed, so the phase does not count as incomplete, although it gave no
    // watermark.
    expect(lastPullPhase.isIncomplete).toBe(false);

    server.control.removeRule(failing);
    const later = Date.now();
    const watermark = Date.parse((await runPhase()) ?? '');
    expect(askedTables()).toEqual([1]);
    expect(watermark).toBeGreaterThanOrEqual(started - 30_000);
    // The upper bound is the start of the second phase, because the tables that completed in the
    // first are only as fresh as that one.
    expect(watermark).toBeLessThanOrEqual(later - 30_000);
    await runPhase();
    // With nothing left over, the next phase is a whole pull again.
    expect(askedTables()).toEqual(['all']);
  });

  it('leaves a table that the server fails again to its own re-pull', async () => {
    server.control.addRule({ match: PULL, do: { pullError: 'msemr_goal' } });
    // The phase is awaited before the owed tables are read. After the second failure the table
    // becomes owed, and the watermark can move without it.
    expect([await runPhase(), owedTables()]).toEqual([null, ['annotation']]);
    expect(await runPhase()).toEqual(expect.any(String));
    expect(owedTables()).toEqual(['annotation', 'msemr_goal']);
  });

  it('keeps what came before the connection broke', async () => {
    server.control.addRule({ match: PULL, times: 1, do: { cutAfterLines: 60 } });
    expect(await runPhase()).toEqual(expect.any(String));
    const [first, rest] = askedTables();
    // A second whole pull would fail this too, since Number of "all" is NaN.
    expect([first, Number(rest) < 54]).toEqual(['all', true]);
  });

  it('asks for everything when the server no longer knows what is left', async () => {
    const failing = server.control.addRule({ match: PULL, do: { pullError: 'msemr_goal' } });
    await runPhase();
    server.control.removeRule(failing);
    server.control.addRule({
      match: PULL,
      times: 1,
      do: { status: 404, body: 'Unknown pull entities: msemr_goal' },
    });
    // Called only to empty the request log of the first phase.
    askedTables();
    expect(await runPhase()).toEqual(expect.any(String));
    expect(askedTables()).toEqual([1, 'all']);
  });
});

it('tells the user of a full disk until there is room again: no later sync mends it', async () => {
  const { useSyncStore } = await import('../../../stores/useSyncStore');
  const transaction = vi.spyOn(window.databaseService, 'transaction');
  // The message is what marks the failure as a full disk, and it meets whatever the phase tries to
  // write in a transaction.
  transaction.mockRejectedValue(new Error('database or disk is full'));
  await runPhase();
  expect(useSyncStore.getState().saveError).toContain('Free up storage space');
  transaction.mockRestore();
  await runPhase();
  expect(useSyncStore.getState().saveError).toBeNull();
});

it('says that nothing came, and throws what no repetition mends', async () => {
  // The rule answers once only, so a repeated request would have succeeded; the rejection shows
  // that there was none.
  server.control.addRule({
    match: PULL,
    times: 1,
    do: { status: 403, body: { code: 'vima_access_revoked' } },
  });
  await expect(runPhase()).rejects.toMatchObject({ httpStatus: 403, serverCode: 'vima_access_revoked' });
  // The rule covers three requests; a fourth would have gone uncut.
  server.control.addRule({ match: PULL, times: 3, do: { cutAfterLines: 30 } });
  expect(await runPhase()).toBeNull();
  expect(lastPullPhase).toMatchObject({ isIncomplete: true, wasCutBySuspension: false });
});

describe('the sync schema version', () => {
  it('asks for everything again when it changed, and clears out deleted rows but none with a queued change', async () => {
    const { purgeOnSyncSchemaChange } = await import('./owed/purgeOnSyncSchemaChange');
    const { readGlobalWatermark, saveGlobalWatermark } = await import('./requests/globalWatermark');
    // Written with plain SQL, so that no change is queued for these rows. Only the row "queued"
    // gets one, below.
    const insert = (id: string, deleted: number, state: string) =>
      window.rows('INSERT INTO contact (id, Deleted, statecode) VALUES (?, ?, ?)', id, deleted, state);
    await insert('deleted', 1, 'Active');
    await insert('inactive', 0, 'Inactive');
    await insert('queued', 1, 'Inactive');
    await insert('kept', 0, 'Active');
    await window.databaseService.enqueueChange('contact', 'queued', 'update');
    const watermark = '2025-01-01T00:00:00.000Z';
    await saveGlobalWatermark(watermark);

    // Here the version has not changed: the rows go but the watermark stays. "queued" is both
    // deleted and inactive, and is kept for its waiting change alone.
    await purgeOnSyncSchemaChange();
    expect(readGlobalWatermark()).toBe(watermark);
    expect(await window.rows('SELECT id FROM contact ORDER BY id')).toEqual([
      { id: 'kept' },
      { id: 'queued' },
    ]);
    // An older stored version makes the next call set the watermark back to its floor.
    window.preferencesStorage.setString(`sync_schema_version_${window.accountKey}`, '6');
    await purgeOnSyncSchemaChange();
    expect(readGlobalWatermark()).toBe('2000-01-01T00:00:00.000Z');
  });
});
