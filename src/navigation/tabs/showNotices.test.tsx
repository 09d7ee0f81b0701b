// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ToastProvider } from '../../components/toasts/ToastProvider';
import type { ToastApi } from '../../components/toasts/toastContext';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { postSyncNotice } from '../../services/sync/status/syncNotices';
import { showNotices } from './showNotices';

// In the test environment the platform's animations end as they start; a toast lives by their time.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'development'));
vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, right: 0, bottom: 0, left: 0 }),
}));

const host = createRef<ToastApi>();
/**
 * Advances the faked clock inside act, so that React has applied the resulting updates before the
 * next expectation.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const text = () => screen.queryByTestId('toast')?.textContent ?? '';
let end = () => {};

beforeEach(() => {
  // Frames and Date are faked along with the timeouts, so that a toast's animation and its
  // lifetime run on the same clock.
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'Date'],
  });
  render(<ToastProvider ref={host} />);
  // The ref is filled once render has returned. Listening starts before the post below, so that
  // notice is on screen when each test begins.
  if (host.current) end = showNotices(host.current);
  act(() => postSyncNotice('The signature was not accepted.'));
});
afterEach(() => {
  // Ended while the timers are still faked, so that the pending pause is cleared on the clock that
  // set it.
  end();
  cleanup();
  vi.useRealTimers();
});

it('is not shown again when another toast has taken its place', async () => {
  await pass(1000);
  act(() => host.current?.showToast({ message: 'Note Saved' }));
  expect(text()).toContain('Note Saved');
  // Brings the total to 10 seconds, past the notice's own 8 and the 8.6 of the spacing, so a
  // notice that came back would be seen.
  await pass(9000);
  expect(text()).toBe('');
});

it('that waits for its turn is not shown to the next person', async () => {
  act(() => postSyncNotice('The signature of Leo Park was not accepted.'));
  await pass(1000);
  // The second notice is still queued at this point, one second in. The reset empties the queue,
  // and the pause that ends at 8.6 seconds finds nothing to show.
  act(resetAllStores);
  await pass(9000);
  expect(text()).toBe('');
});
