// @vitest-environment jsdom
import '../../../../../tests/support/installedBrowserGlobals';
import { NavigationContext } from '@react-navigation/native';
import { act, cleanup, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { Alert } from 'react-native';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  type RecurringSeries,
  recurringScheduleService,
} from '../../../../services/sessions/series/recurringScheduleService';
import { RecurringSchedulePermissionError } from '../../../../services/sessions/series/seriesErrors';
import { syncService } from '../../../../services/sync/syncService';
import { describeSeriesSchedule, listedSeries, seriesStatusLabel } from './describeSeries';
import { useSeriesList } from './useSeriesList';

/**
 * The base that the tests vary. Its days are out of order and its start has a time part, so the
 * expected texts also cover the sorting of days and the handling of full timestamps.
 */
const weekly: RecurringSeries = {
  id: 'weekly',
  practitionerId: 'ada',
  practitionerName: 'Ada Moss',
  generationState: 'complete',
  scheduleType: 'RecurringEncounter',
  isDraft: false,
  recurrencePattern: 'weekly',
  recurrenceDays: ['Wed', 'Mon'],
  dayOfMonth: null,
  startTime: '09:00',
  endTime: '11:00',
  startDate: '2025-03-03T00:00:00',
  endDate: null,
  upcomingSessions: 3,
  healthCareService: 'ABA',
};

describe('the listed series', () => {
  it('go on before they ended, and are no single sessions', () => {
    // Five rules meet here. "past" has no count and ended by date, while "used up" ended by its
    // count despite the year 2999. "single" is dropped although it is a draft. "unconfirmed" has
    // no start, so it comes last among those that go on. "stalled" stays among them in spite of
    // its 0 sessions.
    const series: RecurringSeries[] = [
      { ...weekly, id: 'past', upcomingSessions: null, endDate: '2025-04-01', startDate: '2025-03-30' },
      { ...weekly, id: 'used up', upcomingSessions: 0, endDate: '2999-01-01' },
      { ...weekly, id: 'single', scheduleType: 'SingleEncounter', isDraft: true },
      { ...weekly, id: 'unconfirmed', scheduleType: undefined as never, isDraft: true, startDate: null },
      weekly,
      { ...weekly, id: 'newer', startDate: '2025-05-01' },
      { ...weekly, id: 'stalled', generationState: 'stalled', upcomingSessions: 0, startDate: '2024-01-01' },
    ];
    const shown = listedSeries(series);
    // Nothing is being completed, so the labels follow from the series alone. Among the ended ones
    // "past" leads, as it began on March 30 and "used up" on March 3.
    expect(shown.map((entry) => `${entry.id}: ${seriesStatusLabel(entry, false)}`)).toEqual([
      'newer: Scheduled',
      'weekly: Scheduled',
      'stalled: Not finished',
      'unconfirmed: Not scheduled',
      'past: Scheduled',
      'used up: No upcoming sessions',
    ]);
  });

  // Each case lays its changes over the weekly series. The monthly one still carries weekdays,
  // which must not appear, and its missing service must leave no empty place between separators.
  it.each<[Partial<RecurringSeries>, string]>([
    [{}, 'Mon, Wed every week · 9:00 AM–11:00 AM · ABA · From Mar 3, 2025'],
    [
      { recurrencePattern: 'monthly', dayOfMonth: 15, endDate: '2025-04-01', healthCareService: null },
      'Day 15 of each month · 9:00 AM–11:00 AM · Mar 3, 2025 – Apr 1, 2025',
    ],
  ])('say when they take place', (changes, text) => {
    // Some runtimes put a narrow no-break space before AM and PM; replacing it makes the test
    // independent of that.
    expect(describeSeriesSchedule({ ...weekly, ...changes }).replaceAll('\u202f', ' ')).toBe(text);
  });
});

describe('reading them', () => {
  const list = vi.spyOn(recurringScheduleService, 'listRecurringSeries');
  // Has no default answer, unlike the list: a test that completes a series has to set one, or the
  // call goes through to the real service.
  const complete = vi.spyOn(recurringScheduleService, 'completeGeneration');
  const isOnline = vi.spyOn(syncService, 'getIsOnline');
  const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);

  beforeEach(() => {
    vi.useFakeTimers();
    // Forgets the recorded calls but keeps the implementations, so the silent alert and the
    // reachable server set up once above hold for each test.
    vi.clearAllMocks();
    isOnline.mockReturnValue(true);
    list.mockResolvedValue([weekly]);
  });
  afterEach(() => {
    // Unmounts the hooks while the fake timers are still in place, so their intervals are cleared
    // on the same clock that started them.
    cleanup();
    vi.useRealTimers();
  });
  // Even an advance of 0 ms lets settled promises run their callbacks, and act applies the state
  // changes that follow.
  const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
  const open = async () => {
    const { result } = renderHook(() => useSeriesList('mia'));
    await settle();
    return result;
  };

  it('goes on until no series is being made any more', async () => {
    // Only the first read answers "generating"; later ones get the complete series from
    // beforeEach. The poll after 15 seconds is thus the second read and stops the polling, so
    // another 60 seconds, room for four more polls, add none.
    list.mockResolvedValueOnce([{ ...weekly, generationState: 'generating' }]);
    await open();
    await settle(15_000);
    expect(list).toHaveBeenCalledTimes(2);
    await settle(60_000);
    expect(list).toHaveBeenCalledTimes(2);
  });

  it('begins anew when the screen comes back: a session may repeat by then', async () => {
    let isInFront = true;
    let onChange = () => {};
    const navigation = {
      isFocused: () => isInFront,
      addListener(_event: string, listener: () => void) {
        onChange = listener;
        return () => {};
      },
    };
    const wrapper = ({ children }: { children: ReactNode }) => (
      <NavigationContext.Provider value={navigation as never}>{children}</NavigationContext.Provider>
    );
    list.mockResolvedValueOnce([]);
    const { result } = renderHook(() => useSeriesList('mia'), { wrapper });
    await settle();
    // Leaving must not read again, so the empty first answer stays. Coming back does, and gets the
    // weekly series.
    for (const isBack of [false, true]) {
      isInFront = isBack;
      act(onChange);
      await settle();
      expect(result.current.series).toEqual(isBack ? [weekly] : []);
    }
  });

  it('keeps the last list when it fails, and needs a connection', async () => {
    const result = await open();
    const refusal = new RecurringSchedulePermissionError('view repeating sessions');
    // Rejects only the next read, so the list loaded on opening is there to be kept while the
    // error is stored beside it.
    list.mockRejectedValueOnce(refusal);
    await act(() => result.current.refresh());
    expect(result.current).toMatchObject({ series: [weekly], error: refusal, isRefreshing: false });
    isOnline.mockReturnValue(false);
    // Opens a second hook that starts offline: it never reads, so its series stays null, but it
    // must not remain in the loading state.
    expect((await open()).current).toMatchObject({ series: null, isLoading: false, isConnected: false });
  });

  it('finishes a stalled series once, and says why it could not', async () => {
    const result = await open();
    complete.mockRejectedValueOnce(new Error('The assignment is inactive.'));
    // Both calls start before React renders again, so only the ref inside the hook, not its state,
    // can stop the second one.
    await act(() => Promise.all([result.current.complete('weekly'), result.current.complete('weekly')]));
    expect(complete).toHaveBeenCalledTimes(1);
    expect(alert).toHaveBeenCalledWith('Error', 'The assignment is inactive.');
    // The list is read on opening and again after the failed completion, and the id is released in
    // spite of the failure.
    expect([list.mock.calls.length, result.current.completing.size]).toEqual([2, 0]);
  });
});
