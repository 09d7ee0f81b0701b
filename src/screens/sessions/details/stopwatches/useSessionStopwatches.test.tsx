// @vitest-environment jsdom
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { page } from '../../../../../tests/support/installedBrowserGlobals';
import { createPlainStack } from '../../../../../tests/support/screens/plainStack';
import { setActiveAccount } from '../../../../ground/environment/environments';
import type { Session } from '../../../../services/sessions/list/Session';
import {
  pauseStopwatches,
  removeStopwatchState,
  saveStopwatchState,
} from '../../../../services/sessions/stopwatchStorage';
import { serializeStopwatch, stopwatchKey } from '../../../../shared/time/stopwatchFormat';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { useSessionStopwatches } from './useSessionStopwatches';

const KEY = stopwatchKey('session', 'rate');
const Stack = createPlainStack();
const navigation = createNavigationContainerRef<{ Details: undefined; DataCollection: undefined }>();

function Details() {
  useSessionStopwatches('session');
  return null;
}

function DataCollection() {
  return null;
}

const show = (status: Session['status']) =>
  useSessionsStore.setState({ sessions: [{ id: 'session', status } as Session] });
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('leaves a period to the screen on top, and learns what became of it before it ends one', async () => {
  page.reset();
  vi.useFakeTimers();
  setActiveAccount('production', 'production~own');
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
  await saveStopwatchState(KEY, serializeStopwatch('running', 0));
  render(
    <NavigationContainer ref={navigation}>
      <Stack.Navigator>
        <Stack.Screen name="Details" component={Details} />
        <Stack.Screen name="DataCollection" component={DataCollection} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  await pass(5_000);
  await act(async () => navigation.navigate('DataCollection'));
  await pass(10_000);
  expect(addInlineRateOpObservation).not.toHaveBeenCalled();

  await removeStopwatchState(KEY);
  await act(async () => navigation.goBack());
  await pass(1_000);
  expect(addInlineRateOpObservation).not.toHaveBeenCalled();

  await act(async () => navigation.navigate('DataCollection'));
  await saveStopwatchState(KEY, serializeStopwatch('running', 0));
  await pass(60_000);
  show('submitted');
  await act(async () => navigation.goBack());
  await pass(1_000);
  expect(addInlineRateOpObservation).not.toHaveBeenCalled();
  show('in-progress');
  await pass(1_000);
  expect(addInlineRateOpObservation.mock.calls).toEqual([['rate', 0, 10_000]]);

  // Canceled on another device, and brought back here: the screen has been in front all the time.
  await act(async () => navigation.navigate('DataCollection'));
  await saveStopwatchState(KEY, serializeStopwatch('running', 0));
  await act(async () => navigation.goBack());
  show('canceled');
  await pauseStopwatches('session');
  show('in-progress');
  await pass(60_000);
  expect(addInlineRateOpObservation).toHaveBeenCalledOnce();
});
