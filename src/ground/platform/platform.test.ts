/*
 * Checks platform naming, store resets, the edit lock and the tracking of absences. These modules
 * keep state at module level, so every test imports them dynamically, after the registry was reset
 * and the globals and clock it needs were set. A static import would carry state from one test
 * into the next.
 */
import { AppState, type AppStateStatus, Platform } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const listeners: ((state: AppStateStatus) => void)[] = [];
/**
 * Reaches only listeners added through the mocked `addEventListener`; `currentState` goes on
 * saying 'active'.
 */
const moveTo = (state: AppStateStatus) => {
  for (const listener of listeners) listener(state);
};

beforeEach(() => {
  vi.resetModules();
  vi.useFakeTimers();
  // Modules of an earlier test must not hear the moves of a later one.
  listeners.length = 0;
  vi.spyOn(AppState, 'currentState', 'get').mockReturnValue('active');
  vi.spyOn(AppState, 'addEventListener').mockImplementation((_event, listener) => {
    listeners.push(listener);
    return { remove: vi.fn() };
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// Either sign makes a desktop window: the token in the user agent, or a bridge that is merely
// truthy, such as an empty object.
test.each([
  ['web', 'Mozilla/5.0 Electron/40.1', undefined, 'desktop window'],
  ['web', 'Mozilla/5.0', {}, 'desktop window'],
  ['web', 'Mozilla/5.0', undefined, 'browser'],
  ['ios', '', undefined, 'ios'],
  ['windows', '', undefined, 'unknown'],
])('on %s with the user agent "%s" and the bridge %o: %s', async (os, userAgent, bridge, platform) => {
  vi.spyOn(Platform, 'OS', 'get').mockReturnValue(os as typeof Platform.OS);
  vi.stubGlobal('navigator', { userAgent });
  vi.stubGlobal('__electronSecure', bridge);
  const { getRuntimePlatform } = await import('./getRuntimePlatform');
  const { settings } = await import('../../config/settings');
  expect(getRuntimePlatform()).toBe(platform === 'desktop window' ? settings.desktopPlatformName : platform);
});

test('resets run in the order of the first registration, past one that fails', async () => {
  const { registerStoreReset, resetAllStores } = await import('./StoreResetRegistry');
  vi.spyOn(console, 'warn').mockReturnValue();
  resetAllStores();
  const log: string[] = [];
  registerStoreReset('a', () => log.push('old a'));
  registerStoreReset('broken', () => {
    throw new Error('reset');
  });
  registerStoreReset('b', () => log.push('b'));
  registerStoreReset('a', () => log.push('new a'));
  resetAllStores();
  // Registering 'a' again replaces its callback but keeps its place ahead of 'b'. The reset that
  // throws costs one warning and doesn't stop those after it.
  expect(log).toEqual(['new a', 'b']);
  expect(console.warn).toHaveBeenCalledOnce();
});

test('the edit lock is held by components and freed with the account', async () => {
  const { useDesktopEditLockStore: store } = await import('./useDesktopEditLockStore');
  const { resetAllStores } = await import('./StoreResetRegistry');
  const changed = vi.fn();
  store.subscribe(changed);
  store.getState().unlock('x');
  expect(changed).not.toHaveBeenCalled();
  store.getState().lock('x');
  store.getState().lock('x');
  expect(changed).toHaveBeenCalledOnce();
  // Holders are a set and not a count: one unlock frees what 'x' locked twice.
  store.getState().unlock('x');
  expect(store.getState().lockedBy.size).toBe(0);
  store.getState().lock('y');
  resetAllStores();
  expect(store.getState().lockedBy.size).toBe(0);
});

test('knows whether the app was away', async () => {
  const at = (time: string) => Date.parse(`2025-03-01T${time}Z`);
  vi.setSystemTime(at('09:00:00'));
  const { appSuspensionTracker: tracker, wasSuspendedDuring } = await import('./appSuspensionTracker');
  vi.setSystemTime(at('10:00:00'));
  moveTo('background');
  vi.setSystemTime(at('10:02:00'));
  // A second 'background' doesn't restart the absence: its start, read below, is still 10:00:00.
  moveTo('background');
  expect(tracker.isAway()).toBe(true);
  vi.setSystemTime(at('10:05:00'));
  moveTo('active');
  expect(tracker.wasSuspendedSince(at('09:59:00'))).toBe(true);
  expect(tracker.wasSuspendedSince(at('10:06:00'))).toBe(false);
  vi.setSystemTime(at('10:05:05'));
  // The return was at 10:05:00, so a grace of 5,000 ms still covers 10:05:05 but not 10:05:06.
  expect(tracker.absenceExplainsFailureSince(at('09:59:00'), 5_000)).toBe(true);
  vi.setSystemTime(at('10:05:06'));
  expect(tracker.absenceExplainsFailureSince(at('09:59:00'), 5_000)).toBe(false);
  // Taking the start of the absence clears it, so the second call finds null.
  expect([tracker.takeUnsettledBackground(), tracker.takeUnsettledBackground()]).toEqual([
    at('10:00:00'),
    null,
  ]);

  // No state change is reported here; lateness alone tells. A timer of 10 s seen after 16 s is 6 s
  // late and means a suspension, while 4 s late doesn't.
  const start = at('10:05:06');
  vi.setSystemTime(start + 16_000);
  expect(wasSuspendedDuring(start, { armedAt: start, delayMs: 10_000 })).toBe(true);
  vi.setSystemTime(start + 14_000);
  expect(wasSuspendedDuring(start, { armedAt: start, delayMs: 10_000 })).toBe(false);
});
