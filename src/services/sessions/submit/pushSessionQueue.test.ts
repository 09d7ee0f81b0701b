/*
 * Checks the time limit, the joining of runs and the notice to open screens, with the sending
 * itself replaced by a mock. The code under test reads the queue before and after a push, so its
 * result depends on what the mock leaves in the shared `queue`. Fake timers let the caps pass
 * without waiting.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { databaseService } from '../../../database/databaseService';
import { getSessionPendingChangeIds } from '../../../queries/pendingChangeReads';
import { noteWrittenRows } from '../../sync/cycle/pullCounters';
import { onSyncLanded } from '../../sync/onSyncLanded';
import { pushOnlyChanges } from '../../sync/push/pushOnlyChanges';
import { syncService } from '../../sync/syncService';
import { pushEndedSessionQueue, pushSessionQueue } from './pushSessionQueue';

// With the spy option the module keeps its own functions, and only the one given an implementation
// below is replaced.
vi.mock('../../../queries/pendingChangeReads', { spy: true });
vi.mock('../../sync/push/pushOnlyChanges', () => ({
  pushOnlyChanges: vi.fn(),
  listPushableChanges: vi.fn(),
}));

let queue: string[];
beforeEach(() => {
  vi.useFakeTimers();
  queue = ['change'];
  // Gives a copy at each reading, so a list read before the push isn't changed by it.
  vi.mocked(getSessionPendingChangeIds).mockImplementation(async () => [...queue]);
  vi.mocked(pushOnlyChanges).mockReset();
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('a session has been pushed when nothing of it is left in the queue', async () => {
  expect(await pushSessionQueue('s')).toBe(false);
  vi.mocked(pushOnlyChanges).mockImplementation(async () => {
    queue = [];
  });
  expect(await pushSessionQueue('s', databaseService.connectionGeneration, { withNoteRows: true })).toBe(
    true,
  );
  expect(pushOnlyChanges).toHaveBeenLastCalledWith(['change'], expect.any(AbortSignal), expect.any(Number), {
    withTargetLinks: true,
  });
  vi.mocked(pushOnlyChanges).mockRejectedValue(new Error('offline'));
  queue = ['change'];
  expect(await pushSessionQueue('s')).toBe(false);
});

test('a slow push is cut off and never holds the caller', async () => {
  let signal: AbortSignal | undefined;
  vi.mocked(pushOnlyChanges).mockImplementation((_ids, given) => {
    signal = given;
    return new Promise(() => undefined);
  });
  const pushed = pushSessionQueue('s');
  // The push is aborted at 3,000 − 500 = 2,500 ms. At 2,499 ms the signal is still quiet; 501 ms
  // more reach the cap, where the caller gets false although the push never settles.
  await vi.advanceTimersByTimeAsync(2_499);
  expect(signal?.aborted).toBe(false);
  await vi.advanceTimersByTimeAsync(501);
  expect(await pushed).toBe(false);
  expect(signal?.aborted).toBe(true);
});

test('calls during a run share one more run', async () => {
  const finish: (() => void)[] = [];
  vi.mocked(pushOnlyChanges).mockImplementation(() => new Promise((resolve) => finish.push(resolve)));
  // Ids are joined without regard to case. The first call starts a run, the other two share the
  // next: two pushes for three calls, while each caller still asks for the general push.
  const runs = [pushEndedSessionQueue('s'), pushEndedSessionQueue('S'), pushEndedSessionQueue('s')];
  await vi.waitFor(() => expect(finish).toHaveLength(1));
  finish[0]?.();
  await vi.waitFor(() => expect(finish).toHaveLength(2));
  finish[1]?.();
  await Promise.all(runs);
  expect(pushOnlyChanges).toHaveBeenCalledTimes(2);
  expect(syncService.pushAfterMutation).toHaveBeenCalledTimes(3);
});

test('open screens hear of it when the server has decided otherwise', async () => {
  const landed = vi.fn();
  const end = onSyncLanded(landed);
  await pushEndedSessionQueue('s');
  expect(landed).not.toHaveBeenCalled();
  // Raises the count of written rows during the push, which is what the notice depends on.
  vi.mocked(pushOnlyChanges).mockImplementation(async () => noteWrittenRows(1));
  await pushEndedSessionQueue('s');
  expect(landed).toHaveBeenCalledTimes(1);
  end();
});
