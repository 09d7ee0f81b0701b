/*
 * Checks how the summary of a session is worked out again from its entries. Each test stores one
 * summary with its entries, runs the command for that measure, and reads back the numerator,
 * denominator, quantity and status. Target and session are the same throughout, and the summary's
 * id is combined from the two. The status shows whether the data count as final, still preliminary
 * or excluded, and an exclusion has to outlast any scoring.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { TA_NA_ID, TA_NO_ID, TA_YES_ID } from '../../config/taskAnalysis';
import type { SqlValue } from '../../database/base/types';
import { combineGuids } from '../../ground/ids/ids';
import { excludeObservation } from '../../queries/observations/excludeObservation';
import * as records from '../../queries/records';
import { observationUpdateCommands } from './observationUpdateCommands';

const clinical = setUpClinicalDb();
const TARGET = '11111111-1111-4111-8111-111111111111';
const SESSION = '22222222-2222-4222-8222-222222222222';
/**
 * The commands are given a session and a target, not an observation, so the summary must be stored
 * under the id that follows from those two.
 */
const SUMMARY = combineGuids(TARGET, SESSION);

beforeEach(async () => {
  // Undoes the spy on getRecordById, which would otherwise refuse records in later tests.
  vi.restoreAllMocks();
  await clinical.rows('DELETE FROM msemr_observation');
  await clinical.rows('DELETE FROM msemr_observationcomponent');
  // The 30 minutes are what a rate over the whole session is divided by.
  await clinical.put('kvt_encounterassignment', { id: SESSION, kvt_duration: 30 });
});

type Row = Record<string, SqlValue>;

/**
 * The code is stored in capitals to show that scoring doesn't depend on them. `summary` is spread
 * last and can override any column. Entries get the ids entry-0, entry-1 and so on, which the
 * task-analysis test refers to.
 */
async function record(
  code: keyof typeof OBSERVATION_CODE_IDS,
  entries: Row[],
  summary: Row = {},
): Promise<void> {
  await clinical.put('msemr_observation', {
    id: SUMMARY,
    kvt_target_id: TARGET,
    kvt_encounterservice_id: SESSION,
    msemr_code_id: OBSERVATION_CODE_IDS[code].toUpperCase(),
    msemr_status: 'preliminary',
    ...summary,
  });
  for (const [index, entry] of entries.entries()) {
    await clinical.put('msemr_observationcomponent', {
      id: `entry-${index}`,
      msemr_observation_id: SUMMARY,
      ...entry,
    });
  }
}

/**
 * The order that the expectations rely on: numerator, denominator, quantity, status.
 */
async function summary() {
  const row = await records.getRecordById('msemr_observation', SUMMARY);
  return [
    row?.msemr_valuerationumeratorvalue,
    row?.msemr_valueratiodenominatorvalue,
    row?.msemr_valuetypequantityvalue,
    row?.msemr_status,
  ];
}

const trials = (...answers: string[]) => answers.map((answer) => ({ msemr_obscomponentcode_id: answer }));
const values = (...amounts: (number | null)[]) =>
  amounts.map((amount) => ({ msemr_valuequantityvalue: amount }));
const target = (minimumTrials = 5) => [{ targetId: TARGET, minimumTrials }];

// Four trials are too few for a minimum of 5 and enough for a minimum of 4; the score of 3 of 4 is
// the same in both cases. Once excluded, reaching the minimum no longer makes them final.
it('makes discrete trials final once there are enough, unless they are excluded', async () => {
  await record('DTTGoal', trials(DTT_YES_ID, DTT_YES_ID, DTT_YES_ID, DTT_NO_ID));
  await observationUpdateCommands.updateDttObservationDetails(SESSION, target());
  expect(await summary()).toEqual([3, 4, null, 'preliminary']);
  await observationUpdateCommands.updateDttObservationDetails(SESSION, target(4));
  expect(await summary()).toEqual([3, 4, null, 'final']);
  await clinical.rows("UPDATE msemr_observation SET msemr_status = 'entered-in-error'");
  await observationUpdateCommands.updateDttObservationDetails(SESSION, target(4));
  expect(await summary()).toEqual([3, 4, null, 'entered-in-error']);
});

it('leaves out what somebody excludes while it is scored', async () => {
  await record('DTTGoal', trials(DTT_YES_ID, DTT_NO_ID));
  // Deliberately not awaited, so that the exclusion runs while scoring is under way. Two trials
  // exceed the minimum of 1, so scoring on its own would end in 'final' and undo the exclusion.
  const scoring = observationUpdateCommands.updateDttObservationDetails(SESSION, target(1));
  await Promise.all([scoring, excludeObservation({ observationId: SUMMARY, reason: 'Ill' })]);
  expect(await summary()).toEqual([1, 2, null, 'entered-in-error']);
});

// The trial without a value still counts in the denominator: 1, 0 and null give 1 of 3, not 1 of
// 2.
it('counts a prompted trial without a value as not correct', async () => {
  await record('Prompt', values(1, 0, null));
  await observationUpdateCommands.updatePromptObservationDetails(SESSION, target());
  expect((await summary()).slice(0, 2)).toEqual([1, 3]);
});

// Without answers the entries themselves are the steps: 1, 0, 1 gives 2 of 3.
it('scores a task analysis by the answers to its steps, else by the steps themselves', async () => {
  await record('TaskAnalysis', values(1, 0, 1));
  await observationUpdateCommands.updateTaskAnalysisObservationDetails(SESSION, target(3));
  expect(await summary()).toEqual([2, 3, null, 'final']);

  // Leaves entry-2 without this status, and its yes is then not counted. In the other two trials
  // the N/A drops out, while the step without an answer counts as not correct: one yes, one no and
  // one null make 1 of 3. With entry-2 it would be 2 of 4.
  await clinical.rows("UPDATE msemr_observationcomponent SET statuscode = '862590002' WHERE id <> 'entry-2'");
  const answers = [
    ['entry-0', TA_YES_ID],
    ['entry-0', TA_NA_ID],
    ['entry-1', TA_NO_ID],
    ['entry-1', null],
    ['entry-2', TA_YES_ID],
  ] as const;
  for (const [index, [trial, answer]] of answers.entries()) {
    const row = { kvt_observationcomponent_id: trial, kvt_valuecodeableconcept_id: answer };
    await clinical.put('kvt_goaltargetobservation', { id: `answer-${index}`, ...row });
  }
  await observationUpdateCommands.updateTaskAnalysisObservationDetails(SESSION, target(3));
  // Preliminary although the denominator is 3: the minimum is held against trials, not steps, and
  // just two of them count.
  expect(await summary()).toEqual([1, 3, null, 'preliminary']);
});

// Cut, not rounded: 10.6 + 20.6 = 31.2 gives 31, and the average of 15.6 gives 15. The numerator
// is the number of episodes, and the status follows the flag that is passed in instead of a
// minimum.
it.each([
  ['TotalDuration', 31],
  ['AverageDuration', 15],
] as const)('cuts a %s to whole seconds', async (code, seconds) => {
  await record(code, values(10.6, 20.6));
  await observationUpdateCommands.updateDurationObservationDetails(SESSION, [
    { targetId: TARGET, isObservationFinalized: true },
  ]);
  expect(await summary()).toEqual([2, null, seconds, 'final']);
});

// Over the session each of the 45 entries counts once: 45 in 1800 s is 1.5 a minute or 90 an hour.
// Over its periods each entry brings a count of 2 in 60 s: 90 in 2700 s, or 45 minutes, is 2 a
// minute.
it.each([
  ['RatePerMinute', true, [1800, 45, 1.5]],
  ['RatePerHour', true, [1800, 45, 90]],
  ['RatePerMinute', false, [2700, 90, 2]],
] as const)('takes a %s over the session (%s) or over its periods', async (code, isOverSession, expected) => {
  const entry = { msemr_valuequantityvalue: 2, msemr_valuerationumerator: 60 };
  await record(code, Array(45).fill(entry), { msemr_valueboolean: Number(isOverSession) });
  await observationUpdateCommands.updateRateObservationDetails(SESSION, [TARGET]);
  expect((await summary()).slice(0, 3)).toEqual(expected);
});

it('goes on with the other targets after a failure, and pushes once', async () => {
  await record('Count', values(1, 1));
  // Taken before the spy is set, or the mock would call itself.
  const read = records.getRecordById;
  vi.spyOn(records, 'getRecordById').mockImplementation(async (table, id) => {
    if (id !== SUMMARY) throw new Error('refused');
    return read(table, id);
  });
  const pushAfterMutation = vi.fn();
  clinical.connectQueries({ pushAfterMutation });
  // The session's id stands in for a target whose record is refused. It comes first, so the total
  // of 2 for the real target shows that the loop went on.
  await observationUpdateCommands.updateCountObservationDetails(SESSION, [SESSION, TARGET]);
  expect((await summary())[2]).toBe(2);
  expect(pushAfterMutation).toHaveBeenCalledOnce();
});
