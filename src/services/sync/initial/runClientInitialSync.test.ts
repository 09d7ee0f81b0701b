/*
 * Runs whole builds against a test server and judges them by what they leave: rows in the local
 * database, stored preferences and the requests that the server saw. One server serves all the
 * tests, while each test gets its own window and imports the build through it. Faults are set as
 * rules on the server before the build starts: a cut stream, a refused table, an answer that is
 * held back. The later tests cover what follows a failed build, a full disk, an abort and a user
 * who isn't in the data.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { serveTests } from '../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';
import { DEVICE_FULL_MESSAGE } from '../../../database/custody/deviceFullNotice';
import { SYNCED_TABLES } from '../../../database/tables/syncedTables';

const PULL = { path: '/api/v1/pull' };

const server = await serveTests();
let window: SyncWindow;
let build: typeof import('./runClientInitialSync');
let initialSyncService: typeof import('./initialSyncService').initialSyncService;

// The window is opened before the modules are imported. At the top of the file they are named as
// types only, which loads nothing.
beforeEach(async () => {
  window = await openSyncWindow(server);
  await import('../../../database/base/keptCopyReasons');
  build = await import('./runClientInitialSync');
  ({ initialSyncService } = await import('./initialSyncService'));
});
afterEach(() => window.close());

const pulls = () => server.control.requests().filter(({ path }) => path === PULL.path);

/**
 * Preferences are stored per account, with the account key after an underscore. Undefined means
 * that nothing is stored.
 */
const preference = (key: string) => window.preferencesStorage.getString(`${key}_${window.accountKey}`);

it('builds the whole database and lets the next pull begin where the first request did', async () => {
  const progress: (number | undefined)[] = [];
  const before = Date.now();
  const running = build.runClientInitialSync(({ fraction }) => progress.push(fraction));
  // The first build isn't awaited yet, because a second call shares it only while it runs. `toBe`
  // asks for the very same promise.
  expect(build.runClientInitialSync()).toBe(running);
  await running;

  for (const table of ['contact', 'msemr_goal', 'msemr_observation', 'kvt_encounterassignment']) {
    const [local] = await window.rows(`SELECT count(*) AS count FROM ${table}`);
    // The table's name is part of the compared pair, so that a failure tells which table was
    // empty.
    expect([table, Number(local?.count) > 0]).toEqual([table, true]);
  }
  const watermark = Date.parse(preference('last_odata_pull_timestamp') ?? '');
  expect(watermark).toBeGreaterThanOrEqual(before - 30_000);
  // Both bounds allow for a watermark half a minute behind the first request. With a start at 100
  // s and an end at 105 s, it must lie from 70 s to just under 76 s.
  expect(watermark).toBeLessThan(Date.now() - 29_000);
  expect(preference('client_build_unfinished_v1')).toBeUndefined();
  expect(JSON.parse(preference('backdated_sync_checkpoint') ?? '')).toMatchObject({
    monthsOfData: 6,
    monthsUpTo: 1,
  });
  expect(progress.at(0)).toBeUndefined();
  expect(progress.at(-1)).toBe(1);
  // The first report has no fraction and is left out. The second `slice` makes a copy, so sorting
  // it doesn't touch the list it is compared with.
  expect(progress.slice(1)).toEqual(progress.slice(1).sort((a, b) => Number(a) - Number(b)));
  expect(await initialSyncService.hasCompletedInitialSync()).toBe(true);
  expect(server.control.problems()).toEqual([]);
});

it('asks after a cut only for what is missing', async () => {
  // The rule holds for one request only, so the build's second request gets a full answer.
  server.control.addRule({ match: PULL, times: 1, do: { cutAfterLines: 40 } });
  await build.runClientInitialSync();
  const [first, second] = pulls().map(({ query }) => query.tables);
  // The first request names no tables, which asks for all of them; only the one after the cut has
  // a list.
  expect(first).toBeUndefined();
  expect(String(second).split(',').length).toBeGreaterThan(10);
  // The comma ends the name, so a longer table name that begins the same way doesn't count as a
  // match.
  expect(String(second)).not.toContain('msemr_encounter,');
  const [goals] = await window.rows('SELECT count(*) AS count FROM msemr_goal');
  expect(goals?.count).toBeGreaterThan(0);
});

it('asks for all that is missing after a cut that looks like the end', async () => {
  // One table is marked as done, the other begins and never ends. With status 200 and a regular
  // end of the body, only the missing marks show that the answer was cut.
  const lines = [
    { t: 'kvt_section', done: true },
    { t: 'msemr_goal', c: ['id'] },
  ];
  const body = lines.map((line) => JSON.stringify(line)).join('\n');
  server.control.addRule({ match: PULL, times: 1, do: { status: 200, body } });
  await build.runClientInitialSync();
  expect(String(pulls()[1]?.query.tables).split(',').length).toBeGreaterThan(10);
  const [observations] = await window.rows('SELECT count(*) AS count FROM msemr_observation');
  expect(observations?.count).toBeGreaterThan(0);
});

it('goes without the templates of notes, and owes them', async () => {
  // Without `times` the rule holds for every request, so asking again doesn't help. The build
  // still succeeds, because this table is one it can do without.
  server.control.addRule({ match: PULL, do: { pullError: 'kvt_section' } });
  await build.runClientInitialSync();
  const { isBuildSkippedConfigOwed } = await import('./buildSkippedTables');
  expect(await isBuildSkippedConfigOwed()).toBe(true);
  const { owedRepulls } = await import('../pull/owed/owedRepulls');
  expect(owedRepulls()).toContainEqual({ table: 'kvt_section', awaitedColumn: null });
});

describe('a build that fails', () => {
  // Runs after the outer `beforeEach`. Each test here therefore starts with what a failed build
  // left behind, and with a server that answers normally again.
  beforeEach(async () => {
    server.control.addRule({ match: PULL, do: { pullError: 'msemr_goal' } });
    await expect(build.runClientInitialSync()).rejects.toMatchObject({
      clientInitialSyncStage: 'buildFailed',
      message: `initial sync incomplete: 1/${SYNCED_TABLES.length} table(s) failed: msemr_goal`,
    });
    server.control.removeRule();
  });

  it('is no database yet; the next build has no row that the server deleted meanwhile', async () => {
    expect(await initialSyncService.hasCompletedInitialSync()).toBe(false);
    const [encounter] = await window.rows<{ id: string }>('SELECT id FROM msemr_careplangoal LIMIT 1');
    const id = encounter?.id ?? '';
    // Null deletes the row on the server. The failed build had already brought it, so only
    // emptying the tables before the next build gets rid of the local copy.
    server.control.changeRow('north', 'msemr_careplangoal', id, null);
    await build.runClientInitialSync();
    expect(await window.rows('SELECT id FROM msemr_careplangoal WHERE id = ?', id)).toEqual([]);
    expect(await initialSyncService.hasCompletedInitialSync()).toBe(true);
  });

  it('keeps a database that holds changes', async () => {
    const [contact] = await window.rows<{ id: string }>('SELECT id FROM contact LIMIT 1');
    const id = contact?.id ?? '';
    await window.databaseService.updateRecord('contact', id, { firstname: 'Changed here' });
    // The same question gives false in the test above. The one unsent change makes the difference,
    // and `prepareForBuild` then answers "keep".
    expect(await initialSyncService.hasCompletedInitialSync()).toBe(true);
    await build.runClientInitialSync();
    expect(await window.rows('SELECT firstname FROM contact WHERE id = ?', id)).toEqual([
      { firstname: 'Changed here' },
    ]);
    // The kept database was never fully pulled. A timestamp here would make the next sync skip the
    // rows it lacks.
    expect(preference('last_odata_pull_timestamp')).toBeUndefined();
    // What others have emptied since would pass for configuration that never reached the server.
    const { owedRepulls } = await import('../pull/owed/owedRepulls');
    // A missing list would fail here too, since undefined isn't equal to an empty array.
    expect(owedRepulls()?.filter(({ repairsConfig }) => repairsConfig)).toEqual([]);
  });
});

it('ends at once when the disk is full, and tells it', async () => {
  const { databaseService } = window;
  // Bound before the spy takes its place; otherwise the replacement would call the spy instead of
  // the real method.
  const create = databaseService.initializeFreshForClientSync.bind(databaseService);
  vi.spyOn(databaseService, 'initializeFreshForClientSync').mockImplementationOnce(async () => {
    await create();
    const [size] = await window.rows<{ page_count: number }>('PRAGMA page_count');
    // The limit is set once the schema exists, so that creating it succeeds and the rows run out
    // of space. With 300 pages in use, the limit is 320.
    await window.rows(`PRAGMA max_page_count = ${Number(size?.page_count) + 20}`);
  });
  const error = await build.runClientInitialSync().catch((reason: unknown) => reason);
  const { classifyInitialSyncFailure } = await import('../../accounts/signIn/initialSyncFailures');
  expect(classifyInitialSyncFailure(error, '').message).toBe(DEVICE_FULL_MESSAGE);
  // A single request shows that a full disk isn't answered with another try.
  expect(pulls()).toHaveLength(1);
});

it('stops when it is told to, and leaves nothing running', async () => {
  server.control.addRule({ match: PULL, do: { hold: true } });
  const running = build.runClientInitialSync();
  // The expectation is attached before the abort, so that the rejection has a handler by the time
  // it comes.
  const ending = expect(running).rejects.toThrow('initial sync aborted');
  // Waits until the request has reached the server, so that the abort meets a running load and not
  // the preparation.
  await vi.waitFor(() => expect(pulls()).toHaveLength(1));
  await build.abortClientInitialSync();
  await ending;
  expect(build.isClientInitialSyncRunning()).toBe(false);
});

it('fails when the signed-in person is not in the data', async () => {
  const { secureStorage } = await import('../../../ground/storage/secureStorage');
  // Changed after the window is open. The load itself succeeds; the build fails afterwards, when
  // no contact row has the address, and so with a stage of its own instead of `buildFailed`.
  await secureStorage.set('user_email', 'nobody@practice.example');
  await expect(build.runClientInitialSync()).rejects.toMatchObject({
    clientInitialSyncStage: 'noCareTeamData',
  });
});
