/*
 * Drives the lock latch and the listener set through the host-side calls, and reads them back
 * through the bridge.
 */
import { expect, test, vi } from 'vitest';
import { createDeviceLock } from './createDeviceLock';

test('a lock is told once, also after the machine was unlocked again', () => {
  const { bridge, onMachineLocked, onMachineAwake } = createDeviceLock();
  onMachineAwake('resume');
  expect(bridge.consumeDeviceLocked()).toBe(false);
  onMachineLocked('suspend');
  // Two locks before one question still give a single true, since the latch is a flag and not a
  // count.
  onMachineLocked('lock-screen');
  onMachineAwake('unlock-screen');
  expect([bridge.consumeDeviceLocked(), bridge.consumeDeviceLocked()]).toEqual([true, false]);
});

test('each listener hears every event once, whatever another one does', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { bridge, onMachineLocked } = createDeviceLock();
  // Registered first, so that the next listener is reached only if the loop survives the throw.
  bridge.subscribe(() => {
    throw new Error('broken');
  });
  const listener = vi.fn();
  bridge.subscribe(listener);
  // The set holds the same function once, so this one stop() ends both subscriptions and "suspend"
  // goes unheard.
  const stop = bridge.subscribe(listener);
  bridge.subscribe('not a function' as never)();
  onMachineLocked('lock-screen');
  stop();
  onMachineLocked('suspend');
  expect(listener.mock.calls).toEqual([['lock-screen']]);
  expect(warn).toHaveBeenCalledWith('[device-lock] power event listener threw', expect.any(Error));
  warn.mockRestore();
});
