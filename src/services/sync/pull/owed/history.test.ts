/*
 * Runs backdated pulls, the repayment of owed tables and the roster's bookkeeping against a test
 * server that the whole file shares. Each test gets its own window, and imports the modules it
 * exercises only once that window is open. Rules added to the server replace its usual answers, so
 * a test can make it fail, cut an answer short or serve a chosen roster. The results are read from
 * the return values, the callbacks, the owed list and the window's database.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { serveTests } from '../../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../../tests/support/syncWindow';
import { SYNCED_TABLES } from '../../../../database/tables/syncedTables';
import type { BackdatedPullProgress } from './runBackdatedPull';

const FLOOR = '2000-01-01T00:00:00.000Z';
const ROSTER = { path: '/record/north/api/syncroster' };

const server = await serveTests();
let window: SyncWindow;

beforeEach(async () => {
  window = await openSyncWindow(server);
});
afterEach(() => window.close());

/**
 * Nothing keeps the controller, so this signal never aborts.
 */
const signal = new AbortController().signal;
/**
 * A pull is told what to skip, not what to fetch, so the wanted tables are taken out of the full
 * list.
 */
const skipAllBut = (...tables: string[]) => SYNCED_TABLES.filter((table) => !tables.includes(table));

describe('a pull of history', () => {
  // The estimate starts at 100 + 100. Once account is in, its 100 gives way to the rows that came,
  // although its key is written with a capital, and contact's 100 stays: 100 + rows.
  it('corrects the expected total as tables come in, and tells which need not be asked for again', async () => {
    const { runBackdatedPull } = await import('./runBackdatedPull');
    const rows = server.control.rows('north', 'account').length;
    const seen: BackdatedPullProgress[] = [];
    const settled: string[] = [];
    // Only contact fails, and on the server; account is still served.
    server.control.addRule({ match: { path: '/api/v1/pull' }, do: { pullError: 'contact' } });
    const result = await runBackdatedPull(
      FLOOR,
      { Account: 100, contact: 100 },
      signal,
      (progress) => seen.push(progress),
      {
        skipTables: skipAllBut('account', 'contact', 'kvt_careteamnote'),
        onTableComplete: (table) => void settled.push(table),
      },
    );
    // The feature of care-team notes is off.
    expect(seen).toEqual([
      { table: 'account', tableIndex: 0, tableCount: 2, recordsDone: rows, totalRecords: 100 + rows },
    ]);
    // A table that the server could not read counts as settled as well, though it is listed among
    // the failures.
    expect(settled).toEqual(['account', 'contact']);
    expect(result.failures).toEqual([{ table: 'contact', message: 'The table could not be read.' }]);
  });

  it('still owes what failed on this device', async () => {
    const { runBackdatedPull } = await import('./runBackdatedPull');
    // Makes each insert into account abort, so the server answers properly and the failure arises
    // on this device.
    await window.rows(
      "CREATE TRIGGER refuse BEFORE INSERT ON account BEGIN SELECT RAISE(ABORT, 'refused'); END",
    );
    const onTableComplete = vi.fn();
    const options = { skipTables: skipAllBut('account'), onTableComplete };
    const { failures } = await runBackdatedPull(FLOOR, {}, signal, undefined, options);
    // One failure and no completion call: the table has to be asked for again.
    expect([failures.length, onTableComplete.mock.calls]).toEqual([1, []]);
  });
});

describe('what an answer leaves out is brought by the syncs:', () => {
  const OBSERVATIONS = 'msemr_observation';
  // Builds one line of an answer: the table's name, with either its columns or the mark that it is
  // done.
  const line = (t: string, content: object) => `${JSON.stringify({ t, ...content })}\n`;
  const columns = line('account', { c: ['id', 'version'] });
  // A complete table without rows: its columns, then the done line with a count of 0.
  const whole = (table: string) => line(table, { c: ['id'] }) + line(table, { done: true, count: 0 });

  // The last item lists the tables that must still be owed. A table escapes that only by its done
  // line: columns alone leave account owed, and a table never mentioned is owed too.
  it.each<[string, string, string[]]>([
    ['nothing came', '', ['account', OBSERVATIONS]],
    ['somebody else answered', '{}', ['account', OBSERVATIONS]],
    ['it ends before the rows', columns, ['account', OBSERVATIONS]],
    ['it ends between two tables', whole('account'), [OBSERVATIONS]],
    ['no row changed', whole('account') + whole(OBSERVATIONS), []],
  ])('%s', async (_case, body, owed) => {
    const { runBackdatedPull } = await import('./runBackdatedPull');
    const { owedRepulls } = await import('./owedRepulls');
    const { runOwedFullRepulls } = await import('./runOwedFullRepulls');
    const settled: string[] = [];
    // Used up by the first pull, so the re-pull below gets the server's own answer.
    server.control.addRule({ match: { path: '/api/v1/pull' }, times: 1, do: { status: 200, body } });
    const { failures } = await runBackdatedPull(FLOOR, {}, signal, undefined, {
      skipTables: skipAllBut('account', OBSERVATIONS),
      onTableComplete: (table) => void settled.push(table),
    });
    // A cut answer is no failure, and both tables count as settled, because the owed list now
    // carries what is missing.
    expect([failures, settled.sort()]).toEqual([[], ['account', OBSERVATIONS]]);
    expect(
      owedRepulls()
        .map(({ table }) => table)
        .sort(),
    ).toEqual(owed);

    await runOwedFullRepulls(signal);
    expect(owedRepulls()).toEqual([]);
    const here = await window.rows(`SELECT id FROM ${OBSERVATIONS}`);
    const served = server.control.rows('north', OBSERVATIONS);
    // Observations arrive only through the re-pull. Where the answer declared them done with no
    // rows, nothing was owed and the table stays empty.
    expect(here).toHaveLength(owed.includes(OBSERVATIONS) ? served.length : 0);
  });
});

describe('the roster', () => {
  // Each rule serves one request, so a test queues an answer before each call.
  const answer = (...ids: string[]) =>
    server.control.addRule({ match: ROSTER, times: 1, do: { status: 200, body: ids } });

  it('tells which episodes came on it since the last time', async () => {
    const { observeRoster } = await import('./observeRoster');
    answer('a', 'b', 'c');
    expect(await observeRoster(signal)).toMatchObject({ firstRun: true, total: 3, addedIds: [] });
    // Compared with a, b, c: d is new, a is gone, and B is the same episode as b because case is
    // ignored.
    answer('d', 'B', 'c');
    expect(await observeRoster(signal)).toEqual({
      firstRun: false,
      total: 3,
      added: 1,
      removed: 1,
      addedIds: ['d'],
    });
  });

  it('is asked for once of a server that has none', async () => {
    const { observeRoster } = await import('./observeRoster');
    // Has no limit on its uses, so a second request would be answered and counted too.
    server.control.addRule({ match: ROSTER, do: { status: 404 } });
    for (let i = 0; i < 2; i++) expect(await observeRoster(signal)).toBeNull();
    expect(server.control.requests(undefined, ROSTER.path)).toHaveLength(1);
  });

  it('keeps its episodes until they are repaired', async () => {
    const repairs = await import('./rosterRepairs');
    await repairs.addPendingRosterRepairs(['a', 'b']);
    // Adding returns the whole pending list, in which b appears once.
    expect(await repairs.addPendingRosterRepairs(['b', 'c'])).toEqual(['a', 'b', 'c']);
    await repairs.removePendingRosterRepair('b');
    expect(repairs.readPendingRosterRepairs()).toEqual(['a', 'c']);
  });
});
