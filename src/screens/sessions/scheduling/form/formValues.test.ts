/*
 * Checks the pure rules of the form: which fields a choice clears, which picker follows it, and
 * how clock times become a start and an end. The cases pass a filled or an empty form through the
 * choose functions and often chain them, which works because each returns a values object and
 * leaves its argument alone. Results are judged by the fields that still hold something, by object
 * identity or by minutes. The tests about changing clocks set a time zone first, as local dates
 * built afterwards depend on it.
 */
import { describe, expect, it, vi } from 'vitest';
import { durationMinutes, nextDayEnd, presentTimeOn, proposedEnd } from './formTimes';
import {
  type ChoicePicker,
  chooseDate,
  chooseEndTime,
  chooseLearner,
  chooseLocation,
  chooseService,
  chooseStartTime,
  type FormValues,
  initialFormValues,
  pickerAfter,
} from './formValues';

/**
 * Locks matter to `chooseDate` and `pickerAfter` only; the other choices don't take them.
 */
const FREE = { learner: false, service: false };
const LEARNER_LOCKED = { learner: true, service: false };
const BOTH_LOCKED = { learner: true, service: true };

/**
 * Months count from 0, so this is 4 March 2026 at local midnight.
 */
const day = new Date(2026, 2, 4);
const at = (hours: number, minutes = 0) => new Date(2026, 2, 4, hours, minutes);
/**
 * Holds something in each field that `kept` looks at, so whatever is missing afterwards was
 * cleared by the choice. With `keepsTimes` false, a new learner or service drops the times too.
 */
const filled: FormValues = {
  date: day,
  learner: { id: 'mia', name: 'Mia', episodeOfCareId: 'first' },
  service: { id: 'aba', name: 'ABA' },
  location: { id: 'clinic', name: 'Clinic' },
  startTime: at(9),
  endTime: at(10),
  keepsTimes: false,
  isTelecare: true,
  isLocationUnavailable: false,
  isDirty: false,
};
const empty: FormValues = { ...initialFormValues({}), date: day };

/** The fields that still hold something. */
const kept = (values: FormValues) =>
  (['learner', 'service', 'location', 'startTime', 'endTime', 'isTelecare'] as const).filter(
    (field) => values[field],
  );

describe('a choice', () => {
  const nextDay = new Date(2026, 2, 5);
  // Differs only in `keepsTimes`, so 9:00 and 10:00 survive a change of service. `chooseLocation`
  // turns the flag off, which is why the chained case below loses them.
  const timesOfSlot = { ...filled, keepsTimes: true };
  it.each<[string, FormValues, string[]]>([
    ['another day', chooseDate(filled, nextDay, FREE), []],
    ['another day for a locked learner', chooseDate(filled, nextDay, LEARNER_LOCKED), ['learner']],
    [
      'another day for a locked service',
      chooseDate(filled, nextDay, BOTH_LOCKED),
      ['learner', 'service', 'isTelecare'],
    ],
    ['another learner', chooseLearner(filled, { id: 'leo', name: 'Leo' }), ['learner']],
    [
      'another episode of care',
      chooseLearner(filled, { id: 'mia', name: 'Mia', episodeOfCareId: 'second' }),
      ['learner'],
    ],
    ['another service', chooseService(filled, { id: 'drive', name: 'Drive' }), ['learner', 'service']],
    [
      'a service for the times of a slot',
      chooseService(timesOfSlot, { id: 'drive', name: 'Drive' }),
      ['learner', 'service', 'startTime', 'endTime'],
    ],
    [
      'a service after the location was chosen once',
      chooseService(chooseLocation(timesOfSlot, { id: 'home', name: 'Home' }), {
        id: 'drive',
        name: 'Drive',
      }),
      ['learner', 'service'],
    ],
    [
      'another start',
      chooseStartTime(filled, at(9, 30)),
      ['learner', 'service', 'location', 'startTime', 'isTelecare'],
    ],
  ])('of %s clears what depends on it', (_name, values, fields) => {
    // The arrays are compared in order, so each row must name its fields in the order that `kept`
    // uses.
    expect(kept(values)).toEqual(fields);
    expect(values.isDirty).toBe(true);
  });

  it('of what is there already changes nothing', () => {
    const { learner, service, location } = filled;
    // Narrows the nullable fields, so that the copies below fit the parameters of the choose
    // functions.
    if (!learner || !service || !location) throw new Error('not filled');
    // The arguments are new objects or other instants that mean the same: 17:00 is still the same
    // day, and 9:00:30 in 2027 shows the same hour and minute as the start. The end in 2027 isn't
    // within a day after the start, so `endAfter` moves it to 4 March at 10:00, which is the end
    // already held.
    const same = [
      chooseDate(filled, at(17), FREE),
      chooseLearner(filled, { ...learner }),
      chooseService(filled, { ...service }),
      chooseLocation(filled, { ...location }),
      chooseStartTime(filled, new Date(2027, 0, 1, 9, 0, 30)),
      chooseEndTime(filled, new Date(2027, 0, 1, 10)),
    ];
    // Identity is the point: an equal copy would fail, and so would one with `isDirty` raised.
    expect(same.every((values) => values === filled)).toBe(true);
  });
});

// Each row gives the choice, the values before it, the locks and the picker expected next. A
// filled form yields null after a new date, although that choice clears its service and location,
// because the values before it count.
it.each<[ChoicePicker, FormValues, typeof FREE, ChoicePicker | null]>([
  ['date', empty, FREE, 'learner'],
  ['date', { ...empty, learner: filled.learner }, FREE, 'service'],
  ['date', empty, LEARNER_LOCKED, 'service'],
  ['date', filled, FREE, null],
  ['learner', empty, FREE, 'service'],
  ['learner', filled, FREE, null],
  ['service', empty, FREE, 'location'],
  ['location', empty, FREE, 'startTime'],
  ['location', filled, FREE, null],
  ['startTime', empty, FREE, null],
])('after the %s comes the field that was empty before it', (chosen, before, locks, next) => {
  expect(pickerAfter(chosen, before, locks)).toBe(next);
});

describe('times', () => {
  // The end is given on a day in 2020, before the start, so only its hour and minute count and
  // `endAfter` finds the day.
  const ending = (hours: number, start = at(9)) =>
    chooseEndTime({ ...filled, startTime: start, endTime: null }, new Date(2020, 0, 1, hours));

  it('end on the next day when they would end before their start', () => {
    // From 9:00, an end at 8:00 falls on 5 March, 1380 minutes later.
    expect([durationMinutes(ending(8)), nextDayEnd(ending(8))]).toEqual([23 * 60, new Date(2026, 2, 5, 8)]);
    // `endAfter` accepts a time equal to the start, so 9:00 gives an empty session on the same
    // day, not one of 24 hours.
    expect([durationMinutes(ending(9)), nextDayEnd(ending(9))]).toEqual([0, null]);
    // The picker of an end on the next day lists that day's times.
    expect(durationMinutes(chooseEndTime(ending(8), new Date(2026, 2, 5, 9)))).toBe(0);
    expect(nextDayEnd(ending(12))).toBeNull();
  });

  it('last as long as the clocks of the session’s night say, whatever today’s do', () => {
    vi.stubEnv('TZ', 'America/New_York');
    // Only Date is faked. Today is a winter evening, while the session's night, 13 to 14 March
    // 2027, is the one in which New York skips an hour.
    vi.useFakeTimers({ now: new Date(2027, 0, 4, 22, 30, 20), toFake: ['Date'] });
    const night = { ...filled, date: new Date(2027, 2, 13), startTime: null };
    const started = chooseStartTime(night, presentTimeOn(night.date));
    // 6:30 lands on 14 March. From 22:30 that is eight hours on the clock but seven in length.
    const ended = chooseEndTime(started, new Date(2027, 0, 4, 6, 30));
    vi.useRealTimers();
    expect([started.startTime, durationMinutes(ended)]).toEqual([new Date(2027, 2, 13, 22, 30), 7 * 60]);
    vi.unstubAllEnvs();
  });

  it('keep their length in the nights in which clocks change', () => {
    vi.stubEnv('TZ', 'America/New_York');
    // At 2:00 AM it is 1:00 AM once more.
    const first = { ...filled, date: new Date(2026, 10, 1), endTime: null };
    // Built from UTC because 1:30 comes twice in this night: 05:30 UTC is the first of the two.
    const startingAt = (utc: string) => ({ ...first, startTime: new Date(`2026-11-01T${utc}:00Z`) });
    // The ends are 1:15 and 1:30 of the second round and then 2:00. They lie within a day after
    // the start, so `chooseEndTime` keeps them as instants; read as clock times, 1:15 and 1:30
    // would be ambiguous.
    const chips = [45, 60, 90].map((minutes) => {
      const start = startingAt('05:30');
      return chooseEndTime(start, proposedEnd(start.startTime, minutes));
    });
    // The plain 1:15 means the first one, 15 minutes before the start. `endAfter` tries an hour
    // later, finds 1:15 again and takes it, which makes 45 minutes.
    const typed = chooseEndTime(startingAt('05:30'), new Date(2026, 10, 1, 1, 15));
    expect([...chips, typed].map(durationMinutes)).toEqual([45, 60, 90, 45]);
    expect([...chips, typed].map(nextDayEnd)).toEqual([null, null, null, null]);
    // At 2:00 AM it is 3:00 AM.
    const slot = { date: '2026-03-08', startTime: '2026-03-08T02:00:00', endTime: '2026-03-08T03:00:00' };
    // 2:00 doesn't exist on this day and is read as 3:00, the same as the end. `initialFormValues`
    // then moves the end to 4:00.
    expect(durationMinutes(initialFormValues(slot))).toBe(60);
    vi.unstubAllEnvs();
  });

  it('are proposed up to the last minute of the day', () => {
    // 23:40 plus 30 minutes would pass midnight and is cut to 23:59; from 23:59 the proposal is
    // the start itself.
    expect([proposedEnd(at(9), 90), proposedEnd(at(23, 40), 30), proposedEnd(at(23, 59))]).toEqual([
      at(10, 30),
      at(23, 59),
      at(23, 59),
    ]);
  });
});

it('opens with the day of a time slot, and without a slot with none', () => {
  // A date without a start time isn't taken over.
  expect(initialFormValues({ date: '2026-03-04' })).toMatchObject({ date: null, startTime: null });
  // The slot's times are written in UTC and must come back as the same local 9:00 and 11:00.
  const slot = { date: '2026-03-04', startTime: at(9).toISOString(), endTime: at(11).toISOString() };
  expect(initialFormValues(slot)).toMatchObject({ date: day, startTime: at(9), endTime: at(11) });
});
