/*
 * Checks on a fake clock that the timed waits end when they should and leave neither a timer nor a
 * listener behind.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SyncCancelledError } from '../calls/SyncCancelledError';
import { abortableSleep, settleWithin } from './waiting';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('an aborted signal ends the wait at once and leaves no timer', async () => {
  await expect(abortableSleep(1000, AbortSignal.abort())).rejects.toBeInstanceOf(SyncCancelledError);

  // The second case aborts while the timer is already running, so `cancel` has to clear it before
  // it rejects.
  const controller = new AbortController();
  const wait = abortableSleep(1000, controller.signal);
  controller.abort();
  await expect(wait).rejects.toMatchObject({ name: 'SyncCancelledError', message: 'Sync cancelled' });
  expect(vi.getTimerCount()).toBe(0);
});

test('a wait that ends stops listening to its signal', async () => {
  const { signal } = new AbortController();
  // The signal may outlive many waits; without the removal each finished one would leave its
  // listener there.
  const removed = vi.spyOn(signal, 'removeEventListener');
  const wait = abortableSleep(1000, signal);
  await vi.advanceTimersByTimeAsync(1000);
  await wait;
  expect(removed).toHaveBeenCalledTimes(1);
});

test('a bounded wait ends with the promise, however it settles, or with the time', async () => {
  await settleWithin(Promise.reject(new Error('handled by its owner')), 1000);
  expect(vi.getTimerCount()).toBe(0);

  // This promise never settles, so only the timer can end the wait, and it resolves rather than
  // rejects.
  const wait = settleWithin(new Promise(() => {}), 1000);
  await vi.advanceTimersByTimeAsync(1000);
  await expect(wait).resolves.toBeUndefined();
});
