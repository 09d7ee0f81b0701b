// @vitest-environment jsdom
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page } from '../../../../../tests/support/installedBrowserGlobals';
import { createPlainStack } from '../../../../../tests/support/screens/plainStack';
import { setActiveAccount } from '../../../../ground/environment/environments';
import type { Session } from '../../../../services/sessions/list/Session';
import {
  pauseStopwatches,
  removeStopwatchState,
  saveStopwatchState,
} from '../../../../services/sessions/stopwatchStorage';
import { serializeStopwatch, stopwatchCountKey, stopwatchKey } from '../../../../shared/time/stopwatchFormat';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { useSessionStopwatches, useTargetStopwatch } from './useSessionStopwatches';

const KEY = stopwatchKey('session', 'rate');
const Stack = createPlainStack();
const navigation = createNavigationContainerRef<{ Details: undefined; DataCollection: undefined }>();

function Details() {
  // Uses the real hooks, so that the test sees what a row would be given.
  const { durationTimer, rateOpCurrentCount } = useTargetStopwatch(useSessionStopwatches('session'), 'rate');
  // A missing stopwatch reads as idle, which gives texts such as "running, 3" or "idle, 4".
  return `${durationTimer?.status ?? 'idle'}, ${rateOpCurrentCount}`;
}

function DataCollection() {
  return null;
}

const renderScreens = () =>
  render(
    <NavigationContainer ref={navigation}>
      <Stack.Navigator>
        <Stack.Screen name="Details" component={Details} />
        <Stack.Screen name="DataCollection" component={DataCollection} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
/**
 * The status decides whether listedRateTargets gives any targets, and a change to or from
 * in-progress makes the focused screen restore again.
 */
const show = (status: Session['status']) =>
  useSessionsStore.setState({ sessions: [{ id: 'session', status } as Session] });
/**
 * The async form lets promises settle between the timers. The interval is set only once a restore
 * has resolved, so a synchronous advance would miss it.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  page.reset();
  // Has to come before the rendering, so that the interval of the hook is a fake one.
  vi.useFakeTimers();
  setActiveAccount('production', 'production~own');
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('leaves a period to the screen on top, and learns what became of it before it ends one', async () => {
  // Answers true, as a store that accepts the recording. With false the period would be held as
  // paused.
  const addInlineRateOpObservation = vi.fn(() => true);
  const rate = {
    id: 'rate',
    formOfMeasure: 'rate',
    formOfMeasureDetail: 'rate_observation_period',
    observationPeriodSeconds: 10,
  };
  useDataCollectionStore.setState({
    encounterAssignmentId: 'session',
    listItems: [rate] as never,
    addInlineRateOpObservation,
  });
  show('in-progress');
  // Stored before the first rendering, so the screen can know of the period only through its
  // restore.
  await saveStopwatchState(KEY, serializeStopwatch('running', 0));
  renderScreens();
  await pass(5_000);
  await act(async () => navigation.navigate('DataCollection'));
  // Now 15 seconds in all, past the period of 10. The covered screen has cleared its interval and
  // must not end it.
  await pass(10_000);
  expect(addInlineRateOpObservation).not.toHaveBeenCalled();

  // Stands for the other screen ending the period. The restore on return must drop the stopwatch
  // before the first tick can record it.
  await removeStopwatchState(KEY);
  await act(async () => navigation.goBack());
  await pass(1_000);
  expect(addInlineRateOpObservation).not.toHaveBeenCalled();

  await act(async () => navigation.navigate('DataCollection'));
  await saveStopwatchState(KEY, serializeStopwatch('running', 0));
  await pass(60_000);
  // The period ran out long ago, but a submitted session lists no targets, so the ticks after the
  // return end nothing.
  show('submitted');
  await act(async () => navigation.goBack());
  await pass(1_000);
  expect(addInlineRateOpObservation).not.toHaveBeenCalled();
  show('in-progress');
  await pass(1_000);
  // More than 60 seconds have passed, yet the recorded time is cut to the 10 seconds of the
  // period. Nothing was counted, hence the 0.
  expect(addInlineRateOpObservation.mock.calls).toEqual([['rate', 0, 10_000]]);

  // Canceled on another device, and brought back here: the screen has been in front all the time.
  await act(async () => navigation.navigate('DataCollection'));
  await saveStopwatchState(KEY, serializeStopwatch('running', 0));
  await act(async () => navigation.goBack());
  show('canceled');
  // Changes the stored entry while the screen is in front. Only the restore that follows the
  // return to in-progress takes over the pause; the older running state in memory would end the
  // period in the next 60 seconds.
  await pauseStopwatches('session');
  show('in-progress');
  await pass(60_000);
  // The one call is the one from above.
  expect(addInlineRateOpObservation).toHaveBeenCalledOnce();
});

it('shows from the first moment what became of a stopwatch on its target’s own screen', async () => {
  show('in-progress');
  const { container } = renderScreens();
  const comeBackAfter = async (change: () => Promise<unknown>) => {
    await act(async () => navigation.navigate('DataCollection'));
    await act(change);
    // The device has no time to answer.
    act(() => navigation.goBack());
    return container.textContent;
  };
  const store = (status: 'running' | 'paused', count: string) => async () => {
    await saveStopwatchState(KEY, serializeStopwatch(status, 1_000));
    await saveStopwatchState(stopwatchCountKey('session', 'rate'), count);
  };
  expect(await comeBackAfter(store('running', '3'))).toBe('running, 3');
  expect(await comeBackAfter(store('paused', '4'))).toBe('paused, 4');
  // Only the key of the stopwatch is removed. The count has a key of its own and stays at 4.
  expect(await comeBackAfter(() => removeStopwatchState(KEY))).toBe('idle, 4');
});
