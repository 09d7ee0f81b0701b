/*
 * Checks the report's pure functions without drawing anything: the wording of date ranges and
 * target summaries, the sorting of targets into sections, and the narrowing of a history to a
 * range. The wording is tested with tables of cases that rest on one sample target, of which each
 * case replaces only the fields it is about.
 */
import { describe, expect, it } from 'vitest';
import { historyOf } from '../../../../tests/support/screens/historySamples';
import type { ActivityReportTarget } from '../../../queries/observations/activityReport';
import { activitySummaryText, formatReportDateRange, targetSummary } from './activityReportTexts';
import { filterHistoryToRange } from './filterHistoryToRange';
import { reportSections } from './reportSections';

/**
 * Without replacements the target has no observations, sessions or average, which leads to the
 * sentences for no activity.
 */
const target = (fields: Partial<ActivityReportTarget> = {}): ActivityReportTarget => ({
  targetId: 'target',
  targetName: 'Names colors',
  formOfMeasure: 'DTT',
  observationCount: 0,
  sessionCount: 0,
  ratePeriod: null,
  graphObservationCount: 0,
  averageScore: null,
  lifecycleStatus: 'Active',
  achievementStatusId: null,
  statusDate: '2024-03-05',
  ...fields,
});

// Within one year the first day drops its year. In the last row a single unreadable end leaves
// both as they were given, so the readable one isn't formatted either.
it.each([
  [null, null, 'All time'],
  [null, '2024-03-14', 'Until Mar 14, 2024'],
  ['2024-03-01', null, 'From Mar 1, 2024'],
  ['2024-03-01', '2024-03-14', 'Mar 1 – Mar 14, 2024'],
  ['2023-12-20', '2024-01-05', 'Dec 20, 2023 – Jan 5, 2024'],
  ['soon', '2024-01-05', 'soon – 2024-01-05'],
])('words the days from %s to %s', (start, end, text) => {
  expect(formatReportDateRange(start, end)).toBe(text);
});

// The sample's 'DTT' is worded as a percentage, and 66.7 rounds to 67. A rate has an average of 3
// here, yet none is told.
it.each([
  [{ sessionCount: 1 }, 'Addressed in 1 session'],
  [{ sessionCount: 3, averageScore: 66.7 }, 'Addressed in 3 sessions, Average score: 67%'],
  [
    { sessionCount: 2, averageScore: 4.2, formOfMeasure: 'Count' },
    'Addressed in 2 sessions, Average count: 4',
  ],
  [
    { sessionCount: 2, averageScore: 65, formOfMeasure: 'SkillAcquisitionDuration' },
    'Addressed in 2 sessions, Average duration: 1m 5s',
  ],
  [{ sessionCount: 2, averageScore: 3, formOfMeasure: 'Rate' }, 'Addressed in 2 sessions'],
])('sums up %o', (fields, text) => expect(activitySummaryText(target(fields))).toBe(text));

// The phase is passed beside the target, whose own lifecycleStatus stays 'Active' throughout. A
// named provider takes the place of the start date.
describe('a target without data', () => {
  it.each([
    ['mastered', null, 'Mastered on: 3/5/24'],
    ['baseline', null, 'No activity in the selected timeframe. (Started: 3/5/24)'],
    ['in-progress', null, 'No activity in the selected timeframe. (Activated: 3/5/24)'],
    ['maintenance', null, 'No activity in the selected timeframe.'],
    ['baseline', 'Ada Moss', 'No activity by Ada Moss in the selected timeframe.'],
    ['on-hold', null, null],
  ])('in the phase %s, seen for %s', (status, provider, text) => {
    expect(targetSummary(target(), status, provider)).toBe(text);
  });
});

it('lists a goal in every section in which it has targets', () => {
  const goal = { goalId: 'goal', goalName: 'Labels', domainName: 'Communication', subDomainName: '' };
  const other = { ...goal, goalId: 'other', domainName: 'Arts' };
  // Goals and targets are given out of order, B before A and Communication before Arts, so that
  // the expected order can't come from the input.
  const sections = reportSections([
    {
      ...goal,
      targets: [
        target({ targetName: 'B' }),
        target({ targetName: 'A', lifecycleStatus: 'Accepted' }),
        target({ lifecycleStatus: 'Rejected' }),
        target({ lifecycleStatus: 'Cancelled' }),
      ],
    },
    { ...other, targets: [target({ targetName: 'C' })] },
  ]);
  const listed = sections.map(({ label, goals }) => [
    label,
    ...goals.flatMap(({ targets }) => targets.map(({ targetName }) => targetName)),
  ]);
  // Arts comes before Communication, which puts C first, and then A before B within the goal.
  // Active and Accepted targets share the first section.
  expect(listed).toEqual([
    ['Targets in progress', 'C', 'A', 'B'],
    ['On hold/Deactivated targets', 'Names colors'],
    ['New Targets', 'Names colors'],
  ]);
});

it('keeps the last day of a range whole', () => {
  // Five items: one without a date, and noon on each of the days 1 to 4.
  const items = historyOf([{ day: null }, ...[1, 2, 3, 4].map((day) => ({ day, hour: 12 }))]);
  const days = (start: string | null, end: string | null) =>
    filterHistoryToRange(items, start, end).map(({ date }) => date && new Date(date).getDate());
  // Noon on the 3rd is later than the midnight at which that day starts; an end taken as that
  // midnight would lose the item.
  expect(days('2024-03-02', '2024-03-03')).toEqual([3, 2]);
  // One given end is enough to leave out the undated item, which only the range open on both sides
  // keeps.
  expect(days(null, '2024-03-01')).toEqual([1]);
  expect(days(null, null)).toHaveLength(5);
});
