/*
 * Runs the queries that a session screen builds on against a local clinical database and checks
 * what they make of the stored rows. The first group reads seeded records as they stand on
 * different days. The groups on totals and on the data of a session reset the database before each
 * test and write rows of their own, so that counts can be worked out by hand. The rule for a
 * complete trial is tested as a plain function, without rows. The last test records the statements
 * that the loaders send and looks at their query plans, so it depends on how a statement is
 * written and not only on its result.
 */
import { subDays } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { BASELINE_DTT_OBSERVATION_CATEGORY_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { toSqlUtcDateTime } from '../../shared/time/dates';
import { refusedRowKey } from '../refusedRows';
import {
  assignmentHas1OrMoreObservations,
  encounterServiceHasData,
  encounterServiceHasObservations,
  getObservationDataForEncounters,
} from '../sessions/sessionDataState';
import { loadBehaviorTargetsForSession, loadSkillTargetsForSession } from '../sessions/sessionTargets';
import {
  getGoalTargetObservationsForTrialComponent,
  getObservationsForTarget,
  getTaskAnalysisTrialRows,
} from './observations';
import {
  loadObservationComponentsAndZeroFlags,
  loadSessionObservationAggregates,
  taTrialTotals,
} from './sessionObservationTotals';
import {
  EMPTY_TA_TOTALS,
  isTaskAnalysisTrialComplete,
  loadCompletedStepAnswerTotals,
  loadTrialTotalsForSession,
} from './taskAnalysisTrials';

const clinical = setUpClinicalDb();
afterEach(() => vi.restoreAllMocks());

/**
 * Dates count back from the moment of the run, so an expectation such as "60 days ago" depends on
 * how long ago a record is dated and not on a calendar day.
 */
const daysAgo = (days: number) => toSqlUtcDateTime(subDays(new Date(), days));

describe('the targets of a session', () => {
  // Both dates move together: the session is looked at as if it had been authorised on the same
  // day for which the statuses are asked.
  const skillsAt = (days: number) =>
    loadSkillTargetsForSession({
      patientId: clinical.id('mia'),
      authorizationDate: daysAgo(days),
      statusDate: daysAgo(days),
      subDomainUri: null,
    });

  it('come with their configuration, those of high priority first', async () => {
    const targets = await skillsAt(0);
    expect(targets.slice(0, 2).map(({ name }) => name)).toEqual(['Names colors', 'Stays at the table']);
    expect(targets.find(({ name }) => name === 'Names animals')).toMatchObject({
      domainName: 'Communication',
      subDomainName: 'Labeling',
      latestStatus: 'Active',
      fomCode: 'DTT',
      minimumScore: 80,
      consecutiveSessions: 3,
      isPromptingTarget: 1,
      isConfigured: true,
    });
    expect(targets.find(({ name }) => name === 'Answers questions')).toMatchObject({
      ratePeriod: 'perHour',
      isRateSessionDuration: true,
    });
  });

  it('are in the phase that they had then', async () => {
    const phaseOf = async (days: number) =>
      (await skillsAt(days)).find(({ name }) => name === 'Names foods')?.latestStatus;
    // One target seen from three days: completed today, still active 60 days ago and only proposed
    // 110 days ago. A loader that took the latest status regardless of the date would answer
    // "Completed" three times.
    expect([await phaseOf(0), await phaseOf(60), await phaseOf(110)]).toEqual([
      'Completed',
      'Active',
      'Proposed',
    ]);
  });

  it('leave out what is newer than the session, unless newer targets are to be shown', async () => {
    expect(await skillsAt(200)).toEqual([]);
    // The mock turns on every flag, not one by name. It lasts until the hook after each test
    // restores it, so the call above it still runs with the real flags.
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const newer = await skillsAt(200);
    expect(newer.length).toBeGreaterThan(10);
    expect(newer.every(({ createdAfterSession, latestStatus }) => createdAfterSession && !latestStatus)).toBe(
      true,
    );
  });

  it('hold the behaviour objectives with the texts of their behaviour', async () => {
    const objectives = await loadBehaviorTargetsForSession({
      patientId: clinical.id('mia'),
      statusDate: daysAgo(0),
    });
    expect(objectives.map(({ objectiveName, fomCode }) => [objectiveName, fomCode])).toEqual([
      ['ABC Observation', 'Abc'],
      ['Reduce Duration', 'Duration'],
      ['Reduce Frequency', 'Count'],
      ['Reduce Rate', 'Rate'],
    ]);
    expect(objectives[1]).toMatchObject({
      behaviorName: 'Throwing things',
      categoryName: 'Disruption',
      durationType: 'TotalDuration',
      maxDuration: 60,
      consecutiveSessions: 2,
      providerCount: 5,
    });
  });
});

describe('the totals of a session', () => {
  const SESSION = 'totals';
  beforeEach(() => clinical.reset());

  // Stores one observation of the session "totals" and its entries. The given values are spread
  // last and so win over the defaults, which is how one test replaces the status "final". Entry
  // ids are built from the observation id and a zero-based index, so the first entry of "answers"
  // is "answers-0"; a test below refers to entries by these ids. The sequence starts at 1, and
  // entries are "Completed" unless told otherwise.
  async function observe(
    id: string,
    targetId: string,
    values: Record<string, SqlValue>,
    components: object[] = [],
  ) {
    await clinical.put('msemr_observation', {
      id,
      kvt_encounterservice_id: SESSION,
      kvt_target_id: targetId,
      msemr_status: 'final',
      ...values,
    });
    for (const [index, component] of components.entries()) {
      await clinical.put('msemr_observationcomponent', {
        id: `${id}-${index}`,
        msemr_observation_id: id,
        kvt_sequence: index + 1,
        statuscode: 'Completed',
        ...component,
      });
    }
  }

  // Each observation gets a target of its own, so a wrong rule shows up as a missing or an extra
  // key. The trials carry a score of 1 out of 2 and also three entries, whose ids are written in
  // different case because the queries compare them in lower case.
  it('read entries as well as what stands in an observation alone, and leave out what is excluded', async () => {
    const count = { msemr_code_id: OBSERVATION_CODE_IDS.Count };
    await observe('alone', 'count', { ...count, msemr_valuetypequantityvalue: 4 });
    await observe('zero', 'nothing', { ...count, msemr_valuetypequantityvalue: 0 });
    await observe('out', 'excluded', {
      ...count,
      msemr_valuetypequantityvalue: 9,
      msemr_status: '935000006',
    });
    await observe('note', 'noted', { ...count, kvtemr_valuetext: 'Only a note' });
    await observe(
      'trials',
      'dtt',
      {
        msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
        msemr_valuerationumeratorvalue: 1,
        msemr_valueratiodenominatorvalue: 2,
      },
      [
        { msemr_obscomponentcode_id: '3543532B-7B17-EA11-A811-000D3A347D1C' },
        { msemr_obscomponentcode_id: '988de95b-7b17-ea11-a811-000d3a347d1c' },
        // Left behind by an earlier form of measure.
        { msemr_valuequantityvalue: 12 },
      ],
    );
    const aggregates = await loadSessionObservationAggregates(SESSION);
    // The excluded count of 9 and the observation with only a note give no key at all, while a
    // stored zero does: zero is data. Sorting keeps the check free of the order in which the rows
    // come back.
    expect([...aggregates.keys()].sort()).toEqual(['count', 'dtt', 'nothing']);
    expect(aggregates.get('count')).toMatchObject({ total: 1, countSum: 4, confirmedZeroCnt: 0 });
    expect(aggregates.get('nothing')).toMatchObject({ total: 1, countSum: 0, confirmedZeroCnt: 1 });
    // The score of 1 out of 2 goes into the ratio sums, but the parent-only sums stay 0 because
    // this observation has entries. combineWithSummaryTotals adds parent-only sums to the entries,
    // so 2 entries + 0 stays 2; otherwise the same trials would count twice, as 4.
    expect(aggregates.get('dtt')).toMatchObject({ ratioSumNum: 1, ratioSumDen: 2, parentOnlyRatioDen: 0 });
    // Leaving out the count code drops "count" and "nothing", so only "dtt" remains.
    expect((await loadSessionObservationAggregates(SESSION, OBSERVATION_CODE_IDS.Count)).size).toBe(1);

    // The leftover quantity of 12 is in neither the total nor the quantity sum, since the shape
    // expected for this code rejects an entry without an answer. The target "nothing" has no
    // entries and appears only through the second statement, which looks for stated zeros and
    // starts from NO_ENTRIES.
    const components = await loadObservationComponentsAndZeroFlags(SESSION);
    expect(components.get('dtt')).toMatchObject({ total: 2, yes: 1, no: 1, quantitySum: 0, shaped: true });
    expect(components.get('nothing')).toMatchObject({ total: 0, shaped: false, explicitZero: true });
  });

  it('count each trial of a task analysis once, in all three stored shapes', async () => {
    const taskAnalysis = { msemr_code_id: OBSERVATION_CODE_IDS.TaskAnalysis };
    const ratio = { msemr_valuerationumeratorvalue: 2, msemr_valueratiodenominatorvalue: 3 };
    // An answer for each step of a trial; one step is not applicable, one trial is not finished.
    await observe('answers', 'steps', { ...taskAnalysis, ...ratio }, [{}, { statuscode: '862590000' }]);
    const answers = [
      ['answers-0', '64cfb76d-1fc6-ea11-a812-000d3a58ba85'],
      ['answers-0', 'aeaff848-d74e-eb11-a813-000d3a58ba85'],
      ['answers-0', '92b84680-4f3b-4c93-9418-e0d9e033e6aa'],
      ['answers-1', '64cfb76d-1fc6-ea11-a812-000d3a58ba85'],
    ] as const;
    for (const [index, [trial, answer]] of answers.entries()) {
      await clinical.put('kvt_goaltargetobservation', {
        id: `answer-${index}`,
        kvt_observationcomponent_id: trial,
        kvt_valuecodeableconcept_id: answer,
      });
    }
    // The server refused this one: other devices don't know it.
    await clinical.put('kvt_goaltargetobservation', {
      id: 'refused',
      kvt_observationcomponent_id: 'answers-0',
      kvt_valuecodeableconcept_id: answers[0][1],
    });
    // The refused answer looks like any other row; this local variable, keyed by table and id,
    // marks it. It has to be set before the totals are read.
    await databaseService.setLocalVariable(refusedRowKey('kvt_goaltargetobservation', 'refused'), 'x');
    // An observation for each trial, scored itself.
    await observe('scored', 'steps', { ...taskAnalysis, ...ratio });
    // An observation for each trial, scored in a component for each step.
    await observe('by step', 'steps', taskAnalysis, [
      { msemr_valuequantityvalue: 1 },
      { msemr_valuequantityvalue: 1 },
      { msemr_valuequantityvalue: 0 },
    ]);

    // Only "answers-0" is completed, so there is one trial. Of its three answers one is not
    // applicable, which leaves 2 scored steps, 1 of them correct. The target has no steps defined
    // here, and then every answer counts as belonging to a step.
    const completed = await loadCompletedStepAnswerTotals(SESSION);
    expect(completed.get('steps')).toEqual({ trials: 1, correct: 1, scored: 2 });
    // The trial with a component per step adds 2 correct of 3 steps to the completed 1 of 2, which
    // makes 3 of 5 in 2 trials. Observations with a denominator of their own, "answers" and
    // "scored", are left out of that query.
    const totals = (await loadTrialTotalsForSession(SESSION, ['steps', 'other'], completed)).get('steps');
    expect(totals).toEqual({ correct: 3, total: 5, trialCount: 2, v2: true });
    const aggregate = (await loadSessionObservationAggregates(SESSION)).get('steps');
    if (!aggregate || !totals) throw new Error('nothing summed up');
    const stored = { trials: totals.trialCount, correct: totals.correct, scored: totals.total };
    // The aggregate brings in what is still missing, the trial that scored itself with 2 of 3: 2 +
    // 1 trials, 3 + 2 correct, 5 + 3 scored. Each stored shape thus enters through one path only.
    expect(taTrialTotals(aggregate, 3, stored)).toEqual({ trials: 3, correct: 5, scored: 8 });
    // One older row may stand for several trials: 9 scored steps at 3 steps a trial give max(1, 9
    // / 3) = 3.
    expect(taTrialTotals({ ...aggregate, taStepScoredDen: 9 }, 3, EMPTY_TA_TOTALS).trials).toBe(3);
  });
});

describe('a trial of a task analysis is complete', () => {
  const state = {
    currentStep: 1,
    completed: 0,
    incomplete: 0,
    defined: 5,
    chainTaught: null,
    category: null,
  };
  // Each row overrides some fields of the state above. With 5 steps defined and 2 taught, 2
  // answers are enough, but not when another trial of the session has 3. A value of -1 means all
  // steps, so 4 answers fall short of 5.
  it.each<[string, object, answered: number, most: number, expected: boolean]>([
    ['with every step answered', {}, 5, 5, true],
    ['not when steps are missing', { completed: 1 }, 4, 4, false],
    ['not when it is marked incomplete', { incomplete: 1 }, 5, 5, false],
    ['with the taught steps of a chain', { chainTaught: 2 }, 2, 2, true],
    ['not with fewer than another trial of the session', { chainTaught: 2 }, 2, 3, false],
    [
      'not with the taught steps in baseline',
      { chainTaught: 2, category: BASELINE_DTT_OBSERVATION_CATEGORY_ID },
      2,
      2,
      false,
    ],
    ['not with some steps when the whole chain is taught', { chainTaught: -1 }, 4, 4, false],
    ['as marked when no steps are defined', { defined: 0, completed: 1 }, 1, 1, true],
  ])('%s', (_case, fields, answered, most, expected) => {
    expect(isTaskAnalysisTrialComplete({ ...state, ...fields }, answered, most)).toBe(expected);
  });
});

describe('the data of a session', () => {
  beforeEach(() => clinical.reset());

  it('lists the entries of a target, last first, and a summary without entries as one', async () => {
    const session = clinical.id('session-ready');
    const trials = await getObservationsForTarget(session, clinical.id('mia-trials'));
    expect(trials.map(({ kvt_sequence }) => kvt_sequence)).toEqual([5, 4, 3, 2, 1]);
    // A summary has no entry to take a number from, so its single row carries sequence 0, below
    // the entries, which start at 1.
    const [rate, ...others] = await getObservationsForTarget(session, clinical.id('mia-session-rate'));
    expect(others).toEqual([]);
    expect(rate).toMatchObject({ kvt_sequence: 0, msemr_valuetypequantityvalue: 7 });
  });

  it('gives the trials of a task analysis in either shape', async () => {
    const [session, target] = [clinical.id('session-ready'), clinical.id('mia-steps')];
    const [trial] = await getTaskAnalysisTrialRows(session, target);
    expect(trial).toMatchObject({ shape: 'v2', trialNumber: 1, msemr_valueratiodenominatorvalue: 3 });
    const answers = await getGoalTargetObservationsForTrialComponent(trial?.id ?? '');
    expect(answers).toHaveLength(3);

    // The older trial is written first, so the expected order, newer first, cannot come from the
    // order of insertion. Neither observation has components, which makes both of the older shape.
    for (const [id, day] of [
      ['older', 2],
      ['newer', 1],
    ] as const) {
      await clinical.put('msemr_observation', {
        id,
        kvt_encounterservice_id: 'old session',
        kvt_target_id: target,
        msemr_valuestring: `Trial ${3 - day}`,
        msemr_effectivetypedatetime: daysAgo(day),
      });
    }
    const old = await getTaskAnalysisTrialRows('old session', target);
    expect(old).toMatchObject([
      { shape: 'v1', id: 'newer' },
      { shape: 'v1', id: 'older' },
    ]);
  });

  it('tells its four answers apart', async () => {
    const put = (id: string, session: string, values: Record<string, SqlValue>) =>
      clinical.put('msemr_observation', { id, kvt_encounterservice_id: session, ...values });
    await put('a', 'started', {});
    await clinical.put('msemr_observationcomponent', {
      id: 'ac',
      msemr_observation_id: 'a',
      statuscode: 'InProgress',
    });
    await put('b', 'opened', {});
    await clinical.put('msemr_observationcomponent', {
      id: 'bc',
      msemr_observation_id: 'b',
      statuscode: 'Incomplete',
    });
    await put('c', 'zero', { msemr_valuetypequantityvalue: 0 });
    const narrative = { msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative };
    await put('d', 'noted', { ...narrative, kvtemr_valuetext: '  short                ' });
    await put('e', 'noted', { ...narrative, kvtemr_valuetext: 'a longer one', kvt_valuejson: '{}' });

    // Each session stands for one kind of data: seeded entries, an entry in progress, an entry
    // marked incomplete, a bare zero, notes only, and nothing.
    const sessions = [clinical.id('session-ready'), 'started', 'opened', 'zero', 'noted', 'unknown'];
    const data = await getObservationDataForEncounters(sessions, sessions.slice(0, 4));
    const answers = await Promise.all(
      sessions.map(async (id) => [
        await assignmentHas1OrMoreObservations(id),
        await encounterServiceHasObservations(id),
        await encounterServiceHasData(id),
        data.get(id)?.hasAnyData,
      ]),
    );
    // The columns follow the four calls above. An incomplete entry counts only for the last of
    // them, and narratives count for none. The last row expects false and not undefined, so even
    // an unknown session must have its place in the map.
    expect(answers).toEqual([
      [true, true, true, true],
      [false, true, true, true],
      [false, false, false, true],
      [false, true, true, true],
      [false, false, false, false],
      [false, false, false, false],
    ]);
    // The length leaves out spaces: "a longer one" has 12 characters but counts 10. The other note
    // is longer when its padding is counted, yet has just 5 letters, so it must not win.
    expect(data.get('noted')).toMatchObject({
      narrativeText: 'a longer one',
      narrativeLength: 10,
      narrativeJson: '{}',
    });
  });
});

it('reads what a session list and its screens need through indexes', async () => {
  // The spy still calls the real method, so the loaders get real rows and send the statements that
  // follow from them.
  const run = vi.spyOn(databaseService, 'executeSql');
  const session = clinical.id('session-ready');
  const moment = new Date().toISOString();
  await Promise.all([
    loadSkillTargetsForSession({
      patientId: clinical.id('mia'),
      authorizationDate: moment,
      statusDate: moment,
      subDomainUri: 'x',
    }),
    loadBehaviorTargetsForSession({ patientId: clinical.id('mia'), statusDate: moment }),
    loadSessionObservationAggregates(session),
    loadObservationComponentsAndZeroFlags(session),
    loadCompletedStepAnswerTotals(session),
    getObservationDataForEncounters([session]),
  ]);
  // The calls are copied out before the spy is removed, so nothing that runs afterwards joins the
  // list.
  const queries = run.mock.calls.map(([sql, params]) => [sql, params ?? []] as const);
  run.mockRestore();
  // Without this check an empty list of statements would pass, as it has no scans either.
  expect(queries.length).toBeGreaterThan(6);
  const scans = [];
  for (const [sql, params] of queries) {
    // In a SQLite plan a step that begins with SCAN walks through a whole table or index, while
    // SEARCH looks rows up. The exceptions below go by name: "valued" is the WITH table of
    // loadSessionObservationAggregates, so renaming it there makes this test fail.
    scans.push(...(await clinical.plan(sql, ...params)).filter((step) => step.startsWith('SCAN')));
  }
  // Lists of ids, and what a statement has gathered itself.
  expect(scans.filter((step) => !/json_each|valued/.test(step))).toEqual([]);
});
