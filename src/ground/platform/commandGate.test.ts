/*
 * Exercises the gate that data-changing commands pass through: queues per domain, draining,
 * refusal while an account closes, and waiting for other windows and for snapshots. Tests hold a
 * command or write open with a deferred promise, check what has to wait, then settle it and check
 * what follows. The gate is imported anew before each test, because queues, probe and listener
 * outlive a single call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';

const page = installBrowserGlobals();
let gate: typeof import('./commandGate');

beforeEach(async () => {
  page.reset();
  // Without this, the command that never ends in the time limit test would still block the care
  // plan queue in later tests.
  vi.resetModules();
  gate = await import('./commandGate');
});
// `settleAll` relies on a real timeout and would hang if the fake clock stayed on.
afterEach(() => vi.useRealTimers());

const CLOSING = 'The account is closing; this change was not saved.';

/**
 * The promise constructor runs its callback at once, so `settle` is already the real resolver when
 * it is returned.
 */
function deferred() {
  let settle = () => {};
  const promise = new Promise<void>((resolve) => {
    settle = resolve;
  });
  return { promise, settle };
}

/** Long enough for every promise that can settle now. */
const settleAll = () => new Promise((resolve) => setTimeout(resolve, 0));

test('commands of one domain run one after another, those of two domains together', async () => {
  const log: string[] = [];
  const first = deferred();
  const failing = gate.runCarePlanCommand(async () => {
    log.push('care 1');
    await first.promise;
    throw new Error('not saved');
  });
  const second = gate.runCarePlanCommand(async () => log.push('care 2'));
  // Awaited while the first care plan command is still held, so this would hang if the two domains
  // shared a queue.
  await gate.runEncounterServicesCommand(async () => log.push('session'));
  expect(log).toEqual(['care 1', 'session']);
  first.settle();
  // The first command fails, yet the second still runs: a rejection must not stop the queue.
  await expect(failing).rejects.toThrow('not saved');
  await second;
  expect(log).toEqual(['care 1', 'session', 'care 2']);
});

test('draining waits for commands queued and writes tracked in the meantime', async () => {
  const write = deferred();
  const log: string[] = [];
  // The outer command finishes without awaiting the inner one, and the inner one only tracks its
  // write. Draining therefore has to look again for work that appeared after it began.
  void gate.runCarePlanCommand(async () => {
    void gate.runCarePlanCommand(async () => {
      gate.trackCommand(write.promise.then(() => log.push('written')));
    });
  });
  const drained = gate.drainCommands().then((isDrained) => log.push(`drained ${isDrained}`));
  await settleAll();
  expect(log).toEqual([]);
  write.settle();
  await drained;
  expect(log).toEqual(['written', 'drained true']);
});

test('draining gives up after 15 seconds', async () => {
  vi.useFakeTimers();
  void gate.runCarePlanCommand(() => new Promise(() => {}));
  const drained = gate.drainCommands();
  await vi.advanceTimersByTimeAsync(14_999);
  // `drained` comes first in the race, so it would win if it had already settled at 14,999 ms.
  const isPending = await Promise.race([drained, Promise.resolve('pending')]);
  expect(isPending).toBe('pending');
  await vi.advanceTimersByTimeAsync(1);
  expect(await drained).toBe(false);
});

test('a closing account refuses new commands and finishes those it has', async () => {
  const refused: string[] = [];
  gate.setCommandRefusalListener((message) => refused.push(message));
  gate.setAdmissionProbe(() => 'frozen');
  expect(gate.commandAdmissionClosedReason()).toBe('frozen');
  // A probe that throws does not close admission: the command below is still accepted.
  gate.setAdmissionProbe(() => {
    throw new Error('probe');
  });

  const command = vi.fn(async () => 'done');
  const admitted = gate.runCarePlanCommand(command);
  await gate.runWithAdmissionClosed(async () => {
    // A nested closing, whether or not it fails, must not reopen admission for the outer one.
    await gate.runWithAdmissionClosed(async () => {}).catch(() => {});
    gate.setAdmissionProbe(() => 'frozen');
    const late = gate.runCarePlanCommand(command);
    // The listener is told during the call itself, before the rejection is awaited. The closing
    // message is used although the probe now says "frozen".
    expect(refused).toEqual([CLOSING]);
    await expect(late).rejects.toMatchObject({ name: 'CommandAdmissionClosedError', message: CLOSING });
    expect(gate.areDataWritesRefused()).toBe(false);
    expect(await admitted).toBe('done');
  });
  // One call, from the admitted command; the refused one never started.
  expect(command).toHaveBeenCalledOnce();
  gate.setAdmissionProbe(null);
  expect(gate.isCommandAdmissionClosed()).toBe(false);
});

test('waits until no window is in the middle of a write', async () => {
  const own = deferred();
  gate.trackCommand(own.promise);
  const otherWindow = deferred();
  void page.locks.request(gate.COMMANDS_LOCK_NAME, { mode: 'shared' }, () => otherWindow.promise);
  // This window's write and the other window's lock are both still held, so the limited wait ends
  // with false.
  expect(await gate.waitForOtherWindowsCommands(5)).toBe(false);
  own.settle();
  const free = gate.waitForOtherWindowsCommands();
  otherWindow.settle();
  expect(await free).toBe(true);
});

test('works without named locks', async () => {
  // Stands for a platform without the Web Locks API, where commands must still run and the wait
  // must not block.
  Object.defineProperty(navigator, 'locks', { value: undefined, configurable: true });
  expect(await gate.runCarePlanCommand(async () => 1)).toBe(1);
  expect(await gate.waitForOtherWindowsCommands()).toBe(true);
});

test('a snapshot holds back those who wait for it until its writes have settled', async () => {
  const write = deferred();
  gate.trackCommand(write.promise);
  // Taken after the write is tracked, so that the write belongs to the snapshot.
  gate.snapshotPendingCommands();
  const passed = vi.fn();
  void gate.awaitCommandSnapshot().then(passed);
  await settleAll();
  expect(passed).not.toHaveBeenCalled();
  write.settle();
  await settleAll();
  expect(passed).toHaveBeenCalledOnce();
});
