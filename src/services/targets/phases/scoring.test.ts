/*
 * Fills a clinical database by hand and checks which sessions and manual entries the loaders
 * count, first for plain targets, then for chained task analyses, and last for entries that an
 * automatic change has used up. `record` writes the rows of one data point; a test then alters
 * single rows by SQL and compares what the loaders return. Ids carry the day of June 2130, so
 * 'session-3' in an expectation stands for what was recorded for the 3rd. The database is reset
 * before each test, which lets the tests use the same days and ids again.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { TA_NA_ID, TA_NO_ID, TA_YES_ID } from '../../../config/taskAnalysis';
import type { SqlValue } from '../../../database/base/types';
import { loadCountingStart } from '../counting/countingPeriod';
import { loadSpentManualEntries } from '../counting/spentManualEntries';
import { loadStepRuleInput } from '../steps/evaluateStepRules';
import { loadChainingAt } from '../steps/taskAnalysisState';
import { phaseChangeHistoryId } from './evaluatePhaseRules';
import { loadPhaseEvaluationInput } from './loadPhaseEvaluationInput';
import { loadSessionScores } from './loadSessionScores';
import { savePhaseProgressionConfig } from './phaseRuleStorage';
import { defaultPhaseProgressionConfig } from './phaseRules';

const clinical = setUpClinicalDb();
/**
 * The start of the count in most tests, in ISO form. Data lie on later days unless a test dates
 * them otherwise.
 */
const since = '2130-06-01T00:00:00.000Z';
/**
 * Gives the SQL form without a zone: at(5) is '2130-06-05 10:00:00'. The loaders read it as UTC
 * and give back '2130-06-05T10:00:00.000Z'.
 */
const at = (day: number, time = '10:00:00') => `2130-06-${String(day).padStart(2, '0')} ${time}`;

/** Data of the target in a session of that day, or without a session; the letters are trials, "y" a correct one. */
async function record(
  target: string,
  day: number,
  trials: string,
  { status = 'Incomplete', observation = {} as Record<string, SqlValue>, manual = false } = {},
): Promise<string> {
  // Both ids follow from the day alone, so a session and a manual entry can share a day, but two
  // records of the same sort on one day would have the same ids.
  const sessionId = `session-${day}`;
  const id = `${manual ? 'manual' : 'data'}-${day}`;
  // A manual entry belongs to no session: it gets no session row, and its observation refers to
  // none.
  if (!manual) {
    await clinical.put('kvt_encounterassignment', {
      id: sessionId,
      statuscode: status,
      statecode: 'Active',
      kvt_periodstart: at(day),
    });
  }
  // The session id is written here in capitals but in small letters in the session's own row, so
  // the loaders have to match ids regardless of case. The overrides are spread last and can
  // therefore replace any column above them, including status and code.
  await clinical.put('msemr_observation', {
    id,
    kvt_target_id: clinical.id(target),
    kvt_encounterservice_id: manual ? null : sessionId.toUpperCase(),
    msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
    kvt_performer_id: 'Ana',
    msemr_effectivetypedatetime: at(day),
    msemr_status: 'final',
    statecode: 'Active',
    CreatedAt: at(day, '11:00:00'),
    ...observation,
  });
  // Trial ids count from zero: 'data-3-3' is the fourth trial of day 3. An empty string writes no
  // trials, which leaves the score to the values of the observation itself.
  for (const [index, letter] of [...trials].entries()) {
    await clinical.put('msemr_observationcomponent', {
      id: `${id}-${index}`,
      msemr_observation_id: id,
      msemr_obscomponentcode_id: letter === 'y' ? DTT_YES_ID : DTT_NO_ID,
      statuscode: 'Completed',
    });
  }
  return id;
}

beforeEach(() => clinical.reset());

describe('the scores of a target', () => {
  // Shortens each score to a pair. An entry that has a percentage shows it as a number, the others
  // show "correct/trials".
  const scores = async (counted?: 'ended' | 'unsubmitted') =>
    (await loadSessionScores(clinical.id('mia-trials'), { since, counted })).map(
      ({ sessionId, trials, correct, percent }) => [sessionId, percent ?? `${correct}/${trials}`],
    );

  it('are those of ended sessions with enough trials', async () => {
    // Day 4 is recorded before day 3, so the expected order shows that scores are sorted by time
    // and not by insertion.
    await record('mia-trials', 4, 'yyyn', { status: 'Submitted' });
    await record('mia-trials', 3, 'yyy');
    // Two trials are too few for this target, while the three of day 3 are enough.
    await record('mia-trials', 5, 'yy');
    // The next three have enough trials and fail for one reason each: the session still runs, or
    // the observation is preliminary or entered in error.
    await record('mia-trials', 6, 'yyy', { status: 'InProgress' });
    await record('mia-trials', 7, 'yyy', { observation: { msemr_status: 'preliminary' } });
    await record('mia-trials', 8, 'yyy', { observation: { msemr_status: 'entered-in-error' } });
    expect(await scores()).toEqual([
      ['session-3', '3/3'],
      ['session-4', '3/4'],
    ]);
    // The session of day 4 is already submitted, so only day 3 remains.
    expect(await scores('unsubmitted')).toEqual([['session-3', '3/3']]);
  });

  it('leave out what was deleted: a trial, a data point, a session', async () => {
    for (const day of [3, 4, 5]) await record('mia-trials', day, 'yyyn');
    // One row is taken from each day, at a different level. 'data-3-3' is the "n" of 'yyyn', so
    // day 3 goes from 3/4 to 3/3 and still has enough trials; days 4 and 5 disappear as a whole.
    for (const [table, id] of [
      ['msemr_observationcomponent', 'data-3-3'],
      ['msemr_observation', 'data-4'],
      ['kvt_encounterassignment', 'session-5'],
    ] as const) {
      // Deleting means an inactive row here: the row stays in its table, and the loaders have to
      // look at the state on each of the three levels.
      await clinical.rows(`UPDATE ${table} SET statecode = 'Inactive' WHERE id = ?`, id);
    }
    expect(await scores()).toEqual([['session-3', '3/3']]);
  });

  it('of a session held before its planned time do not count again after the change that they caused', async () => {
    await record('mia-trials', 5, 'yyy');
    // The session was planned for 10:00 but ended at 08:30. The change at 08:45 lies between the
    // two, so comparing the planned start with it would count the session a second time.
    await clinical.rows(
      'UPDATE kvt_encounterassignment SET kvt_actualperiodend = ? WHERE id = ?',
      at(5, '08:30:00'),
      'session-5',
    );
    const changedOn = '2130-06-05T08:45:00.000Z';
    const target = clinical.id('mia-trials');
    // The same moment serves as the lower bound here and as the upper bound below. The session
    // must fall on exactly one side, the earlier one, although its reported start is 10:00.
    expect(await loadSessionScores(target, { since: changedOn })).toEqual([]);
    expect(await loadSessionScores(target, { since, until: changedOn })).toMatchObject([
      { sessionId: 'session-5', start: '2130-06-05T10:00:00.000Z' },
    ]);
    // Moved to another time afterwards, it has its day and its place there, as in charts.
    await record('mia-trials', 6, 'yyy');
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET kvt_periodstart = '2130-06-06 11:00:00' WHERE id = 'session-5'",
    );
    // Session 5 now starts at 11:00 on the 6th, an hour after session 6, so it comes second and
    // takes the 6th as its day.
    expect(await loadSessionScores(target, { since })).toMatchObject([
      { sessionId: 'session-6' },
      { sessionId: 'session-5', day: '2130-06-06' },
    ]);
  });

  it('of a session whose start is corrected later do not count again after the change that they caused', async () => {
    const target = clinical.id('mia-trials');
    await record('mia-trials', 5, 'yyy');
    // The id of the activity is built from the target, the rule and the session, so the record of
    // the change also tells which session caused it.
    await clinical.put('kvt_goallifecycleactivity', {
      id: phaseChangeHistoryId(target, 'rule', 'session-5'),
      kvt_goal_id: target,
      kvt_lifecyclestatus: 'Completed',
      kvt_changedon: at(5, '10:00:01'),
      kvt_phasechangecriteria_id: 'rule',
      statecode: 'Active',
    });
    // The start moves from 10:00 to 10:10 and so passes the change at 10:00:01. By its start alone
    // the session would now count as new data.
    await clinical.rows(
      'UPDATE kvt_encounterassignment SET kvt_periodstart = ? WHERE id = ?',
      at(5, '10:10:00'),
      'session-5',
    );
    const changedOn = '2130-06-05T10:00:01.000Z';
    expect(await loadSessionScores(target, { since: changedOn })).toEqual([]);
    // The change still tells what led to it.
    expect(await loadSessionScores(target, { since, until: changedOn })).toMatchObject([
      { sessionId: 'session-5' },
    ]);
  });

  it('tell the day where the session took place, also before the server has named its time zone', async () => {
    // Los Angeles is seven hours behind UTC in June, New York four. The session at 05:30 UTC on
    // the 5th is therefore held at 22:30 on the 4th in the one and at 01:30 on the 5th in the
    // other.
    vi.stubEnv('TZ', 'America/Los_Angeles');
    await record('mia-trials', 4, 'yyy');
    await record('mia-trials', 5, 'yyy');
    const evening =
      "UPDATE kvt_encounterassignment SET kvt_periodstart = '2130-06-05 05:30:00' WHERE id = 'session-5'";
    await clinical.rows(evening);
    const days = async () =>
      (await loadSessionScores(clinical.id('mia-trials'), { since })).map(({ day }) => day);
    // No offset is stored for these sessions yet, so the zone of the device decides and both fall
    // on the 4th.
    expect(await days()).toEqual(['2130-06-04', '2130-06-04']);
    const newYork = 35;
    await clinical.put('msemr_encounter', { id: 'office', kvt_utcoffset: newYork });
    // Only session 4 is linked to the office, yet the day of session 5 changes below: an offset
    // known from one session also serves one that has none.
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET kvt_encounter_id = 'office' WHERE id = 'session-4'",
    );
    expect(await days()).toEqual(['2130-06-04', '2130-06-05']);
    vi.unstubAllEnvs();
  });

  it('hold manual entries by their trials, their ratio or their percentage', async () => {
    const manual = true;
    await record('mia-trials', 3, 'yyn', { manual });
    // Neither this entry nor the next has trial rows. The ratio gives 4 correct of 5.
    const ratio = { msemr_valuerationumeratorvalue: 4, msemr_valueratiodenominatorvalue: 5 };
    await record('mia-trials', 4, '', { manual, observation: ratio });
    // The percentage is cut off, not rounded: 70.9 becomes 70.
    await record('mia-trials', 5, '', { manual, observation: { msemr_valuetypequantityvalue: 70.9 } });
    expect(await scores()).toEqual([
      ['manual-3', '2/3'],
      ['manual-4', '4/5'],
      ['manual-5', 70],
    ]);
  });

  it('leave out entries for the time before the count, and for a day before data that were there already', async () => {
    // `dated` is the time that the entry is for, `created` the time when it was made. The day only
    // makes the id here.
    const entry = (day: number, dated: string, created: string) =>
      record('mia-trials', day, 'yyy', {
        manual: true,
        observation: { msemr_effectivetypedatetime: dated, CreatedAt: created },
      });
    // This entry and the next are both dated 31 May, before the count begins. They differ only in
    // when they were made: the one of 1 June counts, the one of 31 May does not.
    await entry(1, '2130-05-31 04:00:00', '2130-06-01 09:00:00');
    await entry(2, '2130-05-31 04:00:00', '2130-05-31 23:00:00');
    await record('mia-trials', 4, 'yyy');
    // Both entries are for the 3rd, the day before the session. This one was made on the 5th, when
    // the data of the 4th were there already, and is left out; the next was made on the evening of
    // the 3rd and counts.
    await entry(5, at(3), at(5));
    await entry(6, at(3), at(3, '20:00:00'));
    expect(await scores()).toEqual([
      ['manual-1', '3/3'],
      ['manual-6', '3/3'],
      ['session-4', '3/3'],
    ]);
  });
});

describe('a chained task analysis', () => {
  const steps = ['mia-chain-step-1', 'mia-chain-step-2', 'mia-chain-step-3'];

  // Each inner list holds the answers of one trial in the order of `steps`; a shorter list leaves
  // the later steps unanswered. The trials themselves are all recorded as correct, so a wrong
  // answer shows only in the step rows.
  async function answer(day: number, trials: readonly (readonly string[])[]): Promise<void> {
    const id = await record('mia-chain', day, 'y'.repeat(trials.length), {
      observation: { msemr_code_id: OBSERVATION_CODE_IDS.TaskAnalysis },
    });
    for (const [trial, answers] of trials.entries()) {
      for (const [step, answerId] of answers.entries()) {
        await clinical.put('kvt_goaltargetobservation', {
          id: `${id}-${trial}-${step}`,
          kvt_observationcomponent_id: `${id}-${trial}`,
          kvt_goaltarget_id: clinical.id(steps[step] as string),
          kvt_valuecodeableconcept_id: answerId,
        });
      }
    }
  }
  // Sets how many steps are taught, which is kept in the chaining row of the target.
  const teach = (count: number) =>
    clinical.rows(
      'UPDATE kvtemr_goaltarget SET kvtemr_detailquantity = ? WHERE id = ?',
      count,
      clinical.id('mia-chain-TA-Chaining'),
    );

  it('is scored over its newest step and over all of them', async () => {
    await teach(2);
    // With two steps taught the newest is the second: no, yes and two "not applicable" make 1 of
    // 2. Over both steps there are three yes and two no, so 3 of 5. "Not applicable" counts
    // neither as a trial nor as an error.
    await answer(3, [
      [TA_YES_ID, TA_NO_ID],
      [TA_YES_ID, TA_YES_ID],
      [TA_NO_ID, TA_NA_ID],
      [TA_NA_ID, TA_NA_ID],
    ]);
    await answer(4, [
      [TA_YES_ID, TA_YES_ID],
      [TA_YES_ID, TA_YES_ID],
    ]);
    const input = await loadStepRuleInput(clinical.id('mia-chain'), { since });
    expect(input).toMatchObject({ chaining: 2, taught: 2 });
    // The second session has fewer trials than the target asks for.
    expect(input?.sessions.newest).toMatchObject([{ sessionId: 'session-3', trials: 2, correct: 1 }]);
    expect(input?.sessions.all).toMatchObject([{ sessionId: 'session-3', trials: 5, correct: 3 }]);
    // This target yields no input at all, as is the rule for one without chaining or without
    // steps.
    expect(await loadStepRuleInput(clinical.id('mia-steps'), { since })).toBeNull();
  });

  it('counts toward its phase only once every step is taught, by whole chains', async () => {
    const target = clinical.id('mia-chain');
    await savePhaseProgressionConfig({ kind: 'target', targetId: target }, defaultPhaseProgressionConfig());
    const whole = [TA_YES_ID, TA_YES_ID, TA_YES_ID];
    // Three chains are complete and the fourth stops after its first step. Three chains of three
    // steps make 9 of 9; the single "no" would have made it 9 of 10.
    await answer(3, [whole, whole, whole, [TA_NO_ID]]);
    // Keeps out sessions from before June 2130, so that only those recorded here are compared.
    const sessions = async () =>
      (await loadPhaseEvaluationInput(target))?.sessions.filter(({ start }) => start > since);
    expect(await sessions()).toEqual([]);
    await teach(3);
    expect(await sessions()).toMatchObject([{ sessionId: 'session-3', trials: 9, correct: 9 }]);
  });

  it('begins to count anew when its chaining changes, and tells what was taught then', async () => {
    const target = clinical.id('mia-chain');
    const change = (day: number, label: string) =>
      clinical.put('msemr_observation', {
        id: `change-${day}`,
        kvt_target_id: target,
        msemr_code_id: '07d1e3fd-8926-ea11-a810-000d3a347947',
        kvt_category_id: '0e6dc6f8-fb53-ea11-a812-000d3a3477a0',
        kvtemr_valuetext: label,
        msemr_effectivetypedatetime: at(day),
        statecode: 'Active',
      });
    // The first two labels name a kind of chaining and the third does not. The count therefore
    // starts on the 6th, and the change of the 8th leaves it there.
    await change(2, 'Forward chaining');
    await change(6, 'Backward chaining');
    await change(8, 'New room');
    await clinical.put('kvt_goallifecycleactivity', {
      id: 'step-change',
      kvt_goal_id: target,
      kvt_lifecyclestatus: 'Active',
      kvt_changedon: at(4),
      kvt_stepstaught: 2,
      statecode: 'Active',
    });
    expect(await loadCountingStart(target)).toEqual({ since: '2130-06-06T10:00:00.000Z' });
    // On the 3rd no activity has told the number of taught steps yet, so it is null. From the 4th
    // it is 2, until the chaining changes on the 6th: the number belonged to the old chaining and
    // is null again.
    expect(await loadChainingAt(target, '2130-06-03T12:00:00Z')).toEqual({ chaining: 2, stepsTaught: null });
    expect(await loadChainingAt(target, '2130-06-05T12:00:00Z')).toEqual({ chaining: 2, stepsTaught: 2 });
    expect(await loadChainingAt(target, '2130-06-07T12:00:00Z')).toEqual({ chaining: 3, stepsTaught: null });
  });
});

it.each([
  ['an entry that caused an automatic change', 'manual-3'],
  ['an entry that was made later for the day of the session that caused one', 'session-3'],
])('%s is spent', async (_case, cause) => {
  const targetId = clinical.id('mia-trials');
  const config = defaultPhaseProgressionConfig();
  const rule = config.rules.find(({ phase }) => phase === 'in-progress');
  if (!rule) throw new Error('The default has a rule for taught targets');
  // The first rule needs two scores, the next only one. A single score left over from the first
  // change would be enough to meet the second rule at once.
  const rules = [
    { ...rule, count: 2 },
    { ...rule, id: 'next', phase: 'maintenance', changeTo: 'mastered', count: 1 } as const,
  ];
  await savePhaseProgressionConfig({ kind: 'target', targetId }, { ...config, rules });
  const activity = { kvt_goal_id: targetId, statecode: 'Active' };
  await clinical.put('kvt_goallifecycleactivity', {
    ...activity,
    id: 'first',
    kvt_lifecyclestatus: 'Active',
    kvt_changedon: at(1),
  });
  await record('mia-trials', 2, 'yyy');
  // Counts as made at 11:00, after the change at 10:30. By that time alone it would be new data
  // for the next phase.
  await record('mia-trials', 3, 'yyy', { manual: true });
  // In the second case the session of that day is the recorded cause, and the manual entry for the
  // same day has to be spent all the same.
  if (cause === 'session-3') await record('mia-trials', 3, 'yyy');
  await clinical.put('kvt_goallifecycleactivity', {
    ...activity,
    id: phaseChangeHistoryId(targetId, rule.id, cause),
    kvt_lifecyclestatus: 'Completed',
    kvt_achievementstatus_id: 'bb0bef82-45e9-e911-a95d-000d3a36e933',
    kvt_changedon: at(3, '10:30:00'),
    kvt_phasechangecriteria_id: rule.id,
  });
  expect(await loadSpentManualEntries(targetId)).toEqual(new Set(['manual-3']));
  // The phase has moved on, and nothing is left that could meet the rule of the new one.
  expect(await loadPhaseEvaluationInput(targetId)).toMatchObject({
    currentPhase: 'maintenance',
    sessions: [],
  });
  // With a loader that reports nothing as spent, the entry comes back. So it is the set of spent
  // entries that keeps it out above, not its time.
  const loadSpent = vi.fn(async () => new Set<string>());
  expect((await loadPhaseEvaluationInput(targetId, 'ended', loadSpent))?.sessions).toHaveLength(1);
  expect(loadSpent).toHaveBeenCalledOnce();
});
