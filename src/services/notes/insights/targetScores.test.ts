/*
 * Pins down how an earlier observation becomes a number, how a session's totals become a score
 * with its text, and that the two agree, since insights set one against the other. Each case
 * spreads a few fields over an empty observation or aggregate, so what it leaves out stays empty.
 * Rounding matters throughout: the expected values tell truncation, halves to even and ordinary
 * rounding apart.
 */
import { expect, test } from 'vitest';
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { EMPTY_OBSERVATION_AGGREGATE } from '../../../queries/observations/sessionObservationTotals';
import type { EarlierObservation } from './earlierObservations';
import { percentHalfEven, roundHalfEven } from './halfEvenRounding';
import type { InsightTarget } from './InsightTarget';
import { previousObservationValue } from './previousObservationValue';
import { behaviorScore, skillTargetScore } from './targetScores';

const { AverageDuration, Count, DTTGoal, Prompt, RatePerHour, RatePerMinute, TaskAnalysis, TotalDuration } =
  OBSERVATION_CODE_IDS;
/**
 * Without an answer id, an entry can be correct only by a score of 1 in the prompt form.
 */
const entry = (score: number, seconds: number | null = null) => ({ answerId: null, score, seconds });
/**
 * The nulls matter: a percentage returns any quantity that isn't null before it looks at trials,
 * so a 0 here would hide them.
 */
const EMPTY_OBSERVATION: EarlierObservation = {
  ...{ targetId: 't', sessionKey: 's', codeId: '', components: [], isOverSession: false },
  ...{ quantity: null, numerator: null, denominator: null },
};

// 1 of 8 is 12.5, and the half goes to the even 12. 5 of 4 stops at 100. Seconds are truncated
// entry by entry, so 10.9 and 5 give 15, and the average of 10 and 5 drops from 7.5 to 7. The
// period of 0 seconds is left out together with its 9 events: 3 events in 120 seconds are 1.5 per
// minute. Over a session, entries are counted and the numerator is the time: 1 in 1800 seconds is
// 2 per hour.
test.each<[string, Partial<EarlierObservation>, number | null]>([
  ['a count', { codeId: Count, quantity: 4.7 }, 4],
  ['trials without entries', { codeId: DTTGoal, numerator: 1, denominator: 8 }, 12],
  ['trials without a total', { codeId: DTTGoal, numerator: 1, denominator: 0 }, null],
  ['prompted trials', { codeId: Prompt, components: [entry(1), entry(0)] }, 50],
  ['a task analysis', { codeId: TaskAnalysis, numerator: 5, denominator: 4 }, 100],
  ['a total duration', { codeId: TotalDuration, components: [entry(10.9), entry(5)] }, 15],
  ['a total duration without entries', { codeId: TotalDuration, quantity: 9, numerator: 0 }, 0],
  ['an average duration', { codeId: AverageDuration, components: [entry(10), entry(5)] }, 7],
  [
    'a rate by periods',
    { codeId: RatePerMinute, components: [entry(2, 60), entry(1, 60), entry(9, 0)] },
    1.5,
  ],
  [
    'a rate over the session',
    { codeId: RatePerHour, isOverSession: true, numerator: 1800, components: [entry(1)] },
    2,
  ],
  ['a rate without a time', { codeId: RatePerHour, numerator: 0, denominator: 3 }, null],
  ['a note', { codeId: OBSERVATION_CODE_IDS.SessionNarrative, quantity: 1 }, null],
])('the value of %s', (_kind, observation, value) => {
  // No rate period is passed, so it comes from the settings of the observation's code.
  expect(previousObservationValue({ ...EMPTY_OBSERVATION, ...observation })).toBe(value);
});

test('an earlier rate compares with the rate of a session in which the same happened', () => {
  // Together 2 events in 270 seconds. The period with a score of 0 still adds its 90 seconds;
  // without them the rate would be too high.
  const earlier: EarlierObservation = {
    ...EMPTY_OBSERVATION,
    codeId: RatePerMinute,
    components: [entry(1, 90), entry(1, 90), entry(0, 90)],
  };
  // For a rate the denominator sum holds the events and the numerator sum the seconds.
  const totals = { ...EMPTY_OBSERVATION_AGGREGATE, total: 1, denominatorSum: 2, numeratorSum: 270 };
  for (const ratePeriod of ['perMinute', 'perHour'] as const) {
    const target: InsightTarget = {
      ...{ id: 'target', name: 'Asks questions', type: 'skill', status: 'Active', ratePeriod },
      ...{ formOfMeasure: 'rate', formOfMeasureDetail: 'rate_observation_period' },
    };
    const components = { yes: 0, scoreCorrect: 0, total: 3, quantitySum: 2 };
    const { score } = skillTargetScore(target, { aggregate: totals, components, stepCount: 0 });
    // Exact equality, so both ways must round alike: 2 events in 4.5 minutes are 0.44 per minute.
    expect(previousObservationValue(earlier, ratePeriod)).toBe(score);
  }
});

test('scores a target by its form of measure', () => {
  const score = (
    more: Partial<InsightTarget>,
    aggregate: Partial<typeof EMPTY_OBSERVATION_AGGREGATE>,
    quantitySum = 0,
  ) => {
    // Any quantity stands for two entries. A count adds the number of entries, not their quantity,
    // so 4 counted without entries become 6.
    const components = { yes: 0, scoreCorrect: 0, total: quantitySum ? 2 : 0, quantitySum };
    const totals = { aggregate: { ...EMPTY_OBSERVATION_AGGREGATE, ...aggregate }, components, stepCount: 0 };
    const target: InsightTarget = {
      id: 'target',
      name: 'Names colors',
      type: 'skill',
      formOfMeasure: 'dtt',
      formOfMeasureDetail: 'dtt',
      status: 'Active',
      ...more,
    };
    return skillTargetScore(target, totals).text;
  };
  // 61 seconds over two entries show as 30s on average and as 1m 1s in total. Two timings without
  // entries share 80 seconds, 40s each. Events without a time stay a bare count, 3 in 90 seconds
  // are 2 per minute, and 1 in 7 seconds is 3600 / 7, or 514.29 per hour.
  expect([
    score({ formOfMeasure: 'dtt' }, { ratioSumNum: 8, ratioSumDen: 10 }),
    score({ formOfMeasure: 'count' }, { countSum: 4 }),
    // Some counted on an older device, some on this one.
    score({ formOfMeasure: 'count' }, { countSum: 4 }, 1),
    score({ formOfMeasure: 'duration', formOfMeasureDetail: 'duration_average' }, {}, 61),
    score({ formOfMeasure: 'duration', formOfMeasureDetail: 'duration_total' }, {}, 61),
    score(
      { formOfMeasure: 'duration', formOfMeasureDetail: 'duration_average' },
      { parentOnlyDurationSum: 80, parentOnlyDurations: 2 },
    ),
    score({ formOfMeasure: 'rate' }, { denominatorSum: 3 }),
    score({ formOfMeasure: 'rate' }, { denominatorSum: 3, numeratorSum: 90 }),
    score({ formOfMeasure: 'rate', ratePeriod: 'perHour' }, { denominatorSum: 1, numeratorSum: 7 }),
  ]).toEqual(['80%', '4', '6', '30s', '1m 1s', '40s', '3', '2 Per Minute', '514.29 Per Hour']);
});

test('counts trials that an older device stored without entries beside those with entries, as the list does', () => {
  const target: InsightTarget = {
    id: 'target',
    name: 'Names colors',
    type: 'skill',
    formOfMeasure: 'prompt',
    formOfMeasureDetail: 'dtt_prompting',
    status: 'Active',
  };
  // Two correct trials without entries join four entries of which one is correct: 3 of 6. The
  // entries alone would give 25% and a trial count of 4.
  const sums = { ratioSumNum: 3, ratioSumDen: 6, parentOnlyRatioNum: 2, parentOnlyRatioDen: 2, total: 2 };
  const aggregate = { ...EMPTY_OBSERVATION_AGGREGATE, ...sums };
  const components = { yes: 0, scoreCorrect: 1, total: 4, quantitySum: 0 };
  expect(skillTargetScore(target, { aggregate, components, stepCount: 0 })).toMatchObject({
    text: '50%',
    trialCount: 6,
  });
});

// Only a text that is the bare score gets rounded, and there 2.5 goes up to 3. A rate with its
// unit keeps its decimals: 5 events in 120 seconds stay 2.5 per minute.
test.each([
  ['count', 'count', { countSum: 2.5 }, '3'],
  ['rate', 'rate_session_duration', { denominatorSum: 2.5 }, '3'],
  ['rate', 'rate_session_duration', { denominatorSum: 5, numeratorSum: 120 }, '2.5 Per Minute'],
] as const)('tells events of a behaviour in whole numbers: %s', (formOfMeasure, kind, sums, text) => {
  const target: InsightTarget = {
    ...{ id: 'target', name: 'Throwing things', type: 'behavior', status: 'Active' },
    ...{ formOfMeasure, formOfMeasureDetail: kind },
  };
  const aggregate = { ...EMPTY_OBSERVATION_AGGREGATE, ...sums, total: 1 };
  const components = { yes: 0, scoreCorrect: 0, total: 0, quantitySum: 0 };
  expect(behaviorScore(target, { aggregate, components, stepCount: 0 })).toBe(text);
});

test('rounds halves to the even neighbour', () => {
  // Math.round would turn 2.5 into 3.
  expect([2.5, 3.5, 2.4].map(roundHalfEven)).toEqual([2, 4, 2]);
  // 3 of 8 is 37.5, whose even neighbour is 38; more correct than trials is held at 100.
  expect([percentHalfEven(3, 8), percentHalfEven(5, 4)]).toEqual([38, 100]);
});
