/*
 * Checks the held retry for a full device and the busy holds, on a fake clock. The retry is a
 * single slot that a newer action replaces, that running empties, and that age, a clock set back
 * or a store reset clears. Busy holds are checked for work that asks or releases more than once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { acquireBusyHold, isAppBusy, withLazyBusyHold } from '../base/busyHolds';
import {
  hasHeldDeviceFullRetry,
  heldDeviceFullRetryRemainingMs,
  holdDeviceFullRetry,
  runHeldDeviceFullRetry,
} from './deviceFullNotice';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('holds the last action that failed for lack of space for ten minutes', async () => {
  const action = vi.fn(async () => {
    throw new Error('still full');
  });
  holdDeviceFullRetry(async () => undefined);
  holdDeviceFullRetry(action);
  vi.advanceTimersByTime(599_999);
  // 600,000 less 599,999 leaves one millisecond.
  expect(heldDeviceFullRetryRemainingMs()).toBe(1);
  await runHeldDeviceFullRetry();
  // The first run emptied the slot before calling the action, so this one finds nothing. The
  // action's error reaches neither call.
  await runHeldDeviceFullRetry();
  expect(action).toHaveBeenCalledTimes(1);

  // One millisecond past the limit, and one before the moment of holding.
  for (const change of [600_001, -1]) {
    holdDeviceFullRetry(action);
    vi.setSystemTime(Date.now() + change);
    expect(hasHeldDeviceFullRetry()).toBe(false);
  }
  holdDeviceFullRetry(action);
  resetAllStores();
  expect(hasHeldDeviceFullRetry()).toBe(false);
});

it('is busy while any work holds it, however often the work asks or releases', async () => {
  const release = acquireBusyHold();
  const lazy = withLazyBusyHold(async (hold, fails: boolean) => {
    if (!fails) return isAppBusy();
    hold();
    hold();
    throw new Error('failed');
  });
  await expect(lazy(true)).rejects.toThrow('failed');
  expect(isAppBusy()).toBe(true);
  release();
  release();
  // Work that never asks for the hold does not make the app busy.
  expect([isAppBusy(), await lazy(false)]).toEqual([false, false]);
});
