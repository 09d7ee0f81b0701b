// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import '../../../../tests/support/installedBrowserGlobals';
import { listedSession } from '../../../../tests/support/screens/listedSession';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { useBillableHours } from './useBillableHours';

// Unmounts while the fake timers still stand, so that effects clean up against the clock they were
// started with.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('counts a session no longer as upcoming once it should have begun', () => {
  // Turns every flag on; without its own the hook gives no card.
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  // Ten minutes before the session starts at 13:00.
  const today = new Date(2026, 2, 11, 12, 50);
  vi.useFakeTimers({ now: today });
  const at = (hour: number) => new Date(2026, 2, 11, hour).toISOString();
  // The day view is set because the agenda has no card, and loading is off so that the period can
  // count as loaded. The other filters stay as they are.
  useSessionsStore.setState(({ filters }) => ({
    isLoading: false,
    filters: { ...filters, viewMode: 'day' },
    sessions: [listedSession({ startDate: at(13), endDate: at(15) })],
  }));
  // Made once, so that each render gets the same days array and no summary is recomputed just for
  // a new one.
  const options = { days: [today], hasNotice: false, weekStartsOn: 1, dark: false, onShowWeek() {} } as const;
  const { result } = renderHook(() => useBillableHours(options));
  // Reads the current result at each call. Without a card both values are undefined, so a missing
  // card can't pass for zero hours.
  const hours = () => {
    const { upcoming, toSubmit } = result.current.card?.summary?.parts ?? {};
    return [upcoming?.hours, toSubmit?.hours];
  };
  expect(hours()).toEqual([2, 0]);
  act(() => void vi.advanceTimersByTime(11 * 60_000));
  expect(hours()).toEqual([0, 2]);
});
