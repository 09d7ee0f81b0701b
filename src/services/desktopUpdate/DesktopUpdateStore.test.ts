/*
 * Runs the update store against a fake host and a mocked clock. The store keeps its version, due
 * time and restart flag in module variables, so startStore imports a new copy for each test. The
 * download helper speaks through the listener which the store gave the host, so it reaches nobody
 * until a test has subscribed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';

const page = installBrowserGlobals();
const HOUR_MS = 60 * 60_000;

type UpdateListener = (event: { name: string; data?: { version?: string } }) => void;

const host = {
  listener: undefined as UpdateListener | undefined,
  install: vi.fn<() => Promise<void>>(),
  subscribe(listener: UpdateListener) {
    host.listener = listener;
    return () => {};
  },
};

async function startStore() {
  vi.resetModules();
  const store = await import('./DesktopUpdateStore');
  // Imported after the reset, like the store, so that the spies sit on the same databaseService
  // the store calls. Were isReady false, the flush would count as done without calling persistNow.
  const { databaseService } = await import('../../database/databaseService');
  vi.spyOn(databaseService, 'isReady').mockReturnValue(true);
  const persist = vi.spyOn(databaseService, 'persistNow').mockResolvedValue(true);
  return { ...store, persist };
}

const download = (version: string) => host.listener?.({ name: 'downloaded', data: { version } });

beforeEach(() => {
  page.reset();
  vi.useFakeTimers();
  host.install.mockReset().mockResolvedValue();
  Object.assign(globalThis, { __desktopUpdate: host });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  Reflect.deleteProperty(globalThis, '__desktopUpdate');
});

test('the banner shows a day after the first download, and "Later" hides it for another day', async () => {
  const store = await startStore();
  store.subscribeDesktopUpdate(() => {});
  // With no version waiting, this snooze changes nothing; the wait begins with the download below.
  store.snoozeUpdateBanner();
  download('3.14.0');
  vi.advanceTimersByTime(20 * HOUR_MS);
  // At hour 20 the newer version replaces the name but leaves the due time at hour 24, four hours
  // on.
  download('3.14.1');
  expect([store.getDownloadedVersion(), store.isBannerDue()]).toEqual(['3.14.1', false]);
  vi.advanceTimersByTime(4 * HOUR_MS);
  expect(store.isBannerDue()).toBe(true);
  store.snoozeUpdateBanner();
  vi.advanceTimersByTime(23 * HOUR_MS);
  expect(store.isBannerDue()).toBe(false);
  vi.advanceTimersByTime(HOUR_MS);
  expect(store.isBannerDue()).toBe(true);
});

test('two presses restart once, also when the save fails; a restart that does nothing ends after a minute', async () => {
  const store = await startStore();
  store.persist.mockResolvedValue(false);
  // The first call sets the restarting flag before its first await, so the second finds it set and
  // returns false.
  const presses = await Promise.all([store.restartToUpdate(), store.restartToUpdate()]);
  expect(presses).toEqual([true, false]);
  expect([store.persist.mock.calls.length, host.install.mock.calls.length]).toEqual([1, 1]);
  expect(store.isUpdateRestarting()).toBe(true);
  vi.advanceTimersByTime(store.RESTART_WATCHDOG_MS);
  expect(store.isUpdateRestarting()).toBe(false);
});

test('a save that never ends installs nothing', async () => {
  const store = await startStore();
  store.persist.mockReturnValue(new Promise(() => {}));
  const restart = store.restartToUpdate();
  // Five minutes is the limit of the save; the race then yields 'timed-out', and the attempt ends
  // before the updater is asked.
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  expect(await restart).toBe(false);
  expect([host.install.mock.calls.length, store.isUpdateRestarting()]).toEqual([0, false]);
});
