// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ToastContext, type ToastRequest } from '../../components/toasts/toastContext';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { SubmitConfirmation } from '../../services/sessions/submit/SubmitConfirmation';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { postSyncNotice } from '../../services/sync/status/syncNotices';
import { syncService } from '../../services/sync/syncService';
import { showStepChangeNotice } from '../../services/targets/steps/stepChangeNotices';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useMainTabsWork } from './useMainTabsWork';

/**
 * Shared by the tests of this file; those that look at the whole list after an earlier test empty
 * it first.
 */
const shown: ToastRequest[] = [];
const toast = { showToast: (request: ToastRequest) => void shown.push(request), hideToast: vi.fn() };
/**
 * The hook takes its toasts from this context, so what it shows lands in the list above.
 */
const wrapper = ({ children }: { children: ReactNode }) => (
  <ToastContext.Provider value={toast}>{children}</ToastContext.Provider>
);

/**
 * Starting and stopping do nothing here and are merely counted, so no real sync runs during the
 * tests.
 */
const start = vi.spyOn(syncService, 'startPeriodicSync').mockReturnValue();
const stop = vi.spyOn(syncService, 'stopPeriodicSync').mockReturnValue();
/**
 * Spied on without a replacement: the real method still runs, and its recorded calls give access
 * to the listener that the hook registers.
 */
const followStatus = vi.spyOn(syncService, 'onStatusChange');
const startPolling = vi.spyOn(onlineValidationStatusService, 'start').mockReturnValue();
const stopPolling = vi.spyOn(onlineValidationStatusService, 'stop').mockReturnValue();
const seed = vi.spyOn(onlineValidationStatusService, 'seedFromDatabase').mockResolvedValue();
const sweep = vi.spyOn(SubmitConfirmation, 'sweep').mockResolvedValue(false);

/**
 * The own property hides the document's read-only getter, and being configurable it can be set
 * again by the next call. The event must follow the new value, since listeners read the state when
 * it arrives.
 */
const showPage = (state: 'visible' | 'hidden') => {
  Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('what the server refused shows one notice after another, also those posted before the tabs', () => {
  // Posted before anything listens, so both must be held until the hook subscribes.
  postSyncNotice('A change was refused.');
  postSyncNotice('Signatures not accepted: 2 notes.');
  const { unmount } = renderHook(useMainTabsWork, { wrapper });
  expect(shown.map(({ message }) => message)).toEqual(['A change was refused.']);
  // This is the spacing in showNotices: 8 seconds on screen and a gap of 0.6. The second notice
  // comes exactly then. Its text is one for which deliveryNoticeVariant gives "error"; the first
  // falls back to "warning".
  vi.advanceTimersByTime(8_600);
  expect(shown.map(({ variant }) => variant)).toEqual(['warning', 'error']);
  unmount();
});

test('a notice that was not shown when the tabs went waits for them, unless the account goes too', () => {
  shown.length = 0;
  const showTabs = () => renderHook(useMainTabsWork, { wrapper }).unmount;
  const hideTabs = showTabs();
  // "First." is shown at once and the other two queue up. Hiding the tabs clears the pause, so the
  // next opening shows "Second." without waiting.
  for (const text of ['First.', 'Second.', 'Third.']) postSyncNotice(text);
  hideTabs();
  showTabs()();
  expect(shown.map(({ message }) => message)).toEqual(['First.', 'Second.']);
  // "Third." is still queued here; the reset drops it, so the last opening adds nothing and the
  // count stays at 2.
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
  // Nearly seven times the spacing: waiting has no time limit, and no notice is used up unseen.
  vi.advanceTimersByTime(60_000);
  expect(shown).toEqual([]);
  // Both hindrances are lifted in both cases; lifting the one that wasn't there changes nothing.
  showPage('visible');
  useAuthStore.setState({ isLocked: false });
  // The first notice comes on the return itself and the second after the spacing, in the order in
  // which they were posted. An added step that isn't pending gives "success".
  vi.advanceTimersByTime(8_600);
  expect(shown.map(({ variant }) => variant)).toEqual(['warning', 'success']);
  unmount();
});

test('runs the sync and the checks of submitted sessions for as long as the tabs are there', () => {
  // Earlier tests mounted the hook as well; without clearing, the first recorded call could be
  // theirs, with a listener that is no longer in use.
  followStatus.mockClear();
  const { unmount } = renderHook(useMainTabsWork, { wrapper });
  const announce = followStatus.mock.calls[0]?.[0] as (status: string) => void;
  // Calls the listener directly, as the service would on each change of status, so no sync has to
  // take place.
  for (const status of ['syncing', 'idle', 'error', 'pendingRetry', 'completed']) announce(status);
  expect([seed.mock.calls.length, sweep.mock.calls.length]).toEqual([3, 3]);
  unmount();
  // Compares totals instead of fixed numbers: whatever was mounted before, each start needs its
  // stop once the tabs are gone.
  expect(start.mock.calls.length).toBe(stop.mock.calls.length);
  expect(startPolling.mock.calls.length).toBe(stopPolling.mock.calls.length);
});
