// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { NavigationContainer } from '@react-navigation/native';
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { addYears } from 'date-fns';
import type { GestureResponderEvent } from 'react-native';
import { afterEach, describe, expect, it, test, vi } from 'vitest';
import { listedSession } from '../../../tests/support/screens/listedSession';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { useFollowToday, useOnNewDay } from '../../components/hooks/useToday';
import { lightTheme } from '../../ground/theme/themeTokens';
import type { Session } from '../../services/sessions/list/Session';
import { syncService } from '../../services/sync/syncService';
import { useSyncStore } from '../../stores/useSyncStore';
import { AgendaWeekStrip } from './agenda/AgendaWeekStrip';
import { SessionBlock } from './agenda/SessionBlock';
import { TimeGridPanel } from './agenda/TimeGridPanel';
import { useDragToCreate } from './agenda/useDragToCreate';
import { CalendarNotices } from './calendar/CalendarNotices';
import { SessionCard } from './calendar/SessionCard';
import { useIsPeriodLoaded } from './calendar/useIsPeriodLoaded';
import { type FilterChoices, SessionFiltersModal } from './filters/SessionFiltersModal';
import { MonthGrid } from './monthGrid/MonthGrid';
import { UnsyncedSessionsSyncButton } from './UnsyncedSessionsSyncButton';
import { useCalendarMoves } from './useCalendarMoves';

// Fake clocks and spies outlive the test that sets them, so they are undone here and not at the
// end of each test, where a failed expectation would skip the undoing.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Months count from zero, so 2 is March. The date is built in the machine's own time zone, so
 * local(9) reads as 9:00 AM wherever the tests run.
 */
const local = (hour: number) => new Date(2026, 2, 11, hour).toISOString();
/**
 * The end is named as undefined on purpose: spread over a session that ends at 10:00, it takes
 * that end away, and the label is left with "9:00 AM" alone.
 */
const evv = { isEvvSession: true, startDate: local(9), endDate: undefined } as const;

// Each row pairs a label with the fields that lead to it. The words about validation need the
// validation status "Pending", not just the session status, and the words about the location go
// away once a start latitude is there.
test.each<[string, Partial<Session>]>([
  ['Session for Mia Stone, 9:00 AM to 10:00 AM', {}],
  [
    'Session for Mia Stone, 9:00 AM to 10:00 AM, waiting for validation',
    { status: 'pending-validation', validationStatus: 'Pending' },
  ],
  ['Session for Mia Stone, 9:00 AM to 10:00 AM', { status: 'pending-validation', validationStatus: 'Error' }],
  ['Session for Mia Stone, 9:00 AM', evv],
  ['Session for Mia Stone, 9:00 AM, EVV location was not recorded', { ...evv, status: 'incomplete' }],
  ['Session for Mia Stone, 9:00 AM', { ...evv, status: 'incomplete', startLatitude: 40.7 }],
])('a card says "%s"', (label, fields) => {
  // The row's fields come last so that they win over the default hours.
  const session = listedSession({ startDate: local(9), endDate: local(10), ...fields });
  render(<SessionCard session={session} onPress={() => {}} />);
  expect(screen.getByRole('button').getAttribute('aria-label')).toBe(label);
});

it('a canceled session does not sound like one that takes place', () => {
  // The list's card and the timeline's block draw the same session, so neither can drop the word
  // without the other showing the difference.
  const session = listedSession({ status: 'canceled' });
  const placed = { session, startMin: 540, endMin: 600, colIndex: 0, totalCols: 1 };
  render(
    <>
      <SessionCard session={session} onPress={() => {}} />
      <SessionBlock {...{ placed, columnWidth: 300, compact: false }} nameMode="patient" onPress={() => {}} />
    </>,
  );
  // Read apart from the label. A button without a description would give null here and fail the
  // comparison.
  const described = screen.getAllByRole('button').map((button) => button.getAttribute('aria-description'));
  expect(described).toEqual(['Canceled', 'Canceled']);
});

it('a period stays loaded while it is read anew, until its sessions are taken away', () => {
  const { result, rerender } = renderHook(
    ({ period, isLoading, isEmpty }) => useIsPeriodLoaded(period, { isLoading, isEmpty, hasFailed: false }),
    { initialProps: { period: 'May', isLoading: true, isEmpty: true } },
  );
  // Every call renders the same hook instance again, so an answer depends on the calls before it.
  // The expectations below can't be reordered.
  const isLoaded = (period: string, isLoading: boolean, isEmpty: boolean) => {
    rerender({ period, isLoading, isEmpty });
    return result.current;
  };
  expect(result.current).toBe(false);
  expect(isLoaded('May', false, false)).toBe(true);
  expect(isLoaded('May', true, false)).toBe(true);
  // Loading and empty after sessions were there means that they were taken away, so the period
  // counts as not loaded.
  expect(isLoaded('May', true, true)).toBe(false);
  // A read that ends without sessions is a loaded period too.
  expect(isLoaded('May', false, true)).toBe(true);
  // The same input as two steps earlier, with the opposite answer: this time the period was
  // already known to be empty, so reading it again takes nothing away.
  expect(isLoaded('May', true, true)).toBe(true);
  // What was learned about May doesn't count for June, even with sessions still at hand.
  expect(isLoaded('June', true, false)).toBe(false);
});

it('days of which this device may not have the sessions do not pass for free ones', () => {
  const noticesOn = (date: Date) => (
    <CalendarNotices date={date} viewMode="day" weekStartsOn={1} canAddSession theme={lightTheme} />
  );
  // A year back is old enough for the note. The same mounted component then gets today's date,
  // which shows that the note also goes away again.
  const { rerender } = render(noticesOn(addYears(new Date(), -1)));
  expect(screen.getByRole('note').textContent).toMatch(/Data from before .* may be missing/);
  rerender(noticesOn(new Date()));
  expect(screen.queryByRole('note')).toBeNull();
});

it('a day that goes away in the middle of a drag ends the drag and creates nothing', () => {
  vi.useFakeTimers();
  // The order of these keys is the order of the counts expected at the end: created, started,
  // ended.
  const told = { onCreate: vi.fn(), onDragStart: vi.fn(), onDragEnd: vi.fn() };
  const { result, unmount } = renderHook(() => useDragToCreate(told));
  // Only the fields of the event that this test supplies, hence the cast.
  const press = { nativeEvent: { locationY: 540, pageX: 0, pageY: 0 } } as GestureResponderEvent;
  act(() => {
    result.current.responder.onResponderGrant?.(press);
    // Holding still for 400 ms is enough to turn the press into a drag, so there is one to
    // interrupt.
    vi.advanceTimersByTime(400);
  });
  // No release is ever sent. The one call of onDragEnd has to come from the unmounting itself.
  unmount();
  expect(Object.values(told).map(({ mock }) => mock.calls.length)).toEqual([0, 1, 1]);
});

it('a calendar that was left at today shows the new day after a weekend, and one of another day stays', () => {
  // A Friday at 17:00. The followed dates stand at 9:00, so "today" has to be told by the day and
  // not by the exact time.
  vi.useFakeTimers({ now: new Date(2026, 2, 13, 17) });
  const [today, nextWeek] = [vi.fn(), vi.fn()];
  renderHook(() => {
    useFollowToday(new Date(2026, 2, 13, 9), today);
    useFollowToday(new Date(2026, 2, 20, 9), nextWeek);
  });
  // Setting the clock fires no timers, much as when a device sleeps from Friday to Monday. The
  // minute that follows lets the waiting timers notice.
  vi.setSystemTime(new Date(2026, 2, 16, 8));
  act(() => void vi.advanceTimersByTime(60_000));
  // Three days have gone by, yet the calendar at today is told once. The one at March 20 isn't
  // told at all.
  expect([today, nextWeek].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
});

it('midnight passes the mark of today on, and has the lists read anew', () => {
  // Ten seconds before midnight, so the 90 seconds below end at 00:01:20 on March 12.
  vi.useFakeTimers({ now: new Date(2026, 2, 11, 23, 59, 50) });
  const read = vi.fn();
  renderHook(() => useOnNewDay(read));
  const month = new Date();
  render(
    <MonthGrid
      {...{ month, weekStartsOn: 1, isWide: true, sessions: [], selectedDay: '2026-03-02' }}
      onSelectDay={() => {}}
      onSessionPress={() => {}}
    />,
  );
  // Looked up anew on each call, since the mark moves to another button. The query throws on two
  // matches, so it also proves that the old day has lost its mark.
  const today = () => screen.getByRole('button', { name: /, today/ }).getAttribute('aria-label');
  expect(today()).toBe('Wednesday, March 11, today, 0 sessions');
  act(() => void vi.advanceTimersByTime(90_000));
  expect(today()).toBe('Thursday, March 12, today, 0 sessions');
  expect(read).toHaveBeenCalledOnce();
});

it('the timeline opens above the first session also when that is read later, unless the user has scrolled', () => {
  const day = new Date(2026, 2, 11);
  const afternoon = [listedSession({ startDate: local(16), endDate: local(17) })];
  // Mounts the panel without sessions, lets the user scroll if a place is given, then brings in
  // the session at 16:00. The result is the last place that the panel reported.
  const openedAt = (userScrollsTo?: number) => {
    const places: number[] = [];
    const panel = (sessions: Session[]) => (
      <TimeGridPanel
        {...{ sessions, visibleDays: [day], selectedDate: day, scrollEnabled: true, compact: false }}
        {...{ panelWidth: 800, bottomPadding: 0, initialScrollY: 0, nameMode: 'patient' }}
        onScrollYChange={(y) => places.push(y)}
        {...{ onSessionPress: vi.fn(), onDragStart: vi.fn(), onDragEnd: vi.fn(), onSeeMorePress: vi.fn() }}
      />
    );
    const { rerender, container } = render(panel([]));
    // The scrolling element is known by having been scrolled already: the panel takes a first
    // position while it is still empty.
    const list = [...container.querySelectorAll('div')].find((node) => node.scrollTop > 0);
    if (list && userScrollsTo !== undefined) {
      // Setting scrollTop in jsdom sends no event, so the panel hears of the user's scroll only
      // through the one fired by hand.
      list.scrollTop = userScrollsTo;
      fireEvent.scroll(list);
    }
    rerender(panel(afternoon));
    // This helper runs twice within one test, so the first panel has to go before the second is
    // mounted.
    cleanup();
    return places.at(-1);
  };
  // 918: half an hour before the session at 16:00, with 60 to the hour, less 12.
  expect(openedAt()).toBe(15.5 * 60 - 12);
  // The session that arrives later must not pull the user away from 600.
  expect(openedAt(600)).toBe(600);
});

it('the strip of days that another screen covers while it still scrolls stays on its day', () => {
  vi.useFakeTimers();
  const day = new Date(2026, 2, 11);
  const onWindowCenterChange = vi.fn();
  const strip = (stripWidth: number) => (
    <AgendaWeekStrip
      {...{ selectedDate: day, windowCenter: day, onWindowCenterChange, stripWidth }}
      onSelectDate={() => {}}
    />
  );
  const { rerender } = render(strip(700));
  const scroll = () => fireEvent.scroll(screen.getByTestId('agenda-week-strip'));
  // The first scroll happens at full width and is still unsettled when the width drops to 0. The
  // second comes at width 0, where a position can't be turned into a day.
  scroll();
  rerender(strip(0));
  scroll();
  // Gives a delayed answer to either scroll the time to arrive, so that silence means something.
  act(() => void vi.advanceTimersByTime(1000));
  expect(onWindowCenterChange).not.toHaveBeenCalled();
});

/**
 * Holds what the hook returned at the latest render, so the test can call the moves from outside
 * the component.
 */
let moves: ReturnType<typeof useCalendarMoves> | undefined;
function Calendar() {
  // No list is mounted behind the ref, so the moves skip their calls to it and only the route and
  // the store are touched.
  moves = useCalendarMoves({ current: null });
  return null;
}

it('going to today gives up a session that never came into view', () => {
  const Stack = createPlainStack();
  render(
    <NavigationContainer
      initialState={{ routes: [{ name: 'SessionsList', params: { scrollToId: 'hidden' } }] }}
    >
      <Stack.Navigator>
        <Stack.Screen name="SessionsList" component={Calendar} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  expect(moves?.scrollToId).toBe('hidden');
  // Clearing the parameter renders the screen again, and act waits for that. The value has to be
  // read from moves afresh afterwards.
  act(() => moves?.goToToday());
  expect(moves?.scrollToId).toBeUndefined();
});

describe('the filters', () => {
  const none: FilterChoices = { statuses: [], places: [], services: [], learners: [] };
  // Opens the modal with one place, one service and one learner on offer, and hands back the spy
  // that receives the applied choices.
  const open = (applied = none) => {
    const onApply = vi.fn();
    render(
      <SessionFiltersModal
        visible
        applied={applied}
        availablePlaces={['Home']}
        availableServices={['Direct Treatment']}
        availableLearners={[{ id: 'mia', name: 'Mia Stone' }]}
        onApply={onApply}
        onClose={() => {}}
      />,
    );
    return onApply;
  };
  const button = (name: string) => screen.getByRole('button', { name });
  const isDisabled = () => button('Apply').getAttribute('aria-disabled') === 'true';

  it('apply what has changed', () => {
    const onApply = open();
    fireEvent.click(screen.getByRole('checkbox', { name: 'Mia Stone' }));
    expect(isDisabled()).toBe(false);
    // Ticking and unticking leads back to what is applied, so there is nothing to apply: the
    // choices are compared, not whether anything was touched.
    fireEvent.click(screen.getByRole('checkbox', { name: 'Mia Stone' }));
    expect(isDisabled()).toBe(true);
    fireEvent.click(button('Select all filters'));
    fireEvent.click(button('Apply'));
    const [choices] = onApply.mock.calls[0] as [FilterChoices];
    // The test passes no statuses in, so this count follows the modal's own list and changes with
    // it.
    expect(choices.statuses).toHaveLength(11);
    // Learners are chosen by id, places and services by their text.
    expect(choices).toMatchObject({ places: ['Home'], services: ['Direct Treatment'], learners: ['mia'] });
  });

  it('can be searched, and emptied at once', () => {
    // A place is applied from the start, so that deselecting everything is a change.
    open({ ...none, places: ['Home'] });
    // Neither the spaces around the word nor its capitals matter: it still finds "Mia Stone", and
    // nothing else.
    fireEvent.change(screen.getByRole('searchbox'), { target: { value: ' STONE ' } });
    expect(screen.getAllByRole('checkbox')).toHaveLength(1);
    fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'nobody' } });
    // Throws when the text is missing, so it checks without an expect.
    screen.getByText('No matching filters');
    // Pressed while the search matches nothing. It must clear "Home" all the same, which is what
    // enables Apply.
    fireEvent.click(button('Deselect all filters'));
    expect(isDisabled()).toBe(false);
  });
});

it('the sync button tells when a sync takes long, and waits for a connection', () => {
  vi.useFakeTimers();
  // Kept in a variable because the connection is lost halfway through the test.
  const isOnline = vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
  vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);
  vi.spyOn(syncService, 'sync').mockResolvedValue();
  // Set before the render, so the button meets a sync that is already running.
  useSyncStore.setState({ syncInFlight: true });
  render(<UnsyncedSessionsSyncButton />);
  const button = () => screen.getByTestId('unsynced-sessions-sync');
  expect(button().textContent).toBe('Syncing...');
  act(() => void vi.advanceTimersByTime(60_000));
  expect(button().textContent).toBe('Still syncing...');
  // A new return value notifies nobody. The change of the store on the next line makes the button
  // render and ask again, so this has to come first.
  isOnline.mockReturnValue(false);
  act(() => useSyncStore.setState({ syncInFlight: false }));
  expect([button().textContent, button().getAttribute('aria-disabled')]).toEqual(['Sync now', 'true']);
});
