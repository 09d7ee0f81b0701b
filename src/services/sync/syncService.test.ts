/*
 * Checks when the scheduler starts a sync or a push, how it retries them and which status it
 * reports, without moving a row. The cycle and the push are mocks that count their calls, and the
 * database answers from spies, while the scheduling code between them is the real one. Time comes
 * from fake timers, so a test steps up to the second before a limit and then over it. Before each
 * test the modules are loaded anew, because the service is a singleton with a lock, timers and a
 * status that would otherwise carry over.
 */
import '../../../tests/support/installedBrowserGlobals';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { syncStandIns } from '../../../tests/support/syncStandIns';
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';

/**
 * Vitest lifts `vi.mock` above the imports, so the functions that its factories use have to be
 * made by `vi.hoisted`, or they would not exist yet.
 */
const engine = vi.hoisted(() => ({ runSyncCycle: vi.fn(), startPush: vi.fn() }));
vi.mock('./cycle/runSyncCycle', () => ({ runSyncCycle: engine.runSyncCycle }));
vi.mock('./push/startPush', () => ({
  startPush: engine.startPush,
  // A mocked module has just the exports that its factory gives. This one takes a listener and
  // must return a function that ends the subscription.
  onEverythingPushed: () => () => undefined,
}));

const SECOND = 1_000;
const COMPLETE = { total: 0, pushed: 0, parked: 0 };
/**
 * One change was there and was neither pushed nor parked, so something is left: the scheduler
 * takes this as a reason to try again, unlike `COMPLETE`.
 */
const INCOMPLETE = { total: 1, pushed: 0, parked: 0 };

let syncService: import('./syncService').SyncService;
let databaseService: typeof import('../../database/databaseService').databaseService;
let emitSyncPhase: typeof import('./cycle/syncPhases').emitSyncPhase;

beforeEach(async () => {
  vi.useFakeTimers();
  // Everything that shares state with the service has to be imported dynamically after this line.
  // A static import would give another instance, and spies or phases set on it would not reach the
  // service under test.
  vi.resetModules();
  ({ syncService } = await import('./syncService'));
  (await import('./syncParts')).connectSync(syncStandIns);
  // With the engine loaded beforehand, a push can start within the very call that asks for it,
  // which the test with eleven writes relies on.
  await (await import('./loadSyncEngine')).loadSyncEngine();
  ({ databaseService } = await import('../../database/databaseService'));
  ({ emitSyncPhase } = await import('./cycle/syncPhases'));
  vi.spyOn(databaseService, 'isReady').mockReturnValue(true);
  vi.spyOn(databaseService, 'getPendingChangeStats').mockResolvedValue({ count: 0, oldestCreatedAt: null });
  vi.spyOn(databaseService, 'getPendingChangeCount').mockResolvedValue(0);
  vi.spyOn(databaseService, 'executeSql').mockResolvedValue([{ n: 0 }]);
  // `engine` lives outside the module registry and survives `resetModules`, so its calls and
  // unused one-time implementations must be cleared here. The default cycle reports 'done' because
  // the service learns its status from the phases, not from the promise alone.
  engine.runSyncCycle.mockReset().mockImplementation(async () => emitSyncPhase('done'));
  engine.startPush.mockReset().mockResolvedValue(COMPLETE);
});
afterEach(() => {
  // Comes before the real timers return, since the timers it clears belong to the fake clock.
  syncService.reset();
  vi.useRealTimers();
});

/** A cycle that runs until it is cancelled. */
async function runEndlessCycle(): Promise<void> {
  const { setActiveSyncController } = await import('./status/cancellation');
  // Applies to one cycle; the next one falls back to the default that ends at once. The controller
  // is registered only when the cycle starts, so cancelling has nothing to abort before that.
  engine.runSyncCycle.mockImplementationOnce(() => {
    const controller = new AbortController();
    setActiveSyncController(controller);
    return new Promise((_, reject) => {
      controller.signal.addEventListener('abort', () => reject(new SyncCancelledError()));
    });
  });
}

describe('a sync', () => {
  it('runs alone, and tells screens how it went', async () => {
    const statuses: string[] = [];
    syncService.onStatusChange((status) => statuses.push(status));
    await Promise.all([syncService.sync('one'), syncService.sync('two')]);
    expect(engine.runSyncCycle).toHaveBeenCalledTimes(1);
    // The set drops repeats but keeps the order of first appearance: a status may be told twice,
    // yet not out of turn.
    expect([...new Set(statuses)]).toEqual(['idle', 'syncing', 'completed']);
    expect(syncService.isDataStale()).toBe(false);
    await vi.advanceTimersByTimeAsync(2 * SECOND);
    expect(syncService.getStatus()).toBe('idle');
  });

  it('is waited for while it still prepares', async () => {
    void syncService.sync('any');
    // No run is active at this point, so the wait has to go through the lock's preparation and
    // then look for the run that came of it.
    await syncService.waitForSyncSettled();
    expect(engine.runSyncCycle).toHaveBeenCalledTimes(1);
    expect(syncService.syncInFlight).toBe(false);
  });

  it('is taken over once it is stuck, and then has no say any more', async () => {
    await runEndlessCycle();
    const stuck = syncService.sync('stuck');
    // Moves no time, but lets pending promises run, so that the cycle has really begun before the
    // clock jumps.
    await vi.advanceTimersByTimeAsync(0);
    // The machine slept: timers did not run, the clock did.
    vi.setSystemTime(Date.now() + 960 * SECOND);
    // At exactly 960 seconds the old run still holds the lock; one second more, at 961, and the
    // next sync takes it.
    await syncService.sync('too early');
    expect(engine.runSyncCycle).toHaveBeenCalledTimes(1);
    vi.setSystemTime(Date.now() + SECOND);
    await syncService.sync('next');
    await stuck;
    expect(engine.runSyncCycle).toHaveBeenCalledTimes(2);
    expect([syncService.syncInFlight, syncService.getStatus()]).toEqual([false, 'completed']);
  });

  it('is cancelled after a quarter of an hour', async () => {
    await runEndlessCycle();
    const running = syncService.sync('endless');
    // 899 seconds leave it running, and the next one makes 900, which is 15 minutes. The status
    // then is 'idle': a cancelled sync does not count as completed.
    await vi.advanceTimersByTimeAsync(899 * SECOND);
    expect(syncService.syncInFlight).toBe(true);
    await vi.advanceTimersByTimeAsync(SECOND);
    await running;
    expect(syncService.getStatus()).toBe('idle');
  });

  it('goes on for as long as rows come in', async () => {
    const { noteWrittenRows } = await import('./cycle/pullCounters');
    await runEndlessCycle();
    const running = syncService.sync('after weeks without a network');
    // Forty rounds make 2400 seconds, far beyond the 900 that end a cycle without rows. Each round
    // reports rows, which puts the end off again.
    for (let minute = 0; minute < 40; minute++) {
      await vi.advanceTimersByTimeAsync(60 * SECOND);
      noteWrittenRows(1000);
    }
    await syncService.sync('periodic');
    expect([syncService.syncInFlight, engine.runSyncCycle.mock.calls.length]).toEqual([true, 1]);
    // No rows come in any more, and within these three minutes the cycle is cancelled.
    await vi.advanceTimersByTimeAsync(180 * SECOND);
    await running;
    expect(syncService.syncInFlight).toBe(false);
  });

  it('of the account before leaves that of the next one alone', async () => {
    await runEndlessCycle();
    const before = syncService.sync('before');
    await vi.advanceTimersByTimeAsync(0);
    syncService.reset();
    await runEndlessCycle();
    void syncService.sync('after');
    // The cancelled sync settles only now, after the second has started. Its ending must neither
    // free the lock nor change the status that the second one owns.
    await before;
    await vi.advanceTimersByTimeAsync(0);
    expect([syncService.syncInFlight, syncService.getStatus()]).toEqual([true, 'syncing']);
  });

  it('waits once for a database that is not open yet', async () => {
    vi.mocked(databaseService.isReady).mockReturnValue(false);
    // Three requests find the database closed and leave one retry between them: five seconds later
    // a single cycle runs, not three.
    for (const reason of ['a', 'b', 'c']) await syncService.sync(reason);
    vi.mocked(databaseService.isReady).mockReturnValue(true);
    await vi.advanceTimersByTimeAsync(5 * SECOND);
    expect(engine.runSyncCycle).toHaveBeenCalledTimes(1);
  });
});

it('tells the age of the data as soon as an account is open, also while the server can’t be reached', async () => {
  await syncService.sync();
  engine.runSyncCycle.mockReturnValue(new Promise(() => undefined));
  const ages: boolean[] = [];
  syncService.onStaleChange((isStale) => ages.push(isStale));
  syncService.startPeriodicSync();
  // Checked in the same turn as the start, while the cycle can never finish, so the age must come
  // from the earlier sync and not from an answer of the server.
  expect(ages).toEqual([false]);
});

describe('a push after a local write', () => {
  it('is followed by one more for all the writes meanwhile', async () => {
    // The real resolver is stored when `startPush` is called. Were the push to start any later
    // than the first request, `finish` below would still be the empty function and the push would
    // hang.
    let finish: (outcome: typeof COMPLETE) => void = () => undefined;
    engine.startPush.mockImplementationOnce(() => new Promise((resolve) => (finish = resolve)));
    for (let write = 0; write < 11; write++) syncService.pushAfterMutation();
    finish(COMPLETE);
    await vi.advanceTimersByTimeAsync(0);
    expect(engine.startPush).toHaveBeenCalledTimes(2);
  });

  it('that left something is tried again after 15, 30 and 60 seconds, and not a fourth time', async () => {
    engine.startPush.mockResolvedValue(INCOMPLETE);
    syncService.pushAfterMutation();
    const callsAfter = async (seconds: number) => {
      await vi.advanceTimersByTimeAsync(seconds * SECOND);
      return engine.startPush.mock.calls.length;
    };
    // The elements are awaited in order, so the times add up: one call at 14 seconds, a second at
    // 15, a third at 45 and a fourth at 105.
    expect([await callsAfter(14), await callsAfter(1), await callsAfter(30), await callsAfter(60)]).toEqual([
      1, 2, 3, 4,
    ]);
    expect(await callsAfter(600)).toBe(4);
  });

  it('goes once more when a row that was held back may go, after its retries as after a sync', async () => {
    const { maySendRow, recordSentUnsettled } = await import('./push/rows/sentRows');
    // Revision 1 was sent and is unsettled, so asking for revision 2 of the same row holds it
    // back.
    const holdRow = (revision: number) => {
      recordSentUnsettled('kvt_encounterassignment', 'a', { id: 'change', revision });
      maySendRow('kvt_encounterassignment', 'a', { id: 'change', revision: revision + 1 });
    };
    engine.startPush.mockImplementation(async () => {
      // The running call is already counted, so the row is held during the fourth push, at 105
      // seconds, when the ordinary retries are used up. The extra push is due 30 seconds later, at
      // 135.
      if (engine.startPush.mock.calls.length === 4) holdRow(1);
      return INCOMPLETE;
    });
    syncService.pushAfterMutation();
    await vi.advanceTimersByTimeAsync((15 + 30 + 60 + 29) * SECOND);
    expect(engine.startPush).toHaveBeenCalledTimes(4);
    await vi.advanceTimersByTimeAsync(SECOND);
    expect(engine.startPush).toHaveBeenCalledTimes(5);
    await vi.advanceTimersByTimeAsync(600 * SECOND);
    expect(engine.startPush).toHaveBeenCalledTimes(5);

    engine.runSyncCycle.mockImplementationOnce(async () => {
      holdRow(3);
      emitSyncPhase('pendingRetry');
    });
    await syncService.sync('periodic');
    await vi.advanceTimersByTimeAsync(30 * SECOND);
    expect(engine.startPush).toHaveBeenCalledTimes(6);
  });

  it('is made up for when the sync that it waited for can’t run', async () => {
    const { connectivityMonitor } = await import('../http/connectivityMonitor');
    // Makes the sync fail while it prepares, before any cycle. The push that stood back for it has
    // to start then, or the write would wait for the next occasion.
    vi.spyOn(connectivityMonitor, 'read').mockRejectedValueOnce(new Error('no answer'));
    const sync = syncService.sync('foreground');
    syncService.pushAfterMutation();
    expect(engine.startPush).not.toHaveBeenCalled();
    await sync;
    expect(engine.startPush).toHaveBeenCalledTimes(1);
    expect(engine.runSyncCycle).not.toHaveBeenCalled();
  });

  it('is left to the sync that follows an outage', async () => {
    const isLinkUp = vi.spyOn(globalThis.navigator, 'onLine', 'get').mockReturnValue(false);
    const ask = vi.fn().mockRejectedValue(new TypeError('Failed to fetch'));
    vi.stubGlobal('fetch', ask);
    syncService.startPeriodicSync();
    await vi.advanceTimersByTimeAsync(0);
    syncService.pushAfterMutation();
    await vi.advanceTimersByTimeAsync(9 * SECOND);
    expect([engine.startPush.mock.calls, engine.runSyncCycle.mock.calls]).toEqual([[], []]);
    // `navigator.onLine` still says false here; an answer from the server is enough to end the
    // outage.
    ask.mockResolvedValue(new Response());
    await vi.advanceTimersByTimeAsync(SECOND);
    expect(engine.runSyncCycle).toHaveBeenCalledTimes(1);
    expect(engine.startPush).toHaveBeenCalledTimes(1);
    isLinkUp.mockRestore();
    vi.unstubAllGlobals();
  });

  it('sends nothing to a server that is silent, and asks it again each time', async () => {
    const ask = vi.fn().mockRejectedValue(new TypeError('Failed to fetch'));
    vi.stubGlobal('fetch', ask);
    syncService.startPeriodicSync();
    await vi.advanceTimersByTimeAsync(0);
    // The link is up but the server doesn't answer, so the two readings differ, and the push
    // depends on the second.
    expect([syncService.getIsOnline(), syncService.getIsReachable()]).toEqual([true, false]);
    syncService.pushAfterMutation();
    await vi.advanceTimersByTimeAsync(14 * SECOND);
    expect(engine.startPush).not.toHaveBeenCalled();
    ask.mockResolvedValue(new Response());
    await vi.advanceTimersByTimeAsync(SECOND);
    expect(engine.startPush).toHaveBeenCalledTimes(1);
    vi.unstubAllGlobals();
  });

  it('waits for a running sync', async () => {
    engine.runSyncCycle.mockImplementationOnce(async () => {
      syncService.pushAfterMutation();
      expect(engine.startPush).not.toHaveBeenCalled();
      emitSyncPhase('done');
    });
    await syncService.sync('periodic');
    expect(engine.startPush).toHaveBeenCalledTimes(1);
  });
});

describe('the push before a sign-out', () => {
  it('fails while anything is left, and keeps every later sync from running', async () => {
    // The push itself reports `COMPLETE`; what decides is the count of changes still queued.
    vi.mocked(databaseService.getPendingChangeCount).mockResolvedValue(3);
    await expect(syncService.syncBeforeLogout()).rejects.toThrow(
      'Pre-logout push failed: 3 change(s) could not be synced.',
    );
    await syncService.sync('manual');
    syncService.pushAfterMutation();
    expect(engine.runSyncCycle).not.toHaveBeenCalled();
    expect(engine.startPush).toHaveBeenCalledOnce();
  });

  it('has the queue to itself also when a sync was about to start', async () => {
    void syncService.sync('any');
    // The sync is still preparing when the sign-out begins, and must notice the pause before it
    // starts its cycle.
    await syncService.syncBeforeLogout();
    await vi.advanceTimersByTimeAsync(SECOND);
    expect([engine.startPush.mock.calls.length, engine.runSyncCycle.mock.calls.length]).toEqual([1, 0]);
  });

  it('fails when nobody can tell what is left', async () => {
    // An unknown count is not taken for zero, as a sign-out could then lose changes unnoticed.
    vi.mocked(databaseService.getPendingChangeCount).mockRejectedValue(new Error('no such database'));
    await expect(syncService.syncBeforeLogout()).rejects.toThrow('no such database');
  });

  it('gives up a push that hangs', async () => {
    engine.startPush.mockImplementation(() => new Promise(() => undefined));
    const leaving = syncService.syncBeforeLogout();
    await vi.advanceTimersByTimeAsync(10 * SECOND);
    // Resolves although the push never ended, since the count of pending changes is zero. With
    // changes left it would reject instead.
    await leaving;
    expect(syncService.paused).toBe(true);
  });
});
