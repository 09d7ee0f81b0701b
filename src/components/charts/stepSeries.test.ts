/*
 * Checks how the tallies of a task analysis become percentages by session: one line for each step,
 * and one that follows the newest step taught. Sessions are written here in the order of their
 * time, and `graph` turns them into the data that both functions take. Which step is the newest
 * depends on the chaining, so each direction has its own sample.
 */
import { expect, it } from 'vitest';
import { TA_CHAINING_BACKWARD, TA_CHAINING_FORWARD, TA_CHAINING_TOTAL_TASK } from '../../config/taskAnalysis';
import { colors } from '../../ground/theme/themeTokens';
import { buildStepSeries, newestStepScores, type StepTally, type TaskAnalysisGraphData } from './stepSeries';

/**
 * The ids are in capitals while `graph` keys its tallies in small letters, so scores are found
 * only if case is disregarded.
 */
const steps = ['Wet', 'Soap', 'Rinse', 'Dry'].map((description, index) => ({
  id: `STEP-${index + 1}`,
  stepNumber: index + 1,
  description,
}));

/** Sessions by their step numbers, in the order of their time. */
function graph(
  chaining: number,
  sessions: Record<number, StepTally>[],
  baseline?: number,
): TaskAnalysisGraphData {
  // Ids and dates are numbered before the list is reversed, so "session 1" is the oldest though it
  // comes last. Without `baseline` no index matches and no session is one.
  return {
    chaining,
    steps,
    mostMissedIds: [],
    sessions: sessions
      .map((tallies, index) => ({
        observationId: `session ${index + 1}`,
        observedDate: `2024-03-0${index + 1}T09:00:00Z`,
        isBaseline: index === baseline,
        na: 0,
        steps: new Map(Object.entries(tallies).map(([number, tally]) => [`step-${number}`, tally])),
      }))
      .toReversed(),
  };
}
const half = { correct: 1, scored: 2 };
const all = { correct: 2, scored: 2 };
const notScored = { correct: 0, scored: 0 };

it('draws a line for each step, with a gap where a step was not scored', () => {
  const series = buildStepSeries(
    graph(TA_CHAINING_TOTAL_TASK, [{ 1: half, 2: all }, { 1: notScored }]),
    colors.light,
  );
  expect(series.map(({ label, name }) => `${label} ${name}`)).toEqual([
    '1 Wet',
    '2 Soap',
    '3 Rinse',
    '4 Dry',
  ]);
  // Session 2 has no key at all: a step with nothing scored is a gap, not a score of 0.
  expect(series[0]?.scoreByItemId).toEqual(new Map([['session 1', 50]]));
  // A step without a tally in any session still gets its line, but an empty one.
  expect(series[2]?.scoreByItemId.size).toBe(0);
});

it('follows the step that was taught last, from either end of the chain', () => {
  // Taught from the end, session 2 has reached step 3, so its 50 counts and not the 100 of step 4.
  const backward = graph(TA_CHAINING_BACKWARD, [{ 4: all }, { 3: half, 4: all }]);
  expect(newestStepScores(backward)).toEqual(
    new Map([
      ['session 1', 100],
      ['session 2', 50],
    ]),
  );
  // A baseline probes every step and teaches none; a step that was taken back makes the one before it the newest.
  const probe = { 1: half, 2: half, 3: half, 4: half };
  const forward = graph(TA_CHAINING_FORWARD, [probe, { 1: all }, { 1: all, 2: half }, { 1: all }], 0);
  // Session 1 must be missing, although its probe has a score for each step.
  expect(Object.fromEntries(newestStepScores(forward))).toEqual({
    'session 2': 100,
    'session 3': 50,
    'session 4': 100,
  });
});
