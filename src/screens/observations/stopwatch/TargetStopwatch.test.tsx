// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { NavigationContext, type NavigationProp, type ParamListBase } from '@react-navigation/native';
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { deviceStorage } from '../../../ground/storage/deviceStorage';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { afterStopwatchWrites } from '../../../services/sessions/stopwatchStorage';
import { stopwatchCountKey, stopwatchKey } from '../../../shared/time/stopwatchFormat';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { CollectionView } from '../frame/collectionView';
import { type TargetStopwatch, TargetStopwatchProvider, useTargetStopwatch } from './TargetStopwatch';

/**
 * Built from the same session and target ids that timed() passes to the provider, so the tests can
 * clear or spoil the very entries it uses.
 */
const KEY = stopwatchKey('session', 'target');
const COUNT_KEY = stopwatchCountKey('session', 'target');
const START = new Date('2026-03-02T10:00:00Z').getTime();

/**
 * Probe replaces it at each render. Read it afresh after every act, since a copy kept from before
 * would show an old state.
 */
let stopwatch: TargetStopwatch;
/**
 * Takes the place of both store actions. The arguments tell them apart: a rate comes with a count
 * before its milliseconds.
 */
const record = vi.fn();

/** Of the screen: "focus" and "blur". */
const listeners = new Map<string, Set<() => void>>();
/**
 * isFocused stays true even after a blur, so only the emitted events tell the hooks that the focus
 * has changed.
 */
const navigation = {
  isFocused: () => true,
  addListener(type: string, listener: () => void) {
    listeners.set(type, (listeners.get(type) ?? new Set()).add(listener));
    return () => listeners.get(type)?.delete(listener);
  },
} as unknown as NavigationProp<ParamListBase>;
/**
 * Waits inside act for the stopwatch's storage work, so that what the event sets off has settled
 * before the test goes on.
 */
const emit = (type: 'focus' | 'blur') =>
  act(async () => {
    for (const listener of listeners.get(type) ?? []) listener();
    await afterStopwatchWrites(() => undefined);
  });

function Probe() {
  stopwatch = useTargetStopwatch();
  return null;
}

/**
 * The target is spread last and always wins over one in the view. The cast lets the tests leave
 * out the fields that they don't need.
 */
function timed(target: Partial<TargetListItem>, view: Partial<CollectionView> = {}) {
  const shown = { encounterAssignmentId: 'session', isInProgress: true, isLiveMode: true, ...view, target };
  return (
    <NavigationContext.Provider value={navigation}>
      <TargetStopwatchProvider view={shown as CollectionView} targetId="target">
        <Probe />
      </TargetStopwatchProvider>
    </NavigationContext.Provider>
  );
}

/**
 * Waits for the stored entries to be read before a test presses anything. The returned function
 * closes the screen but leaves the device storage as it is, so a second open() acts as a return to
 * the screen.
 */
async function open(target: Partial<TargetListItem> = {}, view: Partial<CollectionView> = {}) {
  const { unmount } = render(timed(target, view));
  await act(async () => afterStopwatchWrites(() => undefined));
  return unmount;
}
/**
 * Moves the clock and fires the ticks on the way, whereas vi.setSystemTime moves the clock without
 * a tick.
 */
const after = (ms: number) => act(() => vi.advanceTimersByTime(ms));

beforeEach(async () => {
  // Timeouts and promises stay real, because the awaited storage calls might otherwise never
  // settle.
  vi.useFakeTimers({ now: START, toFake: ['Date', 'setInterval', 'clearInterval'] });
  // The reset also drops the return value, so it is set again; true means that the store took the
  // observation.
  record.mockReset().mockReturnValue(true);
  useDataCollectionStore.setState({ addDurationObservation: record, addRateObservation: record });
  // The storage outlives a single test, and an entry left in it would be picked up by the next
  // one.
  await deviceStorage.multiRemove([KEY, COUNT_KEY]);
});
// Unmounting comes first, while clearInterval is still the fake one that matches the running tick.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Only 5 seconds are ticked. The other 295 pass with the screen closed, and the full 300 still
// read 05:00.
it('goes on counting while its screen is closed', async () => {
  const leave = await open();
  act(() => stopwatch.start());
  after(5_000);
  leave();
  vi.setSystemTime(START + 300_000);
  await open();
  expect(stopwatch).toMatchObject({ isRunning: true, formattedTime: '05:00' });
});

// The first run is paused at 5 seconds and the second starts from there, so a clock set back by
// 300 seconds must leave 00:05 standing. Seven more seconds make 00:12, which a second setback
// under the open screen must not change.
it('loses nothing of its time to a clock that is set back', async () => {
  const leave = await open();
  act(() => stopwatch.start());
  after(5_000);
  act(() => void stopwatch.stop());
  act(() => stopwatch.start());
  leave();
  vi.setSystemTime(START - 300_000);
  await open();
  expect(stopwatch).toMatchObject({ isRunning: true, formattedTime: '00:05' });
  after(7_000);
  vi.setSystemTime(START - 600_000);
  after(100);
  expect(stopwatch.formattedTime).toBe('00:12');
});

// 125 seconds read 02:05. The screen is opened again 900 seconds after the start, but time that
// passes during a pause doesn't count.
it('keeps a paused time, and starts from zero after an entry that can not be read', async () => {
  const leave = await open();
  act(() => stopwatch.start());
  after(125_000);
  act(() => void stopwatch.stop());
  leave();
  vi.setSystemTime(START + 900_000);
  const leaveAgain = await open();
  expect(stopwatch).toMatchObject({ isRunning: false, isPaused: true, formattedTime: '02:05' });
  leaveAgain();

  await deviceStorage.setItem(KEY, 'no json');
  await open();
  expect(stopwatch.formattedTime).toBe('00:00');
});

// 800 ms hold no whole second, so the store isn't asked and the time is simply reset. 12,400 ms
// are offered to it; if it refuses, the time stays at 00:12 and is not lost.
it.each([
  [800, true, 0, '00:00'],
  [12_400, true, 1, '00:00'],
  [12_400, false, 1, '00:12'],
])('stopped after %i ms, with a store that answers %s', async (ms, answer, recorded, shown) => {
  record.mockReturnValue(answer);
  await open();
  act(() => stopwatch.start());
  after(ms);
  act(() => stopwatch.stopAndRecord());
  expect(record).toHaveBeenCalledTimes(recorded);
  expect(stopwatch.formattedTime).toBe(shown);
});

// The stopwatch is stopped before the session is checked, so it ends up paused with its 9 seconds
// kept instead of reset.
it('records nothing for a session while another one is loaded', async () => {
  await open({}, { isOtherSessionLoaded: true });
  act(() => stopwatch.start());
  after(9_000);
  act(() => stopwatch.stopAndRecord());
  expect(record).not.toHaveBeenCalled();
  expect(stopwatch).toMatchObject({ isPaused: true, formattedTime: '00:09' });
});

const PERIOD = { formOfMeasureDetail: 'rate_observation_period', observationPeriodSeconds: 60 } as const;

// The tick at 59.9 seconds must not end the period and the one at 60 must, with no press in
// between. Both events are recorded, and the count is back at zero afterwards.
it('ends an observation period in time, with the events counted in it', async () => {
  await open(PERIOD);
  act(() => stopwatch.startPeriod());
  act(() => stopwatch.countEvent());
  act(() => stopwatch.countEvent());
  after(59_900);
  expect(record).not.toHaveBeenCalled();
  after(100);
  expect(record.mock.calls).toEqual([['target', 2, 60_000]]);
  expect(stopwatch).toMatchObject({ isRunning: false, isPaused: false, periodCount: 0 });
});

// The 45 seconds already exceed the new length of 30, so the new render alone must end the period,
// without another tick.
it('ends a period that is shortened under way once its time is over', () => {
  const { rerender } = render(timed(PERIOD));
  act(() => stopwatch.startPeriod());
  after(45_000);
  act(() => stopwatch.countEvent());
  rerender(timed({ ...PERIOD, observationPeriodSeconds: 30 }));
  expect(record).toHaveBeenCalledOnce();
});

// 300 seconds have gone by on the clock, but the period is recorded with its own 60,000 ms.
it('gives a period that ended while the screen was closed no more than its length', async () => {
  const leave = await open(PERIOD);
  act(() => stopwatch.startPeriod());
  act(() => stopwatch.countEvent());
  leave();
  vi.setSystemTime(START + 300_000);
  // The time is known before the events that were counted in it.
  let tellCount: (text: string) => void = () => {};
  // Holds back the stored count until the test calls tellCount. Until then the period is over but
  // its count unknown, and recording it would lose the event.
  const count = new Promise<string>((settle) => {
    tellCount = settle;
  });
  // Taken before the spy is set, so that the other keys still reach the real read instead of
  // calling the mock again.
  const { getItem } = deviceStorage;
  vi.spyOn(deviceStorage, 'getItem').mockImplementation((key) => (key === COUNT_KEY ? count : getItem(key)));
  await open(PERIOD);
  expect(record).not.toHaveBeenCalled();
  await act(async () => tellCount('1'));
  expect(record.mock.calls).toEqual([['target', 1, 60_000]]);
});

// Removing both entries plays the part of another screen that has recorded the period and reset
// it. On focus this screen must adopt that state and drop its own event.
it('records nothing that another screen has recorded while this one was out of focus', async () => {
  await open(PERIOD);
  act(() => stopwatch.startPeriod());
  act(() => stopwatch.countEvent());
  await emit('blur');
  // Longer than the period, yet nothing may be recorded, because the stopwatch rests while the
  // screen is out of focus.
  after(90_000);
  expect(record).not.toHaveBeenCalled();
  await deviceStorage.multiRemove([KEY, COUNT_KEY]);
  await emit('focus');
  after(100);
  expect(record).not.toHaveBeenCalled();
  expect(stopwatch).toMatchObject({ isRunning: false, isPaused: false, periodCount: 0 });
});

it.each(['has', 'has no'])(
  'goes on after its screen was out of focus, when the device %s room',
  async (room) => {
    // Opened before the writes are made to fail, so both cases start from the same state.
    await open(PERIOD);
    // With every write refused, the device never learns of this run, and the screen has to go on
    // from what it holds itself.
    if (room === 'has no') vi.spyOn(deviceStorage, 'setItem').mockRejectedValue(new Error('full'));
    act(() => stopwatch.startPeriod());
    act(() => stopwatch.countEvent());
    await emit('blur');
    after(45_000);
    await emit('focus');
    // One tick is needed to show the time: 45.1 seconds read 00:45. The 15 seconds that follow
    // carry it past 60, and the record is still exactly 60,000 ms.
    after(100);
    expect(stopwatch).toMatchObject({ isRunning: true, formattedTime: '00:45', periodCount: 1 });
    after(15_000);
    expect(record.mock.calls).toEqual([['target', 1, 60_000]]);
  },
);
