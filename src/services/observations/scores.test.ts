/*
 * Pins the numbers and texts that come from data points: percentages, trial states, durations,
 * rates, clocks and counts of options. Most cases sit on an edge, such as a half to round, nothing
 * to score or a period without length. Small builders make the data points and steps, and no state
 * is shared between the tests.
 */
import { expect, test } from 'vitest';
import { durationScore, percentScore, rateScore } from '../../shared/measures/entries';
import { computeRate, ratePerPeriod, roundToTwoDecimals } from '../../shared/targets/rates';
import {
  formatClock,
  formatDuration,
  formatStopwatchClock,
  hmsToSeconds,
  splitSeconds,
} from '../../shared/time/durations';
import { countLabels, isOtherOption } from './abcMeasureRules';
import {
  calculateSummaryScore,
  calculateTotalTrials,
  type ObservationComponent,
  summarizeTaTrials,
  type TaStepResult,
  taTrialStatusFromSteps,
} from './scores';

/**
 * Ids and sequences follow the position, starting at point-0 and 1; the given fields come last and
 * so win over these defaults.
 */
const points = (...fields: Partial<ObservationComponent>[]): ObservationComponent[] =>
  fields.map((field, index) => ({
    id: `point-${index}`,
    observationId: 'target',
    timestamp: '2026-03-02T15:00:00Z',
    sequence: index + 1,
    ...field,
  }));
const steps = (...results: TaStepResult[]) => results.map((result) => ({ result }));

// 1 of 8 is 12.5 and becomes 13; 0 of 0 gives null, not 0.
test('percentages round halves upward and need something scored', () => {
  expect([percentScore(1, 8), percentScore(2, 3), percentScore(0, 0)]).toEqual([13, 67, null]);
});

test('a task analysis scores the steps that could be done, in completed trials only', () => {
  const trials = [
    { status: 'completed', steps: steps('independent', 'prompted', 'probeStopped', 'na') },
    { status: 'completed', steps: steps('na', 'na') },
    { status: 'in-progress', steps: steps('independent', 'notAttempted') },
  ] as const;
  // The two completed trials have six steps, three of them NA, so 1 of 3 is 33. The independent
  // step of the trial in progress adds nothing.
  expect(summarizeTaTrials(trials)).toEqual({ completedTrials: 2, correct: 1, scored: 3, na: 3, score: 33 });
});

// NA steps alone complete a trial but give no score. A step not attempted takes even a completed
// trial back to in progress, while an incomplete one stays so.
test.each([
  [steps('independent', 'notCompleted'), 'in-progress', { status: 'completed', score: 50 }],
  [steps('na', 'na'), 'in-progress', { status: 'completed' }],
  [steps('independent', 'notAttempted'), 'completed', { status: 'in-progress' }],
  [steps('independent'), 'incomplete', { status: 'incomplete' }],
] as const)('the steps %j make a trial that was %s %j', (answered, before, after) => {
  expect(taTrialStatusFromSteps(answered, before)).toEqual(after);
});

test('durations are cut to whole seconds after they are added up', () => {
  // The sum of 4200 is cut to 4000; cutting each first would give 3000. The average of 2100
  // becomes 2000.
  const timed = points({ durationMs: 1500 }, { durationMs: 2700 });
  expect([durationScore(timed, 1), durationScore(timed, 'AverageDuration')]).toEqual([4000, 2000]);
  expect(durationScore([], 'TotalDuration')).toBeNull();
});

test('a rate leaves out periods without a length', () => {
  // The event in the period of zero length is dropped too: 3 in one minute, not 4.
  const periods = points({ value: 3, durationMs: 60_000 }, { value: 1, durationMs: 0 });
  expect([rateScore(periods, 'perMinute'), rateScore(periods, 'perHour')]).toEqual([3, 180]);
  expect(calculateTotalTrials('rate_observation_period', periods)).toBe(1);
  // 0.125 a minute twice: rounded one by one they would be 0.13.
  const slow = points({ value: 1, durationMs: 480_000 }, { value: 1, durationMs: 500_000 });
  expect(rateScore(slow, 'perMinute')).toBe(0.12);
  // 11.25 and 20 a minute: in binary their mean is less than 15.625 when it is summed up by the second.
  expect(roundToTwoDecimals(((3 / 16 + 2 / 6) / 2) * 60)).toBe(15.63);
  expect([computeRate(7, 3, 'perMinute'), ratePerPeriod(7, 0, 'perMinute')]).toEqual([2.33, null]);
});

test.each([
  ['dtt', 4, 50],
  ['count', 6, null],
  ['rate_session_duration', 6, null],
  ['duration_total', 4, 3000],
  ['abc_observation', 0, null],
] as const)('a %s target has %d trials and the score %s', (detail, trials, score) => {
  // Two correct of four points give 50, so a point without a result counts as a trial that is not
  // correct. Events add up as 4 + 2, and points without a value add none.
  const collected = points(
    { isCorrect: true, value: 4, durationMs: 3000 },
    { isCorrect: true, value: 2 },
    { isCorrect: false },
    {},
  );
  expect(calculateTotalTrials(detail, collected)).toBe(trials);
  expect(calculateSummaryScore(detail, collected)).toBe(score);
});

test('durations and clocks read as clinicians write them', () => {
  // Fractions of a second are cut, so 59.9 reads as 59s, and parts that are zero are left out
  // unless nothing else remains.
  expect([3725, 3600, 61, 59.9, 0].map((seconds) => formatDuration(seconds))).toEqual([
    '1h 2m 5s',
    '1h',
    '1m 1s',
    '59s',
    '0s',
  ]);
  expect(formatDuration(0, 'minutes')).toBe('0m');
  expect([formatClock(59), formatClock(59, true), formatClock(3600)]).toEqual(['0:59', '00:59', '1:00:00']);
  expect([formatStopwatchClock(307_900), formatStopwatchClock(3_723_000)]).toEqual(['05:07', '01:02:03']);
  // A negative length becomes zero in all parts.
  expect(splitSeconds(-2.5, true)).toEqual({ hours: 0, minutes: 0, seconds: 0 });
  expect(hmsToSeconds(1, 2, 5)).toBe(3725);
});

test('chosen options are counted by frequency, then in alphabetical order', () => {
  const chosen = (kind: string, ...labels: (string | null)[]) => labels.map((label) => ({ kind, label }));
  // Alone comes before Demand although it was chosen later, since both have 1. The null label is
  // skipped, and the Demand of the other kind is not added.
  expect(
    countLabels(
      [
        ...chosen('antecedent', 'Demand', 'Alone', 'Transition', 'Transition', null),
        ...chosen('consequence', 'Demand'),
      ],
      'antecedent',
    ),
  ).toEqual([
    ['Transition', 2],
    ['Alone', 1],
    ['Demand', 1],
  ]);
  expect([isOtherOption(' OTHER '), isOtherOption(null)]).toEqual([true, false]);
});
