// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { NavigationContainer } from '@react-navigation/native';
import { act, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { listedSession } from '../../../tests/support/screens/listedSession';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import { setWindowWidth, stubResizeObserver } from '../../../tests/support/window/pageLayout';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { SessionsListScreen } from './SessionsListScreen';

// Gives back the real clock and time zone, so that neither reaches another test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

it('tells all times anew once the device is in another time zone', async () => {
  vi.stubEnv('TZ', 'America/Los_Angeles');
  // Only the date and intervals are faked; timeouts run for real while the screen renders. Los
  // Angeles is at UTC-7 on this day, so the session at 21:00Z starts at 2:00 PM.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'], now: new Date('2026-03-11T20:00:00Z') });
  setWindowWidth(1280);
  stubResizeObserver();
  useSessionsStore.setState({
    // Ends the loading and leaves the session set below in place.
    loadSessions: async () => useSessionsStore.setState({ isLoading: false }),
    sessions: [listedSession({ startDate: '2026-03-11T21:00:00Z', endDate: '2026-03-11T22:00:00Z' })],
  });
  const Stack = createPlainStack();
  await renderScreen(
    <NavigationContainer>
      <Stack.Navigator>
        <Stack.Screen name="SessionsList" component={SessionsListScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  // Looks the card up on each call, because a new time zone may replace the element.
  const times = () => screen.getByTestId('session-card').getAttribute('aria-label');
  expect(times()).toContain('2:00 PM to 3:00 PM');
  vi.stubEnv('TZ', 'America/New_York');
  // A minute of faked time runs the intervals due in it, and `act` applies the resulting updates
  // before the label is read. New York is at UTC-4, hence 5:00 PM.
  await act(async () => void vi.advanceTimersByTime(60_000));
  expect(times()).toContain('5:00 PM to 6:00 PM');
});
