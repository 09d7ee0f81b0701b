// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { Alert } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listedSession } from '../../../tests/support/screens/listedSession';
import { ToastContext, type ToastRequest } from '../../components/toasts/toastContext';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { saveStopwatchState } from '../../services/sessions/stopwatchStorage';
import { SubmitConfirmation } from '../../services/sessions/submit/SubmitConfirmation';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { postSyncNotice } from '../../services/sync/status/syncNotices';
import { syncService } from '../../services/sync/syncService';
import { showStepChangeNotice } from '../../services/targets/steps/stepChangeNotices';
import { serializeStopwatch, stopwatchKey } from '../../shared/time/stopwatchFormat';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { useMainTabsWork } from './useMainTabsWork';

const shown: ToastRequest[] = [];
const toast = { showToast: (request: ToastRequest) => void shown.push(request), hideToast: vi.fn() };
const wrapper = ({ children }: { children: ReactNode }) => (
  <ToastContext.Provider value={toast}>{children}</ToastContext.Provider>
);

const start = vi.spyOn(syncService, 'startPeriodicSync').mockReturnValue();
const stop = vi.spyOn(syncService, 'stopPeriodicSync').mockReturnValue();
const followStatus = vi.spyOn(syncService, 'onStatusChange');
const startPolling = vi.spyOn(onlineValidationStatusService, 'start').mockReturnValue();
const stopPolling = vi.spyOn(onlineValidationStatusService, 'stop').mockReturnValue();
const seed = vi.spyOn(onlineValidationStatusService, 'seedFromDatabase').mockResolvedValue();
const sweep = vi.spyOn(SubmitConfirmation, 'sweep').mockResolvedValue(false);

const showPage = (state: 'visible' | 'hidden') => {
  Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('what the server refused shows one notice after another, also those posted before the tabs', () => {
  postSyncNotice('A change was refused.');
  postSyncNotice('Signatures not accepted: 2 notes.');
  const { unmount } = renderHook(useMainTabsWork, { wrapper });
  expect(shown.map(({ message }) => message)).toEqual(['A change was refused.']);
  vi.advanceTimersByTime(8_600);
  expect(shown.map(({ variant }) => variant)).toEqual(['warning', 'error']);
  unmount();
});

test('a notice that was not shown when the tabs went waits for them, unless the account goes too', () => {
  shown.length = 0;
  const showTabs = () => renderHook(useMainTabsWork, { wrapper }).unmount;
  const hideTabs = showTabs();
  for (const text of ['First.', 'Second.', 'Third.']) postSyncNotice(text);
  hideTabs();
  showTabs()();
  expect(shown.map(({ message }) => message)).toEqual(['First.', 'Second.']);
  resetAllStores();
  showTabs()();
  expect(shown).toHaveLength(2);
});

test.each([
  { where: 'under the lock', leave: () => useAuthStore.setState({ isAuthenticated: true, isLocked: true }) },
  { where: 'in the background', leave: () => showPage('hidden') },
])('notices that come $where wait until somebody can read them', ({ leave }) => {
  shown.length = 0;
  const { unmount } = renderHook(useMainTabsWork, { wrapper });
  leave();
  postSyncNotice('The signature was refused.');
  showStepChangeNotice({ message: 'Step 2 is now being taught.', added: true, pending: false });
  vi.advanceTimersByTime(60_000);
  expect(shown).toEqual([]);
  showPage('visible');
  useAuthStore.setState({ isLocked: false });
  vi.advanceTimersByTime(8_600);
  expect(shown.map(({ variant }) => variant)).toEqual(['warning', 'success']);
  unmount();
});

test('runs the sync and the checks of submitted sessions for as long as the tabs are there', () => {
  followStatus.mockClear();
  const { unmount } = renderHook(useMainTabsWork, { wrapper });
  const announce = followStatus.mock.calls[0]?.[0] as (status: string) => void;
  for (const status of ['syncing', 'idle', 'error', 'pendingRetry', 'completed']) announce(status);
  expect([seed.mock.calls.length, sweep.mock.calls.length]).toEqual([3, 3]);
  unmount();
  expect(start.mock.calls.length).toBe(stop.mock.calls.length);
  expect(startPolling.mock.calls.length).toBe(stopPolling.mock.calls.length);
});

test('a session that was not ended is told of the next morning, and one planned beyond midnight is left alone', async () => {
  const alert = vi.spyOn(Alert, 'alert').mockReturnValue();
  vi.setSystemTime(new Date(2026, 2, 11, 23, 59));
  const running = (endDate: Date) =>
    listedSession({ startDate: new Date(2026, 2, 11, 16).toISOString(), endDate: endDate.toISOString() });
  const tellsAfterMidnight = async (endDate: Date) => {
    useSessionsStore.setState({ inProgressSession: running(endDate) });
    const { unmount } = renderHook(useMainTabsWork, { wrapper });
    await act(() => vi.advanceTimersByTimeAsync(120_000));
    unmount();
    vi.setSystemTime(new Date(2026, 2, 11, 23, 59));
    return alert.mock.calls.splice(0).map(([, message]) => message);
  };
  const told = /^Your session on Wednesday, March 11 was not ended.*another one\.$/;
  expect(await tellsAfterMidnight(new Date(2026, 2, 11, 17))).toEqual([expect.stringMatching(told)]);
  expect(await tellsAfterMidnight(new Date(2026, 2, 12, 1))).toEqual([]);
  await saveStopwatchState(
    stopwatchKey(listedSession({}).id, 'target'),
    serializeStopwatch('running', 1_000),
  );
  expect(await tellsAfterMidnight(new Date(2026, 2, 11, 17))).toEqual([
    expect.stringMatching(/correct the time that it records/),
  ]);
  useSessionsStore.setState({ inProgressSession: null });
});
