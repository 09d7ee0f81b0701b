// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useAppStateHandler } from './useAppStateHandler';

// The page stays hidden throughout, so the lock must come from a repeated hidden event and not
// from a return to the foreground.
test('a hidden window locks as soon as it is due, and not before', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.stubGlobal('__deviceLock', { isSupported: () => true, consumeDeviceLocked: () => false });
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  useAuthStore.setState({ isAuthenticated: true, isPinEnabled: true, needsInitialSync: false });
  renderHook(() => useAppStateHandler(false));
  const isLockedAfter = (milliseconds: number) => {
    vi.advanceTimersByTime(milliseconds);
    document.dispatchEvent(new Event('visibilitychange'));
    return useAuthStore.getState().isLocked;
  };
  // The waits add up because map calls in order: the checks fall at 0, 60,000 and 120,000 ms. Only
  // the last one may find the lock, which shows that the earlier events did not use up the start
  // of the background.
  expect([0, 60_000, 60_000].map(isLockedAfter)).toEqual([false, false, true]);
});
