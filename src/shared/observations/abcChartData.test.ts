/*
 * Checks how rows of ABC observations become a report and a history, and how the display helpers
 * put them into words and onto an axis. The rows come from one builder with fixed defaults, so
 * that each test states only the fields it is about. Expected days and times rest on a fixed time
 * zone and a fixed moment for "now", never on the clock of the machine. The first tests cover
 * counting and grouping, the next the range of days, and the last ones the texts.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ABC_ANTECEDENT_URL, ABC_CONSEQUENCE_URL } from '../../config/codeSystems';
import {
  abcAxisScale,
  abcDetailRows,
  abcEntryDateTimeText,
  formatAbcContextGroup,
  joinOptionLabels,
} from '../../services/observations/abcDisplay';
import { type AbcReportingRow, buildAbcChartData } from './abcChartData';

// Days start at local midnight and times are shown in local time, so the expected values hold only
// in this zone. It is set before the first test runs and put back after the last.
beforeAll(() => vi.stubEnv('TZ', 'America/New_York'));
afterAll(() => vi.unstubAllEnvs());

/**
 * Daylight saving time began in New York the day before, hence the offset of -04:00. The first
 * days of the week under test still have -05:00.
 */
const MONDAY_NOON = new Date('2025-03-10T12:00:00-04:00').getTime();
const ANTECEDENT = { sectionId: 'a', sectionUrl: ABC_ANTECEDENT_URL, sectionTitle: 'Antecedent' };
const CONSEQUENCE = { sectionId: 'c', sectionUrl: ABC_CONSEQUENCE_URL, sectionTitle: 'Consequence' };
/**
 * Without a URL a section is neither antecedent nor consequence and so counts as context.
 */
const SETTING = { sectionId: 's', sectionUrl: null, sectionTitle: 'Setting' };

/**
 * The option's label doubles as its id unless a test gives one, so rows with the same label mean
 * the same option. `fields` is spread last to win over every default.
 */
function row(observationId: string, fields: Partial<AbcReportingRow> = {}): AbcReportingRow {
  return {
    observationId,
    effectiveAtIso: '2025-03-10T14:00:00Z',
    performerName: 'Jane Doe',
    isManualEntry: false,
    comment: null,
    sectionId: null,
    sectionUrl: null,
    sectionTitle: '',
    optionId: fields.optionLabel ?? null,
    optionLabel: '',
    detail: null,
    ...fields,
  };
}

const allTime = { days: null, nowMs: MONDAY_NOON };

test('no rows give an empty report', () => {
  expect(buildAbcChartData([], allTime)).toEqual({
    report: { observationCount: 0, sections: [], mostCommonAntecedent: null, mostCommonConsequence: null },
    history: [],
  });
});

test('shares count observations: all of them, for context those that recorded it', () => {
  // Observation 1 has 'Told no' twice, which must count once. Observation 3 has no option at all
  // and must still count towards the whole.
  const { report, history } = buildAbcChartData(
    [
      row('1', { ...SETTING, optionLabel: 'Home' }),
      row('1', { ...CONSEQUENCE, optionLabel: 'Redirected' }),
      row('1', { ...ANTECEDENT, optionLabel: 'Told no' }),
      row('1', { ...ANTECEDENT, optionLabel: 'Told no', detail: 'again' }),
      row('2', { ...ANTECEDENT, optionLabel: 'Alone' }),
      row('3'),
    ],
    allTime,
  );
  // There are three observations, so one antecedent is 1 of 3, or 33 percent. Only one recorded
  // the setting, so 'Home' is 1 of 1, or 100. Both antecedents have a count of 1, and the tie goes
  // to 'Alone' by its label.
  expect(report).toEqual({
    observationCount: 3,
    mostCommonAntecedent: 'Alone',
    mostCommonConsequence: 'Redirected',
    sections: [
      {
        id: 'a',
        kind: 'antecedent',
        title: 'Antecedent',
        recordedCount: 2,
        slices: [
          { optionId: 'Alone', label: 'Alone', count: 1, percent: 33 },
          { optionId: 'Told no', label: 'Told no', count: 1, percent: 33 },
        ],
      },
      {
        id: 'c',
        kind: 'consequence',
        title: 'Consequence',
        recordedCount: 1,
        slices: [{ optionId: 'Redirected', label: 'Redirected', count: 1, percent: 33 }],
      },
      {
        id: 's',
        kind: 'context',
        title: 'Setting',
        recordedCount: 1,
        slices: [{ optionId: 'Home', label: 'Home', count: 1, percent: 100 }],
      },
    ],
  });
  // The first row of a repeated choice wins, so the detail 'again' is dropped. All rows have the
  // same time, which leaves the order of the history to the ids.
  expect(history[0]).toMatchObject({
    observationId: '1',
    antecedents: [{ label: 'Told no', detail: null }],
    consequences: [{ label: 'Redirected' }],
    context: [{ sectionId: 's', title: 'Setting', selections: [{ label: 'Home' }] }],
  });
  expect(history[2]).toMatchObject({ observationId: '3', antecedents: [], consequences: [], context: [] });
});

test('seven days are today, the six days before and anything later', () => {
  // Seven days up to Monday 10 March begin on Tuesday 4 March. Local midnight is 05:00 UTC on that
  // day, so the first two rows lie one second apart on either side of the limit.
  const rows = [
    row('monday before', { effectiveAtIso: '2025-03-04T04:59:59Z' }),
    row('tuesday', { effectiveAtIso: '2025-03-04T05:00:00Z' }),
    row('tomorrow', { effectiveAtIso: '2025-03-11T14:00:00Z' }),
    row('unreadable', { effectiveAtIso: 'soon' }),
  ];
  const listed = (days: number | null) =>
    buildAbcChartData(rows, { days, nowMs: MONDAY_NOON }).history.map((entry) => entry.observationId);
  expect(listed(7)).toEqual(['tomorrow', 'tuesday']);
  // All time skips the comparison of dates, so the unreadable one is listed too, at the end.
  expect(listed(null)).toEqual(['tomorrow', 'tuesday', 'monday before', 'unreadable']);
});

// Each row pairs a highest count with its ticks: 4 still fits steps of 1, while 5 needs steps of 2
// and ends at 6. No case has more than four ticks, and 0 or NaN still gives an axis that ends at
// 1.
test.each([
  [0, [1]],
  [Number.NaN, [1]],
  [4, [1, 2, 3, 4]],
  [5, [2, 4, 6]],
  [9, [5, 10]],
  [21, [10, 20, 30]],
  [81, [25, 50, 75, 100]],
  [1001, [500, 1000, 1500]],
])('the axis for %s has the ticks %j', (maxCount, ticks) => {
  expect(abcAxisScale(maxCount)).toEqual({ axisMax: ticks.at(-1), ticks });
});

test('several details of one kind name their options', () => {
  const selection = (label: string, detail: string | null) => ({ optionId: label, label, detail });
  const rows = abcDetailRows({
    antecedents: [selection('Told no', 'toy'), selection('Alone', null), selection('Noise', 'drill')],
    consequences: [selection('Redirected', 'to puzzle')],
  });
  // Two antecedents have details, so each value names its option; the only consequence detail
  // stands alone. 'Alone' has no detail and gets no row.
  expect(rows.map(({ key, value }) => `${key} = ${value}`)).toEqual([
    'A DETAIL-Told no = Told no: toy',
    'A DETAIL-Noise = Noise: drill',
    'C DETAIL-Redirected = to puzzle',
  ]);
  expect(
    formatAbcContextGroup({
      sectionId: 's',
      title: 'Setting',
      selections: [selection('Home', 'kitchen'), selection('Loud', null)],
    }),
  ).toBe('Setting: Home (kitchen), Loud');
  expect(joinOptionLabels([{ label: '' }])).toBe('—');
});

test('a manual entry has a date and no time', () => {
  const effectiveAtIso = '2025-03-10T14:00:00Z';
  expect(abcEntryDateTimeText({ effectiveAtIso, isManualEntry: false })).toEqual({
    dateText: 'Mar 10, 2025',
    timeText: '10:00 AM',
  });
  // The time is left out although the timestamp has one; 14:00 UTC would read 10:00 AM here.
  expect(abcEntryDateTimeText({ effectiveAtIso, isManualEntry: true }).timeText).toBe('');
  expect(abcEntryDateTimeText({ effectiveAtIso: null, isManualEntry: false }).dateText).toBe('—');
});
