// @vitest-environment jsdom
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { act, cleanup, render } from '@testing-library/react';
import { addDays } from 'date-fns';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { bumpAppDataWriteEpoch } from '../../database/base/appDataWriteEpoch';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';
import { useDesktopEditLock } from './useDesktopEditLock';
import { useFollowStoredData } from './useFollowStoredData';
import { useOnSyncLanded } from './useOnSyncLanded';

const Stack = createPlainStack();
const navigation = createNavigationContainerRef<{ Form: undefined; Other: undefined }>();
/**
 * Counts the reads that `useFollowStoredData` asks for; the counter below counts the direct calls
 * of `useOnSyncLanded`.
 */
let readings = 0;
let callsAfterSync = 0;
/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses has to be hoisted as well.
 * `land` plays the end of a sync by calling every registered listener.
 */
const sync = vi.hoisted(() => {
  const listeners = new Set<() => void>();
  const land = () => {
    for (const listener of listeners) listener();
  };
  return { listeners, land };
});

vi.mock('../../services/sync/onSyncLanded', () => ({
  onSyncLanded: (listener: () => void) => {
    sync.listeners.add(listener);
    return () => sync.listeners.delete(listener);
  },
}));

/**
 * Runs the hooks under test together on one screen, with the edit lock always requested, so that
 * only being in front decides whether it is held.
 */
function Form() {
  useDesktopEditLock(true);
  useFollowStoredData(() => {
    readings += 1;
  });
  useOnSyncLanded(() => {
    callsAfterSync += 1;
  });
  return null;
}

const Other = () => null;

beforeEach(() => {
  // Only the date and intervals are faked; other timers, such as `setTimeout`, stay real. The
  // clock starts at noon, well away from a change of day.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date(2026, 2, 11, 12) });
  readings = 0;
  callsAfterSync = 0;
  render(
    <NavigationContainer ref={navigation}>
      <Stack.Navigator>
        <Stack.Screen name="Form" component={Form} />
        <Stack.Screen name="Other" component={Other} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
});
// Unmounts while the fake timers are still in place, so that intervals started under them are also
// cleared under them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const cover = () => act(async () => navigation.navigate('Other'));
const uncover = () => act(async () => navigation.goBack());

test('a screen under another one keeps nobody from leaving, and holds on to its edit when it is back', async () => {
  const isLocked = () => useDesktopEditLockStore.getState().lockedBy.size > 0;
  expect(isLocked()).toBe(true);
  await cover();
  expect(isLocked()).toBe(false);
  await uncover();
  expect(isLocked()).toBe(true);
});

// The first round trip writes nothing and must not cause a read; the second has a write while the
// screen is hidden, which is read only on the return.
test('a screen that comes back reads again when anything was written meanwhile', async () => {
  await cover();
  await uncover();
  expect(readings).toBe(0);
  await cover();
  bumpAppDataWriteEpoch();
  expect(readings).toBe(0);
  await uncover();
  expect(readings).toBe(1);
});

// Two syncs behind the cover give one call on the return, not two. The last landing comes without
// a new write epoch and must not add a call.
test('a hidden screen looks at what syncs have brought once, when it is back', async () => {
  const land = () =>
    act(async () => {
      bumpAppDataWriteEpoch();
      sync.land();
    });
  await cover();
  await land();
  await land();
  expect(callsAfterSync).toBe(0);
  await uncover();
  expect(callsAfterSync).toBe(1);
  await land();
  expect(callsAfterSync).toBe(2);
  await act(async () => sync.land());
  expect(callsAfterSync).toBe(2);
});

test('a new day is a reason to read again, for a hidden screen once it is back', async () => {
  // Moves the date on by a day, then lets 30 seconds of intervals pass so that a periodic check
  // can notice it.
  const passMidnight = () =>
    act(async () => {
      vi.setSystemTime(addDays(new Date(), 1));
      vi.advanceTimersByTime(30_000);
    });
  await passMidnight();
  expect([readings, callsAfterSync]).toEqual([1, 1]);
  await cover();
  await passMidnight();
  expect([readings, callsAfterSync]).toEqual([1, 1]);
  await uncover();
  expect([readings, callsAfterSync]).toEqual([2, 2]);
});
