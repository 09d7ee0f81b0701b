/*
 * Drives the scroller without a real list: a fake view writes down each scroll as an offset and
 * whether it was animated. A test tells the scroller what is shown, calls the follow methods as
 * the screen would after a change of data, and moves the fake clock past their waits. The recorded
 * offsets are then compared with positions that follow from the row heights. Scroller, record and
 * clock are set up anew before each test, so no gate or saved position carries over.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { addDays, startOfWeek } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { listedSession } from '../../../../tests/support/screens/listedSession';
import { formatDateKey } from '../../../shared/time/calendarDates';
import type { SessionsViewMode } from '../../../stores/sessions/SessionsState';
import { DayListScroller } from './DayListScroller';
import { agendaSections } from './sessionCalendar';

/** A Wednesday; the week begins on Monday. */
const NOW = new Date(2026, 2, 11, 12);
/**
 * Nine o'clock local time on a day of March 2026, as month 2 is March. The ISO text is in UTC but
 * falls on the same local day when read back.
 */
const session = (id: string, day: number) =>
  listedSession({ id, startDate: new Date(2026, 2, day, 9).toISOString() });
const SESSIONS = [session('mon-1', 9), session('mon-2', 9), session('wed', 11), session('thu', 12)];
/** Monday with two sessions is 40 + 2 * 74 high, Tuesday with none 40 + 64. */
const WEDNESDAY = 292;

let scroller: DayListScroller;
let scrolls: [offset: number, animated: boolean][];
const settled = vi.fn();

beforeEach(() => {
  // The clock must be fake before anything is shown, since the scroller takes both its waits and
  // the current day from it.
  vi.useFakeTimers({ now: NOW });
  settled.mockClear();
  scrolls = [];
  scroller = new DayListScroller();
  scroller.attach({ scrollTo: (offset, animated) => void scrolls.push([offset, animated]) });
});
afterEach(() => void vi.useRealTimers());

/**
 * The key is made of view and date only. Calling this again with the same ones therefore stands
 * for new data in the same period, while another date or view opens a new period.
 */
function show(date = NOW, viewMode: SessionsViewMode = 'week', sessions = SESSIONS, isLoading = false) {
  const sections = agendaSections(sessions, date, viewMode);
  const holdsToday = sections.some((section) => section.date === formatDateKey(NOW));
  const periodKey = `${viewMode}-${formatDateKey(date)}`;
  scroller.show({ periodKey, viewMode, sections, isListShown: true, holdsToday, isLoading });
}
const followToday = () => scroller.followToday(settled);

describe('a week with today', () => {
  it('opens at today, follows new heights without a jump, and leaves the user alone after that', () => {
    show();
    followToday();
    expect(scrolls).toEqual([]);
    vi.advanceTimersByTime(200);
    expect(scrolls).toEqual([[WEDNESDAY, true]]);
    expect(settled).toHaveBeenCalledOnce();

    // The row was taken to be 74 high, so 94 moves everything below it down by 20. A further half
    // pixel is under the threshold of 1 and isn't news.
    expect(scroller.measure('card:mon-1', 94)).toBe(true);
    expect(scroller.measure('card:mon-1', 94.5)).toBe(false);
    followToday();
    vi.advanceTimersByTime(200);
    expect(scrolls.at(-1)).toEqual([WEDNESDAY + 20, false]);

    // From here on the user's scroll blocks the way to today, even though the data are shown
    // again. It holds for this period until the gate is cleared.
    scroller.noteUserScroll();
    show();
    followToday();
    vi.advanceTimersByTime(200);
    expect(scrolls).toHaveLength(2);
    scroller.clearScrollGate();
    followToday();
    vi.advanceTimersByTime(200);
    expect(scrolls).toHaveLength(3);
  });

  it('waits again when its data change meanwhile', () => {
    show();
    // Calls the returned cancel function at once. The scroll never ended, so the next call counts
    // as a first one and is animated.
    followToday()?.();
    vi.advanceTimersByTime(200);
    expect(scrolls).toEqual([]);
    followToday();
    vi.advanceTimersByTime(200);
    expect(scrolls).toEqual([[WEDNESDAY, true]]);
  });
});

it('goes most of a long way at once', () => {
  show(NOW, 'month');
  followToday();
  vi.advanceTimersByTime(200);
  // Today is more than 800 away from the top, so the list first jumps to 800 before it and only
  // the rest is animated.
  const [jump, glide] = scrolls;
  expect(glide).toEqual([expect.any(Number), true]);
  expect(jump).toEqual([(glide?.[0] ?? 0) - 800, false]);
});

it('another week opens at its top, once; a day never scrolls by itself', () => {
  show(addDays(NOW, -7));
  followToday();
  followToday();
  // The top is reached without a wait. The second call finds the period done and does nothing.
  expect(scrolls).toEqual([[0, false]]);
  show(NOW, 'day');
  followToday();
  vi.advanceTimersByTime(200);
  expect(scrolls).toHaveLength(1);
});

it('goes to a day that was asked for, and not to today, once its week is loaded', () => {
  show(addDays(NOW, -7));
  scroller.scrollToDate('2026-03-12');
  // While loading, the request for the 12th is kept and neither method scrolls, as the rows are
  // still going to move.
  show(NOW, 'week', [], true);
  scroller.followDay();
  followToday();
  vi.advanceTimersByTime(500);
  expect(scrolls).toEqual([]);
  show();
  scroller.followDay();
  followToday();
  vi.advanceTimersByTime(500);
  // Wednesday with one session is 40 + 74 = 114 high, so Thursday begins at 292 + 114 = 406. Going
  // there closes the gate, which keeps `followToday` from scrolling away again.
  expect(scrolls).toEqual([[WEDNESDAY + 114, true]]);
});

it('goes to today when that was asked for last, also if the days come into view only later', () => {
  scroller.scrollToDate('2026-03-12');
  show(NOW, 'agenda');
  // Drops the 12th that is still waiting, so `followDay` finds nothing to do and today wins.
  scroller.clearScrollGate();
  show();
  scroller.followDay();
  followToday();
  vi.advanceTimersByTime(500);
  expect(scrolls).toEqual([[WEDNESDAY, true]]);
});

it('brings a session into view as soon as it is there, and names it as the way back', () => {
  const shown = vi.fn();
  show(NOW, 'week', SESSIONS.slice(0, 2));
  // Thursday's session isn't among the first two, so no timer starts and the gate stays open for
  // the next data.
  expect(scroller.followSession('thu', shown)).toBeUndefined();
  show();
  scroller.followSession('thu', shown);
  vi.advanceTimersByTime(200);
  expect(scrolls).toEqual([[WEDNESDAY + 114, true]]);
  expect(shown).toHaveBeenCalledOnce();
  expect(scroller.returnTarget).toBe('thu');
  show(addDays(NOW, 7));
  expect(scroller.returnTarget).toBeNull();
});

it('gives back the position that was left, and holds it while rows settle', () => {
  show();
  scroller.noteScroll(250);
  scroller.leave();
  scroller.comeBack();
  expect(scrolls).toEqual([[250, false]]);
  // Stands for new rows that push the list to the top. Within 1500 ms of coming back such a shift
  // is undone, until the user scrolls.
  scroller.noteScroll(0);
  expect(scrolls).toEqual([
    [250, false],
    [250, false],
  ]);
  scroller.noteUserScroll();
  scroller.noteScroll(0);
  expect(scrolls).toHaveLength(2);
  scroller.leave();
  show(addDays(NOW, 7));
  scroller.comeBack();
  expect(scrolls).toHaveLength(2);
});

it('knows the day at the top and the one whose heading floats', () => {
  show();
  expect(scroller.topDay).toBe(formatDateKey(startOfWeek(NOW, { weekStartsOn: 1 })));
  // At 30 the first heading, 40 high, is still partly in its own place, so none floats yet.
  expect(scroller.noteScroll(30)).toBeNull();
  expect(scroller.noteScroll(100)).toBe('2026-03-09');
  // Less than a tenth of Monday's last session is left.
  expect(scroller.noteScroll(185)).toBe('2026-03-10');
  show(NOW, 'day');
  expect(scroller.noteScroll(100)).toBeNull();
});
