/*
 * Checks the agenda's calculations without rendering anything: columns and overflow of a day, the
 * texts that fit a block, drag ranges, time labels, and the days of spans and of the strip. Most
 * cases share one Wednesday, 11 March 2026, and build their sessions from local clock times, so
 * the expected minutes hold in whatever zone the tests run. The clock change case sets its own
 * zone instead. The numbers sit on or next to the limits in the code, so a small change to a
 * constant or a comparison shows up here.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { addDays, format } from 'date-fns';
import { describe, expect, it, test, vi } from 'vitest';
import { listedSession } from '../../../../tests/support/screens/listedSession';
import { daysForSpan, stepSpan } from './agendaSpans';
import { fitSessionBlock } from './fitSessionBlock';
import { layOutDayColumn } from './layOutDayColumn';
import { dayNumber, stripDaysAround, withDaysAround, withRoomToScroll } from './stripDays';
import { clockLabel, clockText } from './timelineMinutes';
import { minuteAt, selectedRange } from './useDragToCreate';

const DAY = new Date(2026, 2, 11);
/**
 * Without an offset the text is read as local time, and the layout turns the ISO string back into
 * the same local hour.
 */
const time = (text: string) => new Date(`2026-03-11T${text}:00`).toISOString();
/**
 * Without an end the layout counts 60 minutes.
 */
const session = (id: string, start: string, end?: string) =>
  listedSession({ id, startDate: time(start), endDate: end && time(end) });
const placed = (...sessions: ReturnType<typeof session>[]) =>
  layOutDayColumn(sessions, DAY).placed.map((entry) => [
    entry.session.id,
    entry.colIndex,
    entry.totalCols,
    entry.startMin,
    entry.endMin,
  ]);

describe('a day of the timeline', () => {
  // b and d never meet, but a spans both, so all four share three columns; d reuses column 1, free
  // since 600. e starts at 720, just when a ends, and so opens a new cluster. The five minutes of
  // f are drawn as 28.
  it('puts overlapping sessions beside each other, also those that only a third one links', () => {
    expect(
      placed(
        session('c', '09:30', '10:30'),
        session('a', '09:00', '12:00'),
        session('b', '09:10', '10:00'),
        session('d', '11:00', '11:30'),
        session('e', '12:00'),
        session('f', '13:00', '13:05'),
      ),
    ).toEqual([
      ['a', 0, 3, 540, 720],
      ['b', 1, 3, 550, 600],
      ['c', 2, 3, 570, 630],
      ['d', 1, 3, 660, 690],
      ['e', 0, 1, 720, 780],
      ['f', 0, 1, 780, 808],
    ]);
  });

  it('draws a session to the hour at which it ends, also when clocks change in between', () => {
    vi.stubEnv('TZ', 'America/New_York');
    // In New York this runs from 1:00 to 5:00 by the clock but lasts three hours; adding the
    // duration to the start would give 240, not 300.
    const night = listedSession({ startDate: '2026-03-08T06:00:00Z', endDate: '2026-03-08T09:00:00Z' });
    const [drawn] = layOutDayColumn([night], new Date(2026, 2, 8)).placed;
    expect(drawn).toMatchObject({ startMin: 60, endMin: 300 });
    vi.unstubAllEnvs();
  });

  it('draws three sessions an hour and counts the others below them', () => {
    const starts = ['09:50', '09:00', '09:10', '09:20', '09:30'];
    const { placed: drawn, overflows } = layOutDayColumn(
      starts.map((start) => session(start, start, '09:55')),
      DAY,
    );
    expect(drawn.map(({ session: { id } }) => id)).toEqual(['09:00', '09:10', '09:20']);
    // The drawn three end at 595, and the gap of 3 puts the note at 598.
    expect(overflows).toEqual([{ hour: 9, count: 2, top: 598 }]);
    // It runs until 00:30, yet belongs only to the day on which it starts.
    expect(layOutDayColumn([session('late', '23:30')], addDays(DAY, 1)).placed).toEqual([]);
  });
});

// The detail goes before a second name line: at 31 two lines fit but no detail, at 34 the detail
// fits and the name drops to one. At 35 the times above the name take that room again.
test.each([
  [29, false, 'inline', 1, false],
  [31, false, 'inline', 2, false],
  [34, false, 'inline', 1, true],
  [35, false, 'full', 1, false],
  [50, false, 'full', 1, true],
  [66, false, 'full', 2, true],
  [45, true, 'compact', 2, true],
])('a block %s high (compact: %s) is %s with %s name lines, detail: %s', (...row) => {
  const [height, compact, form, nameLines, hasDetail] = row;
  expect(fitSessionBlock(height, compact, 1)).toEqual({ form, nameLines, hasDetail });
});

describe('drawing a new session', () => {
  it('covers the quarter hour where it began, whichever way it goes', () => {
    expect([minuteAt(547), minuteAt(1440), minuteAt(-5)]).toEqual([540, 1440, 0]);
    // Drawn upwards from 540 to 495, the range still ends at 555, the end of the quarter hour
    // where it began.
    expect(selectedRange(minuteAt(545), minuteAt(500))).toEqual({ startMin: 495, endMin: 555 });
    expect(selectedRange(1380, 1440)).toEqual({ startMin: 1380, endMin: 1440 });
  });

  it('writes times for people and for the form', () => {
    expect([0, 555, 720, 1440].map(clockLabel)).toEqual(['12 AM', '9:15 AM', '12 PM', '12 AM']);
    // Only clockText keeps the end of the day apart from its start.
    expect([555, 1440].map(clockText)).toEqual(['09:15', '24:00']);
  });
});

describe('the days of a span', () => {
  const SATURDAY = new Date(2026, 2, 14);
  const ends = (days: readonly Date[]) => [days[0], days.at(-1)].map((day) => day && format(day, 'EEE d'));

  it('are the working week before a weekend', () => {
    expect(ends(daysForSpan('workweek', SATURDAY))).toEqual(['Mon 9', 'Fri 13']);
    expect(ends(daysForSpan('week', SATURDAY, 0))).toEqual(['Sun 8', 'Sat 14']);
    expect(ends(daysForSpan('3day', SATURDAY))).toEqual(['Sat 14', 'Mon 16']);
  });

  it('move by whole working weeks', () => {
    const weekOf = (date: Date) => ends(daysForSpan('workweek', date));
    expect(format(stepSpan('workweek', SATURDAY, 1), 'EEE d')).toBe('Thu 19');
    // Five days back from Saturday is Monday 9, still the shown week, so the step goes to Friday
    // 6.
    expect(weekOf(stepSpan('workweek', SATURDAY, -1))).toEqual(['Mon 2', 'Fri 6']);
    expect(weekOf(stepSpan('workweek', DAY, -1))).toEqual(['Mon 2', 'Fri 6']);
    // From Monday or Tuesday, five days on is only the weekend of the same week.
    for (const day of [9, 10, 11, 12, 13]) {
      expect(weekOf(stepSpan('workweek', new Date(2026, 2, day), 1))).toEqual(['Mon 16', 'Fri 20']);
    }
  });
});

test('the strip of days grows in whole blocks, to reach a day and to go on scrolling', () => {
  const today = dayNumber(DAY);
  const days = stripDaysAround(today);
  // toBe, since the same object must come back when no day is missing: 177 + 3 just reaches 180.
  expect(withDaysAround(days, today + 177)).toBe(days);
  // 188 days are missing, which takes three blocks of 90.
  expect(withDaysAround(days, today + 365)).toEqual({ first: today - 180, last: today + 450 });
  expect(withRoomToScroll(days, today - 90)).toBe(days);
  expect(withRoomToScroll(days, today - 91).first).toBe(today - 270);
  // The last visible day is today + 178, and two days left are fewer than half a week.
  expect(withRoomToScroll(days, today + 172).last).toBe(today + 270);
});
