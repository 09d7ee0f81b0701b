/*
 * Runs the loading of insights against a clinical test database and checks the category, score
 * text and phase that come out. Most tests store observations for one target in a fixed session,
 * add earlier ones on other days or in other sessions, and then ask for the verdict again after
 * each change. The verdict turns on a strict comparison: a score below that of the last earlier
 * day is "regressing", while an equal one, or none to compare with, is "improving". Scores are
 * therefore chosen so that wrongly counting or missing a record flips the category.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import {
  CONDITION_CHANGE_CODE_ID,
  DTT_NO_ID,
  DTT_YES_ID,
  OBSERVATION_CODE_IDS,
} from '../../../config/clinicalIds';
import { databaseService } from '../../../database/databaseService';
import { EXCLUDED_OBSERVATION_STATUS } from '../../../shared/observations/observationNotes';
import type { InsightTarget } from './InsightTarget';
import { loadCategorizedInsights } from './loadCategorizedInsights';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  // Undoes the rejecting `executeSql` spy of an earlier test, which would otherwise make later
  // reads fail.
  vi.restoreAllMocks();
  await clinical.reset();
});

/**
 * A taught skill with a minimum of three trials, so a test that collects fewer gets "incomplete"
 * unless it lowers the minimum.
 */
const target = (more: Partial<InsightTarget>): InsightTarget => ({
  id: 'target',
  name: 'Names colors',
  type: 'skill',
  formOfMeasure: 'dtt',
  formOfMeasureDetail: 'dtt',
  minTrials: 3,
  status: 'Active',
  ...more,
});

describe('the insights of a session', () => {
  const session = () => clinical.id('session-today-1300');

  /** Earlier days count by their own date, the session's data by the session. */
  async function record(
    id: string,
    values: Record<string, string | number>,
    answers: readonly string[] = [],
  ) {
    // The given values are spread last, so a test can replace the trial code or the status.
    await clinical.put('msemr_observation', {
      id,
      kvt_target_id: clinical.id('mia-trials'),
      msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
      msemr_status: 'final',
      ...values,
    });
    // Each answer becomes a completed component, since the query for earlier days joins no
    // components of another status.
    for (const [index, answer] of answers.entries()) {
      await clinical.put('msemr_observationcomponent', {
        id: `${id}-${index}`,
        msemr_observation_id: id,
        msemr_obscomponentcode_id: answer,
        statuscode: 'Completed',
      });
    }
  }
  // Without a session the day comes from the timestamp itself. As 23:30 is no midnight, the query
  // takes the branch that adds twelve hours; all these entries shift alike, so their order stays.
  const earlier = (id: string, day: string, ...answers: string[]) =>
    record(id, { msemr_effectivetypedatetime: `${day} 23:30:00` }, answers);
  const collect = (...answers: string[]) =>
    record('now', { kvt_encounterservice_id: session(), msemr_valueratiodenominatorvalue: 1 }, answers);
  // Passes on the insights alone; whether the load failed isn't visible to these tests.
  const judge = async (more: Partial<InsightTarget> = {}) =>
    (await loadCategorizedInsights(session(), [target({ id: clinical.id('mia-trials'), ...more })])).insights;

  // Clears the seeded observations after the outer reset, so that only what a test records can
  // influence the verdict.
  beforeEach(() => clinical.rows('DELETE FROM msemr_observation'));

  test('compare a target with the last day on which it was worked on', async () => {
    // Three yes of four make 75%. Nothing earlier exists yet, so the target can't have regressed.
    await collect(DTT_YES_ID, DTT_YES_ID, DTT_YES_ID, DTT_NO_ID);
    expect(await judge()).toMatchObject([
      { category: 'improving', scoreString: '75%', targetStatus: 'active' },
    ]);
    await earlier('older', '2020-01-01', DTT_YES_ID);
    // These two share the newest day and together hold two yes of three, about 67%, which 75%
    // isn't below.
    await earlier('half', '2020-01-02', DTT_YES_ID, DTT_NO_ID);
    await earlier('whole', '2020-01-02', DTT_YES_ID);
    expect(await judge()).toMatchObject([{ category: 'improving' }]);
    // A newer day with one yes of one is 100%, and 75% falls below it.
    await earlier('last', '2020-01-03', DTT_YES_ID);
    expect(await judge()).toMatchObject([{ category: 'regressing' }]);
    // On a day with nothing but comments nobody worked on it, and a trial that was broken off says nothing.
    const comment = { msemr_effectivetypedatetime: '2020-01-04 23:30:00', kvtemr_valuetext: 'Was ill' };
    await record('of a session', comment);
    await record('for the technicians', { ...comment, msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative });
    // With no quantity and a denominator of 0 the query finds no score here, so this day doesn't
    // become the last one.
    await record('broken off', {
      ...comment,
      msemr_code_id: OBSERVATION_CODE_IDS.TaskAnalysis,
      msemr_valuerationumeratorvalue: 0,
      msemr_valueratiodenominatorvalue: 0,
    });
    expect(await judge()).toMatchObject([{ category: 'regressing' }]);
    // Excluding the 100% entry moves the last day back to the one with two yes of three.
    await clinical.rows(
      `UPDATE msemr_observation SET msemr_status = ? WHERE id = 'last'`,
      EXCLUDED_OBSERVATION_STATUS,
    );
    expect(await judge()).toMatchObject([{ category: 'improving' }]);
  });

  test('compare with no data of a session that was called off, or that the organisation has deactivated', async () => {
    await collect(DTT_YES_ID, DTT_YES_ID, DTT_YES_ID, DTT_NO_ID);
    // The three earlier days rise from 50% to 100% and 100% again. Taking them away from the
    // newest on shows which one the 75% is compared with.
    await earlier('half', '2020-01-02', DTT_YES_ID, DTT_NO_ID);
    await earlier('deactivated', '2020-01-03', DTT_YES_ID);
    const start = '2020-01-04 17:00:00';
    await clinical.put('kvt_encounterassignment', { id: 'visit', kvt_periodstart: start });
    const ofVisit = { kvt_encounterservice_id: 'visit', msemr_effectivetypedatetime: start };
    await record('of the visit', ofVisit, [DTT_YES_ID]);
    expect(await judge()).toMatchObject([{ category: 'regressing' }]);
    await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Canceled' WHERE id = 'visit'");
    // Still regressing, but now because of the entry "deactivated", which is 100% as well.
    expect(await judge()).toMatchObject([{ category: 'regressing' }]);
    await clinical.rows("UPDATE msemr_observation SET statecode = 'Inactive' WHERE id = 'deactivated'");
    // Only "half" is left, and 75% isn't below 50%.
    expect(await judge()).toMatchObject([{ category: 'improving' }]);
  });

  test('compare with trials that an older device kept one by one', async () => {
    const keep = async (...results: number[]) => {
      await clinical.rows('DELETE FROM msemr_observation');
      for (const [index, correct] of results.entries()) {
        const day = { msemr_effectivetypedatetime: '2020-01-01 23:30:00' };
        // One observation per trial: the numerator tells whether it was correct, and there are no
        // components.
        await record(`trial ${index}`, { ...day, msemr_valuerationumeratorvalue: correct });
      }
      // One yes of three is 33%. It is below the 67% of 1, 1, 0 but equal to the 33% of 1, 0, 0,
      // and a tie counts as improving.
      await collect(DTT_YES_ID, DTT_NO_ID, DTT_NO_ID);
    };
    await keep(1, 1, 0);
    expect(await judge()).toMatchObject([{ category: 'regressing' }]);
    await keep(1, 0, 0);
    expect(await judge()).toMatchObject([{ category: 'improving' }]);
  });

  test('compare no percentage with counts from before the target was measured in percent', async () => {
    await collect(DTT_YES_ID, DTT_YES_ID, DTT_NO_ID);
    // The collected score is 67%. Read as a percentage, this 90 would make the target regress.
    const counted = { msemr_code_id: OBSERVATION_CODE_IDS.Count, msemr_valuetypequantityvalue: 90 };
    await record('counted', { ...counted, msemr_effectivetypedatetime: '2020-01-01 23:30:00' });
    expect(await judge()).toMatchObject([{ category: 'improving' }]);
  });

  test('take the sessions of a morning and of the evening for one day', async () => {
    // Days are local in the query. In this zone 17:00 UTC on the 2nd is 09:00, and 02:00 UTC on
    // the 3rd is 18:00 of the same 2nd.
    vi.stubEnv('TZ', 'America/Los_Angeles');
    await collect(DTT_YES_ID, DTT_YES_ID, DTT_YES_ID, DTT_NO_ID);
    const inSession = async (start: string, ...answers: string[]) => {
      await clinical.put('kvt_encounterassignment', { id: start, kvt_periodstart: start });
      await record(start, { kvt_encounterservice_id: start, msemr_effectivetypedatetime: start }, answers);
    };
    // One no and one yes on a single day make 50%, below 75%. Split at midnight UTC, the evening
    // would stand alone with 100%.
    await inSession('2020-01-02 17:00:00', DTT_NO_ID);
    await inSession('2020-01-03 02:00:00', DTT_YES_ID);
    // A change of the conditions has a time of its own: this one lies on the same day.
    await record('changed', {
      msemr_code_id: CONDITION_CHANGE_CODE_ID,
      msemr_effectivetypedatetime: '2020-01-03 03:00:00',
    });
    // The change at 03:00 UTC is 19:00 local on the 2nd. Dated by the twelve-hour shift it would
    // fall on the 3rd and become a last day without any trials.
    expect(await judge()).toMatchObject([{ category: 'improving' }]);
    await clinical.rows("DELETE FROM msemr_observation WHERE id = '2020-01-02 17:00:00'");
    expect(await judge()).toMatchObject([{ category: 'regressing' }]);
    // Restoring mocks doesn't undo a stubbed environment variable, so the zone is reset here.
    vi.unstubAllEnvs();
  });

  test.each([
    ['counts', 'count', 'count', OBSERVATION_CODE_IDS.Count],
    ['total durations', 'duration', 'duration_total', OBSERVATION_CODE_IDS.TotalDuration],
  ] as const)(
    'compare %s with those of one session, also after a day with several',
    async (_kind, formOfMeasure, formOfMeasureDetail, msemr_code_id) => {
      // The same value goes into both columns, so one helper serves counts and durations alike.
      const keep = (id: string, value: number, place: Record<string, string>) =>
        record(id, {
          msemr_code_id,
          msemr_valuetypequantityvalue: value,
          msemr_valuerationumeratorvalue: value,
          ...place,
        });
      const judgeSum = () => judge({ formOfMeasure, formOfMeasureDetail });
      // Returns the columns that tie an observation to the new session; reusing them puts two
      // observations into one session.
      const inSession = async (start: string) => {
        await clinical.put('kvt_encounterassignment', { id: start, kvt_periodstart: start });
        return { kvt_encounterservice_id: start, msemr_effectivetypedatetime: start };
      };
      await keep('now', 10, { kvt_encounterservice_id: session() });
      const morning = await inSession('2020-01-02 09:00:00');
      await keep('morning', 10, morning);
      await keep('afternoon', 10, await inSession('2020-01-02 11:00:00'));
      await keep('by hand', 10, { msemr_effectivetypedatetime: '2020-01-02 00:00:00' });
      // The day adds up to 30, yet 10 isn't judged against that: the two sessions and the entry by
      // hand, which stands for itself, hold 10 each.
      expect(await judgeSum()).toMatchObject([{ category: 'improving' }]);
      // What several devices have recorded in one session adds up.
      await keep('morning, other device', 1, morning);
      // The morning now holds 11 beside 10 and 10, which lifts the comparison above 10.
      expect(await judgeSum()).toMatchObject([{ category: 'regressing' }]);
    },
  );

  test('wait for the minimum of trials', async () => {
    await collect(DTT_YES_ID, DTT_YES_ID);
    // Two trials of three required give "incomplete" although both were right; an accepted target
    // shows as "baseline".
    expect(await judge({ status: 'Accepted' })).toMatchObject([
      { category: 'incomplete', targetStatus: 'baseline' },
    ]);
    // A missing minimum counts as 0, so two trials are enough.
    expect(await judge({ minTrials: null })).toMatchObject([{ category: 'improving' }]);
  });

  test.each([
    ['excluded from analysis', { msemr_status: EXCLUDED_OBSERVATION_STATUS }],
    ['deactivated by the organisation', { statecode: 'Inactive' }],
  ])('tell what counts beside data that are %s', async (_kind, state) => {
    const ofSession = { kvt_encounterservice_id: session() };
    const counted = { ...ofSession, msemr_code_id: OBSERVATION_CODE_IDS.Count };
    await collect(DTT_YES_ID, DTT_YES_ID, DTT_YES_ID, DTT_NO_ID);
    await record('wrong trials', { ...ofSession, msemr_valueratiodenominatorvalue: 1, ...state }, [
      DTT_NO_ID,
    ]);
    // Counting the additional no would give three of five, 60%.
    expect(await judge()).toMatchObject([{ scoreString: '75%' }]);

    await clinical.rows('DELETE FROM msemr_observation');
    await record('count', { ...counted, msemr_valuetypequantityvalue: 2 }, ['', '']);
    // Added to the other count, this one would turn 2 into 5.
    await record('wrong count', { ...counted, msemr_valuetypequantityvalue: 3, ...state });
    expect(await judge({ formOfMeasure: 'count', formOfMeasureDetail: 'count' })).toMatchObject([
      { scoreString: '2' },
    ]);
  });

  test('leave out what has no data, and survive a failed read', async () => {
    expect(await judge()).toEqual([]);
    await collect(DTT_YES_ID);
    // Targets with ABC observations get no insight even when data exist.
    expect(await judge({ formOfMeasure: 'abc', formOfMeasureDetail: 'abc_observation' })).toEqual([]);
    await clinical.rows('UPDATE msemr_observation SET msemr_status = ?', EXCLUDED_OBSERVATION_STATUS);
    expect(await judge()).toEqual([]);
    await clinical.rows("UPDATE msemr_observation SET msemr_status = 'final'");
    // The insight returns with the status, so the exclusion alone had removed it.
    expect(await judge()).toHaveLength(1);
    // Reading the session is the first query, so nothing has been gathered when it fails, and the
    // error isn't passed on.
    vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('closed'));
    expect(await judge()).toEqual([]);
  });
});

test('tell the behaviours after the targets', async () => {
  const ready = clinical.id('session-ready');
  // Another device has counted, too: until the end of the session the sum tells what one of them knew.
  await clinical.rows(
    'UPDATE msemr_observation SET msemr_valuetypequantityvalue = 3 WHERE kvt_target_id = ? AND kvt_encounterservice_id = ?',
    clinical.id('mia-throwing-frequency'),
    ready,
  );
  // The behaviour is passed first, and its empty name would also sort first; it comes last only
  // because skills are handled before behaviours.
  const { insights } = await loadCategorizedInsights(ready, [
    target({ id: clinical.id('mia-throwing-frequency'), type: 'behavior', name: '', formOfMeasure: 'count' }),
    target({ id: clinical.id('mia-steps'), formOfMeasure: 'taskAnalysis', minTrials: 1 }),
  ]);
  // The 7 isn't the stored sum, which was just set to 3. The empty name is replaced by "Behavior".
  expect(insights).toMatchObject([
    { category: 'improving', scoreString: '67%' },
    { category: 'problemBehavior', name: 'Behavior', scoreString: '7', targetStatus: 'behavior' },
  ]);
});
