/*
 * Runs the history download against a test server and checks what is still owed afterwards. The
 * tests schedule a debt or start a run by hand, let a server rule cut, hold or refuse a pull, and
 * then compare the stored checkpoint with the queries that the server received. Both kinds of run
 * work on the same checkpoint, so several tests mix them to see that one doesn't lose what the
 * other owes. The window has to be open before the modules under test are imported, which is why
 * they are loaded in `beforeEach` and not at the top.
 */
import { addMonths, parseISO, startOfMonth, subMonths } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { serveTests } from '../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';
import type { BackdatedCheckpoint } from './backfillCheckpoint';

const PULL = { path: '/api/v1/pull' };

const server = await serveTests();
let window: SyncWindow;
let syncService: typeof import('../syncService').syncService;
let scheduleHistoryBackfill: typeof import('./backfillCheckpoint').scheduleHistoryBackfill;

beforeEach(async () => {
  window = await openSyncWindow(server);
  ({ syncService } = await import('../syncService'));
  ({ scheduleHistoryBackfill } = await import('./backfillCheckpoint'));
});
afterEach(() => window.close());

/**
 * Undefined means that nothing is owed for this account; the key holds the account, so another
 * account's debt wouldn't show here.
 */
const checkpoint = (): BackdatedCheckpoint | undefined =>
  window.preferencesStorage.getObject(`backdated_sync_checkpoint_${window.accountKey}`);

const pullQueries = () =>
  server.control
    .requests()
    .filter(({ path }) => path === PULL.path)
    .map(({ query }) => query);

/**
 * Without arguments this is a run that nobody cancels, back to January 2024.
 */
const syncByHand = (signal = new AbortController().signal, since = '2024-01-01T00:00:00.000Z') =>
  syncService.syncBackdated(since, {}, () => undefined, signal);

it('downloads what is owed, once', async () => {
  await scheduleHistoryBackfill(6, {
    windowedTables: ['msemr_observation'],
    allTables: ['contact', 'account'],
  });
  // The second call must not replace the debt that is there: 6 months stay, not 12. The two tables
  // outside `windowedTables` count as completed from the start.
  await scheduleHistoryBackfill(12);
  expect(checkpoint()).toMatchObject({ monthsOfData: 6, completedTables: ['contact', 'account'] });
  await syncService.resumePendingBackdatedSync();
  // Finds no checkpoint any more and returns early, so one query is expected in all.
  await syncService.resumePendingBackdatedSync();
  expect(pullQueries()).toMatchObject([{ monthsOfData: '6', monthsOfDataUpTo: '1' }]);
  expect(pullQueries()[0]?.tables).not.toContain('contact');
  expect(checkpoint()).toBeUndefined();
  expect(syncService.syncInFlight).toBe(false);
});

it('goes on after a failure with the tables that are missing', async () => {
  await scheduleHistoryBackfill();
  // The pull breaks off after some tables are complete; `times: 1` lets the next one through.
  server.control.addRule({ match: PULL, times: 1, do: { cutAfterLines: 60 } });
  await syncService.resumePendingBackdatedSync();
  const done = checkpoint()?.completedTables ?? [];
  // Without this check an empty `done` would let the comparison of the two table lists pass for
  // nothing.
  expect(done.length).toBeGreaterThan(0);
  await syncService.resumePendingBackdatedSync();
  const asked = String(pullQueries().at(-1)?.tables).split(',');
  expect(asked.filter((table) => done.includes(table))).toEqual([]);
  expect(checkpoint()).toBeUndefined();
});

it('goes on where the server lacks a table that it need not have', async () => {
  await scheduleHistoryBackfill();
  server.control.addRule({ match: PULL, times: 1, do: { cutAfterLines: 60 } });
  await syncService.resumePendingBackdatedSync();
  const refusal = { status: 404, body: 'Unknown pull entities: annotation' };
  // The rule is used up by one pull, so the same resume has to ask again without the refused table
  // in order to clear the checkpoint.
  server.control.addRule({ match: PULL, times: 1, do: refusal });
  await syncService.resumePendingBackdatedSync();
  expect(checkpoint()).toBeUndefined();
  expect(pullQueries().at(-1)?.tables).not.toContain('annotation');
  const { owedRepulls } = await import('../pull/owed/owedRepulls');
  // The table left out isn't forgotten: its debt moves from the checkpoint to the owed repulls.
  expect(owedRepulls()).toContainEqual({ table: 'annotation', awaitedColumn: null });
});

/**
 * Call this before the steps under test: the sink gathers from now on, and the returned array goes
 * on filling afterwards.
 */
async function reportedFaults(): Promise<readonly string[]> {
  const { addLogSink } = await import('../../../ground/logger/logger');
  const errors: string[] = [];
  addLogSink({ write: ({ level, message }) => void (level === 'error' && errors.push(message)) });
  return errors;
}

it('waits, without a report of a fault, while nobody is signed in', async () => {
  const errors = await reportedFaults();
  const { auth0Service } = await import('../../auth/provider/auth0Service');
  vi.spyOn(auth0Service, 'getAccessToken').mockResolvedValue(null);
  await scheduleHistoryBackfill();
  await syncService.resumePendingBackdatedSync();
  // `expect.anything()` doesn't match undefined, so the checkpoint must still be there although no
  // pull was sent.
  expect([errors, pullQueries(), checkpoint()]).toEqual([[], [], expect.anything()]);
});

it('waits, without a report of a fault, while the server refuses the account', async () => {
  const errors = await reportedFaults();
  await scheduleHistoryBackfill();
  server.control.scenario('access-revoked');
  await syncService.resumePendingBackdatedSync();
  expect(pullQueries()).toHaveLength(1);
  const { recordPullRefusal } = await import('../cycle/pullRefusal');
  // A noted refusal stops the next resume at its preconditions, so the count of queries stays at
  // 1.
  recordPullRefusal('accessRevoked', null);
  await syncService.resumePendingBackdatedSync();
  expect(pullQueries()).toHaveLength(1);
  expect([errors, checkpoint()]).toEqual([[], expect.anything()]);
});

it('gives back what was owed when its user cancels it', async () => {
  await scheduleHistoryBackfill();
  const owed = checkpoint();
  const rule = server.control.addRule({ match: PULL, do: { hold: true } });
  const controller = new AbortController();
  // The expectation is attached before the next `await`, so the rejection has a handler when it
  // comes.
  const running = expect(syncByHand(controller.signal)).rejects.toMatchObject({ name: 'SyncCancelledError' });
  // Waits until the pull has reached the server, so the cancel hits the download and not the
  // preparation before it.
  await vi.waitFor(() => expect(pullQueries()).toHaveLength(1));
  await expect(syncByHand()).rejects.toThrow('A sync is already in progress');
  controller.abort();
  await running;
  server.control.removeRule(rule);
  expect(checkpoint()).toEqual(owed);
});

it('keeps what reaches further back than the run, however often that failed before', async () => {
  await scheduleHistoryBackfill(120);
  server.control.addRule({ match: PULL, times: 2, do: { cutAfterLines: 60 } });
  // 120 months reach back beyond January 2024, so neither the two failures nor the success that
  // follows may shorten the debt.
  for (let failure = 0; failure < 2; failure++) await expect(syncByHand()).rejects.toThrow();
  await syncByHand();
  expect(checkpoint()).toMatchObject({ monthsOfData: 120 });
});

it('still owes the first half year after a run by hand for this month', async () => {
  await scheduleHistoryBackfill();
  // Cuts the date to its first 7 characters: 2025-03-14 becomes 2025-03, and the run starts on the
  // first of that month.
  await syncByHand(undefined, `${new Date().toISOString().slice(0, 'YYYY-MM'.length)}-01T00:00:00.000Z`);
  expect(checkpoint()).toMatchObject({ monthsOfData: 6, monthsUpTo: 1 });
});

it('knows how far the history reaches also when a run by hand was finished in the background', async () => {
  const { historicalSyncFloorMonth } = await import('../pull/requests/pullScope');
  server.control.addRule({ match: PULL, times: 1, do: { cutAfterLines: 60 } });
  await expect(syncByHand()).rejects.toThrow();
  expect(historicalSyncFloorMonth()).toBeNull();
  await syncService.resumePendingBackdatedSync();
  // Months are counted as 12 times the year, plus 0 for January: January 2024 is 24288.
  expect(historicalSyncFloorMonth()).toBe(12 * 2024);
});

it('counts what has come by itself as there also in later months, and lets it be fetched anew', async () => {
  const { historicalSyncFloorMonth } = await import('../pull/requests/pullScope');
  const { readHistoryBounds, recordedDataStart } = await import('./historyBounds');
  const today = new Date();
  const historyIn = (months: number) => readHistoryBounds(addMonths(today, months));
  await scheduleHistoryBackfill();
  server.control.addRule({ match: PULL, times: 1, do: { cutAfterLines: 60 } });
  await syncService.resumePendingBackdatedSync();
  // While the download is unfinished, the start moves with the date: three months on, it is the
  // beginning of that month.
  expect(historyIn(3)).toEqual({ from: startOfMonth(addMonths(today, 3)), downloading: true });
  await syncService.resumePendingBackdatedSync();
  // The server's months begin at other hours than those here.
  const from = parseISO(subMonths(today, 5).toISOString().slice(0, 'YYYY-MM'.length));
  // Once it is finished the start stays put, whether one looks 2 or 14 months ahead. Six months
  // are the current one and five before it: in August they begin in March.
  expect([historyIn(2), historyIn(14)]).toEqual([
    { from, downloading: false },
    { from, downloading: false },
  ]);
  expect(historicalSyncFloorMonth()).toBeNull();
  // A learner who is taken over then comes with the last half year alone.
  expect(recordedDataStart(addMonths(today, 14))).toEqual(startOfMonth(addMonths(today, 9)));
});

it('owes a whole pull of a table that the server could not give', async () => {
  server.control.addRule({ match: PULL, times: 1, do: { pullError: 'msemr_goal' } });
  // One table's error doesn't reject the run; it comes back in `failures`, and the table is owed
  // as a repull instead of in the checkpoint.
  const { failures } = await syncByHand();
  expect(failures.map(({ table }) => table)).toEqual(['msemr_goal']);
  const { owedRepulls } = await import('../pull/owed/owedRepulls');
  expect(owedRepulls()).toMatchObject([{ table: 'msemr_goal', awaitedColumn: null }]);
  expect(checkpoint()).toBeUndefined();
});
