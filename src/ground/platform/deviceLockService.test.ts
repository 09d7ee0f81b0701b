/*
 * Checks what the app decides on its return to the foreground, against made-up host bridges on the
 * global object. The service remembers whether locks can be told for as long as its module lives,
 * so `serviceWith` sets the bridge first and then imports a fresh copy.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const page = globalThis as { __deviceLock?: unknown };

async function serviceWith(bridge: unknown) {
  page.__deviceLock = bridge;
  vi.resetModules();
  return (await import('./deviceLockService')).deviceLockService;
}

beforeEach(() => vi.spyOn(console, 'warn').mockImplementation(() => {}));
afterEach(() => {
  delete page.__deviceLock;
  vi.restoreAllMocks();
});

function latch() {
  const state = { locked: false };
  // Reading clears the latch, so one lock is reported once.
  const consumeDeviceLocked = () => {
    const { locked } = state;
    state.locked = false;
    return locked;
  };
  return { state, bridge: { isSupported: () => true, consumeDeviceLocked } };
}

test('locks for a lock of the machine once, and otherwise only after two minutes', async () => {
  const { state, bridge } = latch();
  const service = await serviceWith(bridge);
  // The limit is inclusive: 120,000 ms locks, one millisecond less doesn't.
  expect(service.decideAfterBackground(119_999)).toBe('device-stayed-unlocked');
  expect(service.decideAfterBackground(120_000)).toBe('background-timeout');
  state.locked = true;
  expect(service.decideAfterBackground(5_000)).toBe('device-locked');
  expect(service.decideAfterBackground(5_000)).toBe('device-stayed-unlocked');
});

test('locks on every return when nobody can tell', async () => {
  const fails = () => {
    throw new Error('bridge broke');
  };
  // No bridge, a failing support check and a failing read all end as 'unsupported', which locks
  // even after 1 ms.
  const bridges = [
    undefined,
    { isSupported: fails },
    { isSupported: () => true, consumeDeviceLocked: fails },
  ];
  for (const bridge of bridges) {
    const service = await serviceWith(bridge);
    expect(service.decideAfterBackground(1)).toBe('unsupported');
  }
});
