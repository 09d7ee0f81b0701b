// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { listedSession } from '../../../tests/support/screens/listedSession';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import { setWindowWidth, stubResizeObserver } from '../../../tests/support/window/pageLayout';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { backdatedSyncCheckpointKey } from '../../services/sync/backfill/backfillCheckpoint';
import { clearOwedRepull, oweFullRepull } from '../../services/sync/pull/owed/owedRepulls';
import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { useSyncStore } from '../../stores/useSyncStore';
import { HomeDashboardScreen } from './HomeDashboardScreen';

/**
 * Mounts the home screen in a small navigator and steers it through the stores. Every test puts
 * its own load into the home store, so the lists hold just what the test sets and a call of load
 * can be counted. State is set before rendering, and later changes that must show go through act.
 * The tests then pull one trigger each, such as a button, another store, the sync status, the
 * clock or the window's visibility.
 */
async function renderHome(): Promise<void> {
  const Stack = createPlainStack();
  await renderScreen(
    <NavigationContainer>
      <Stack.Navigator>
        <Stack.Screen name="HomeDashboard" component={HomeDashboardScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
}

// Unmounting comes first, so that intervals started under fake timers are also cleared by the fake
// clearInterval.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('reads the lists anew at the press of a button, where nobody can pull them down', async () => {
  // The refresh button stands in the desktop toolbar, so the window must be wide enough for that
  // layout.
  setWindowWidth(1280);
  stubResizeObserver();
  const load = vi.fn(async () => undefined);
  useHomeDashboardStore.setState({ load, sessions: [] });
  await renderHome();
  // Mounting the screen loads as well; cleared here, the count covers only the press.
  load.mockClear();
  fireEvent.click(screen.getByRole('button', { name: 'Refresh' }));
  await waitFor(() => expect(load).toHaveBeenCalledOnce());
});

it('follows what is done with sessions on other screens: their number stands on its tab', async () => {
  const followSessions = vi.fn(async () => undefined);
  useHomeDashboardStore.setState({ load: async () => undefined, followSessions, sessions: [] });
  await renderHome();
  // This changes the sessions store but not its sessions, so the home lists have no reason to
  // follow. Only the new list below counts, and exactly once.
  useSessionsStore.getState().setPinnedSessionId('a');
  expect(followSessions).not.toHaveBeenCalled();
  useSessionsStore.setState({ sessions: [listedSession({ status: 'submitted' })] });
  expect(followSessions).toHaveBeenCalledOnce();
});

it('calls nobody done while sessions are missing here', async () => {
  // All the lists are read and empty, so nothing but the state of the sync can keep the screen
  // from saying that all is done.
  const read = { sessions: [], abcReview: [], supervisorSignatures: [], caregiverSignatures: [] };
  useHomeDashboardStore.setState({ load: async () => undefined, ...read });
  await renderHome();
  const empty = () => screen.queryByText("You're all caught up");
  expect(empty()).not.toBeNull();
  // A checkpoint of this kind stands for older data still being fetched. It lies in the
  // preferences and not in a store, so the change of status after it is what makes the screen look
  // again.
  const history = { fromDateIso: '2000-01-01', tableCounts: {}, monthsUpTo: 1 };
  preferencesStorage.setObject(backdatedSyncCheckpointKey(), history);
  act(() => useSyncStore.setState({ status: 'pullingChanges' }));
  expect(empty()).toBeNull();
  await preferencesStorage.removeAsync(backdatedSyncCheckpointKey());
  act(() => useSyncStore.setState({ status: 'idle' }));
  expect(empty()).not.toBeNull();

  // Even a completed sync doesn't help while a table is still owed a full read: the screen must
  // say that it may be incomplete.
  await oweFullRepull([{ table: 'kvt_encounterassignment', awaitedColumn: null }]);
  act(() => useSyncStore.setState({ status: 'completed' }));
  screen.getByText('Your dashboard may be incomplete');
  // The debt is kept outside the stores set here, so it is cleared by hand before other tests run.
  await clearOwedRepull('kvt_encounterassignment');
});

it('names the day of a running session that began on an earlier one', async () => {
  // Used before rendering for a session of today and then within act for an older one, so the same
  // mounted card has to change its text.
  const running = (startDate: Date) =>
    useHomeDashboardStore.setState({
      load: async () => undefined,
      sessions: [listedSession({ status: 'in-progress', startDate: startDate.toISOString() })],
    });
  running(new Date());
  await renderHome();
  expect(screen.queryByText(/ at /)).toBeNull();
  // Months count from 0, so 2 is March, and hour 16 reads as 4:00 PM.
  act(() => running(new Date(2026, 2, 11, 16)));
  screen.getByText(/Started Wednesday, Mar 11 at 4:00 PM/);
});

it('lets the clock of a running session rest while another screen lies above', async () => {
  setWindowWidth(1280);
  stubResizeObserver();
  const status = 'in-progress';
  const sessions = [listedSession({ status, baseStatus: status, startDate: new Date().toISOString() })];
  useHomeDashboardStore.setState({ load: async () => undefined, sessions });
  // Only intervals and the date are faked. Timeouts stay real, so that waiting code of the
  // libraries isn't held up.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  const navigation = createNavigationContainerRef<Record<'HomeDashboard' | 'HomeSectionList', undefined>>();
  const Stack = createPlainStack();
  await renderScreen(
    <NavigationContainer ref={navigation}>
      <Stack.Navigator>
        <Stack.Screen name="HomeDashboard" component={HomeDashboardScreen} />
        <Stack.Screen name="HomeSectionList" component={() => null} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  // Moves the clock within act, so that the renders caused by its ticks are done before the text
  // is read.
  const textAfter = async (seconds: number) => {
    await act(() => vi.advanceTimersByTimeAsync(1000 * seconds));
    return screen.getByTestId('home-session-card-in-progress').textContent;
  };
  const first = await textAfter(1);
  const second = await textAfter(1);
  expect(second).not.toBe(first);
  await act(async () => navigation.navigate('HomeSectionList'));
  // Five seconds pass, yet the text is still that of the second reading. The card stays mounted
  // below the other screen, or its test id wouldn't be found.
  expect(await textAfter(5)).toBe(second);
  await act(async () => navigation.goBack());
  // No time passes here: coming back must itself bring the clock up to date, without waiting for
  // the next tick.
  expect(await textAfter(0)).not.toBe(second);
});

it('tells the present time as soon as the window is back', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'], now: new Date(2026, 2, 11, 9) });
  const sessions = [listedSession({ startDate: new Date(2026, 2, 11, 10).toISOString() })];
  useHomeDashboardStore.setState({ load: async () => undefined, sessions });
  await renderHome();
  screen.getByText('in 1h 0m');
  // Sets the date from 9:00 to 9:40 without firing an interval, as when a sleeping window missed
  // its ticks. The session at 10:00 is then 20 minutes away.
  vi.setSystemTime(new Date(2026, 2, 11, 9, 40));
  for (const state of ['hidden', 'visible'] as const) {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state);
    act(() => void document.dispatchEvent(new Event('visibilitychange')));
  }
  screen.getByText('in 20 min');
});
