/*
 * Runs the three report queries against a clinical database filled with fixtures, and checks which
 * targets, scores and sessions they give. A test adds observations or sessions, mostly in a month
 * far in the future where the fixtures have no data, then asks for the report of that month.
 * Observations fall by default into one session of one clinician, so a test names only what
 * differs. Expected averages are picked so that a wrong way of counting would give another number.
 */
import { addHours, format, subDays } from 'date-fns';
import { afterEach, describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { CONDITION_CHANGE_CODE_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { EXCLUDED_OBSERVATION_STATUS } from '../../shared/observations/observationNotes';
import {
  type ActivityReportScope,
  fetchActivityReportGoals,
  fetchActivityReportStats,
  fetchAverageDataPointsPerSession,
} from './activityReport';

const clinical = setUpClinicalDb();
// Tests reuse ids such as 'trials' and change fixture rows in place, so each needs a fresh start.
afterEach(() => clinical.reset());

/**
 * A local calendar day, the form in which a scope takes its bounds.
 */
const day = (daysAgo: number) => format(subDays(new Date(), daysAgo), 'yyyy-MM-dd');
/**
 * Both bounds are null unless given, which makes the report cover the whole plan.
 */
const mia = (scope: Partial<ActivityReportScope> = {}): ActivityReportScope => ({
  learnerId: clinical.id('mia'),
  startDate: null,
  endDate: null,
  ...scope,
});
/** Days on which nothing happened until a test adds something. */
const QUIET = { startDate: '2130-01-01', endDate: '2130-01-31' };

/**
 * Keyed by name across all goals, so two targets of the same name would show up as one.
 */
async function reported(scope: Partial<ActivityReportScope>) {
  const goals = await fetchActivityReportGoals(mia(scope));
  return new Map(goals.flatMap(({ targets }) => targets).map((target) => [target.targetName, target]));
}

/**
 * Without `values` the row carries no score. That is enough to make a target active in the range,
 * but tests of averages have to pass a numerator or a quantity.
 */
async function observe(id: string, target: string, values: Record<string, string | number | null> = {}) {
  await clinical.put('msemr_observation', {
    id,
    kvt_target_id: clinical.id(target),
    kvt_encounterservice_id: clinical.id('session-ready'),
    kvt_performer_id: clinical.id('clinician'),
    msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
    msemr_status: 'Final',
    msemr_effectivetypedatetime: '2130-01-10T10:00:00Z',
    statecode: 'Active',
    ...values,
  });
}

describe('the targets of a report', () => {
  it('are all of the plan without a range, and behaviours never', async () => {
    const goals = await fetchActivityReportGoals(mia());
    expect(goals.map(({ goalName }) => goalName)).toEqual([
      'Names and asks for things',
      'Takes care of daily needs',
    ]);
    expect(goals[0]).toMatchObject({ goalId: clinical.id('mia-communication'), subDomainName: 'Labeling' });
    const names = goals.flatMap(({ targets }) => targets.map(({ targetName }) => targetName));
    // Pins the whole plan of the fixtures: a behaviour that slipped in would raise the number, and
    // so would a new target in the plan.
    expect(names).toHaveLength(14);
    expect(names).toContain('Names numbers');
  });

  it('are in a range those that are taught, changed their phase, or have data', async () => {
    // An older row holds the hour in seconds.
    await clinical.rows(
      'UPDATE kvtemr_goaltarget SET kvtemr_detailinteger = 3600 WHERE id = ?',
      clinical.id('mia-session-rate-Rate-Period'),
    );
    // Nothing is recorded in this month, so a target is listed only if its latest phase before the
    // month's end is one in which data is collected.
    const taught = await reported(QUIET);
    expect([taught.has('Names colors'), taught.has('Waves goodbye'), taught.has('Names numbers')]).toEqual([
      true,
      false,
      false,
    ]);
    expect(taught.get('Names colors')).toMatchObject({
      formOfMeasure: 'DTT',
      observationCount: 0,
      averageScore: null,
      lifecycleStatus: 'Active',
    });
    // The 3600 set above is reported as 1, the code for per hour.
    expect([taught.get('Answers questions')?.ratePeriod, taught.get('Asks questions')?.ratePeriod]).toEqual([
      1, 0,
    ]);
    // Listed although its phase by the end of the range is Completed, because a change of phase
    // within the range is enough.
    expect((await reported({ startDate: day(11), endDate: day(9) })).get('Waves goodbye')).toMatchObject({
      lifecycleStatus: 'Completed',
      statusDate: expect.any(String),
    });
    // Data alone brings back the target that was missing from the same range above.
    await observe('late', 'mia-mastered');
    expect((await reported(QUIET)).has('Waves goodbye')).toBe(true);
  });

  it('count final data points once, and average what can be averaged', async () => {
    const ratio = (numerator: number, denominator: number) => ({
      msemr_valuerationumeratorvalue: numerator,
      msemr_valueratiodenominatorvalue: denominator,
    });
    await observe('trials 1', 'mia-trials', ratio(7, 10));
    await observe('trials 2', 'mia-trials', ratio(9, 10));
    // This row and the next two must each be left out: for their status, for their inactive
    // record, and for a performer who isn't among the contacts. Counting just one of them would
    // turn 16 of 20 into 16 of 30, about 53 instead of 80.
    await observe('unfinished', 'mia-trials', { ...ratio(0, 10), msemr_status: 'preliminary' });
    await observe('deactivated', 'mia-trials', { ...ratio(0, 10), statecode: 'Inactive' });
    await observe('nobody', 'mia-trials', { ...ratio(0, 10), kvt_performer_id: 'unknown' });
    // Appears on the graph but is no data point, hence 3 graphed against 2 counted below.
    await observe('condition', 'mia-trials', { msemr_code_id: CONDITION_CHANGE_CODE_ID });
    await observe('rate', 'mia-rate', {
      msemr_code_id: OBSERVATION_CODE_IDS.RatePerMinute,
      msemr_valuetypequantityvalue: 4,
    });
    await observe('duration', 'mia-total-duration', {
      msemr_code_id: OBSERVATION_CODE_IDS.TotalDuration,
      msemr_valuetypequantityvalue: 90,
    });
    // Rows with a data code but only a text hold no data, so they must raise neither count.
    for (const [id, target, code] of [
      ['comment on trials', 'mia-trials', OBSERVATION_CODE_IDS.DTTGoal],
      ['comment on a duration', 'mia-total-duration', OBSERVATION_CODE_IDS.TotalDuration],
    ] as const) {
      await observe(id, target, { msemr_code_id: code, kvtemr_valuetext: 'Refused, was not timed' });
    }
    // Two changes of one moment must not double the data.
    for (const id of ['change 1', 'change 2']) {
      // Both changes sort alike by time, so the query falls back on the id and joins one of them
      // only.
      await clinical.put('kvt_goallifecycleactivity', {
        id,
        kvt_goal_id: clinical.id('mia-trials'),
        kvt_lifecyclestatus: 'Active',
        kvt_changedon: '2130-01-05 10:00:00',
        statecode: 'Active',
      });
    }
    const targets = await reported(QUIET);
    // Both rows belong to one session, so their trials are pooled: 7 + 9 correct of 20 is 80.
    expect(targets.get('Names colors')).toMatchObject({
      observationCount: 2,
      graphObservationCount: 3,
      averageScore: 80,
    });
    // The rate counts as data, yet has no average, because rates of different periods can't be
    // averaged together.
    expect(targets.get('Asks questions')).toMatchObject({ observationCount: 1, averageScore: null });
    expect(targets.get('Plays with others')).toMatchObject({ observationCount: 1, averageScore: 90 });
    // Three targets have data in the single session, which makes 3 / 1.
    expect(await fetchAverageDataPointsPerSession(mia(QUIET))).toBe(3);
  });

  it('score a session once, also where several devices recorded it or kept each trial by itself', async () => {
    const other = { kvt_encounterservice_id: clinical.id('session-today-1300') };
    // Each row is one trial without a denominator, so the session scores 2 of 4, or 50.
    for (const [trial, correct] of [1, 0, 0, 1].entries()) {
      await observe(`trial ${trial}`, 'mia-trials', { msemr_valuerationumeratorvalue: correct });
    }
    const all = { msemr_valuerationumeratorvalue: 10, msemr_valueratiodenominatorvalue: 10 };
    await observe('trials', 'mia-trials', { ...other, ...all });
    const counted = { msemr_code_id: OBSERVATION_CODE_IDS.Count };
    const timed = { msemr_code_id: OBSERVATION_CODE_IDS.TotalDuration };
    // Two devices record parts of the same session. Counts are summed to 10, and so are total
    // durations, where a mean would give 5.
    for (const [device, quantity] of [4, 6].entries()) {
      const values = { msemr_valuetypequantityvalue: quantity };
      await observe(`count ${device}`, 'mia-count', { ...counted, ...values });
      await observe(`duration ${device}`, 'mia-total-duration', { ...timed, ...values });
    }
    const targets = await reported(QUIET);
    // The mean of the sessions' scores, (50 + 100) / 2. Pooling all trials would give 12 of 14,
    // about 86.
    expect(targets.get('Names colors')).toMatchObject({ sessionCount: 2, averageScore: 75 });
    expect(targets.get('Greets others')).toMatchObject({ sessionCount: 1, averageScore: 10 });
    expect(targets.get('Plays with others')).toMatchObject({ sessionCount: 1, averageScore: 10 });
    // Nine rows make four pairs of target and session: three in the first session, one in the
    // other. Over two sessions that is 2.
    expect(await fetchAverageDataPointsPerSession(mia(QUIET))).toBe(2);
  });

  it('average only data in the unit in which the target is measured now', async () => {
    const earlier = { kvt_encounterservice_id: clinical.id('session-today-1300') };
    const trials = { msemr_valuerationumeratorvalue: 3, msemr_valueratiodenominatorvalue: 4 };
    const counted = { msemr_code_id: OBSERVATION_CODE_IDS.Count, msemr_valuetypequantityvalue: 10 };
    // Each target gets both units, in separate sessions: the unit it is measured in now goes to
    // the default session, the other to the earlier one. Spreading false adds nothing.
    for (const target of ['mia-trials', 'mia-count']) {
      await observe(`${target} by trials`, target, { ...trials, ...(target === 'mia-count' && earlier) });
      await observe(`${target} by counts`, target, { ...counted, ...(target === 'mia-trials' && earlier) });
    }
    const targets = await reported(QUIET);
    // Both sessions count as having data, but only the one with trials enters the percentage, 3 of
    // 4. For the counted target below, only the 10 does.
    expect(targets.get('Names colors')).toMatchObject({ sessionCount: 2, averageScore: 75 });
    expect(targets.get('Greets others')).toMatchObject({ sessionCount: 2, averageScore: 10 });
  });

  it('average no trial that was broken off, as their chart draws none', async () => {
    for (const [id, numerator, denominator] of [
      ['whole', 3, 4],
      ['broken off', 0, 0],
    ] as const) {
      await observe(id, 'mia-steps', {
        msemr_code_id: OBSERVATION_CODE_IDS.TaskAnalysis,
        msemr_valuerationumeratorvalue: numerator,
        msemr_valueratiodenominatorvalue: denominator,
      });
    }
    const targets = [...(await reported(QUIET)).values()];
    // The 0 of 0 adds no trials, so 3 of 4 remains. Taken as a score of 0 it would pull the
    // average down to 37.5.
    expect(targets.find(({ targetId }) => targetId === clinical.id('mia-steps'))?.averageScore).toBe(75);
  });

  it('of one provider are those on which the provider has live data', async () => {
    await observe('trials', 'mia-trials');
    // This row and the next ones are the clinician's too, but none is live: one is excluded, one
    // belongs to a canceled session, and one to a withdrawn session.
    await observe('excluded', 'mia-count', { msemr_status: EXCLUDED_OBSERVATION_STATUS });
    await observe('canceled session', 'mia-prompted', {
      kvt_encounterservice_id: clinical.id('session-canceled'),
    });
    await clinical.put('kvt_encounterassignment', { id: 'withdrawn', statuscode: 'Inactive' });
    await observe('withdrawn session', 'mia-rate', { kvt_encounterservice_id: 'withdrawn' });
    const names = async (provider: string) => [
      ...(await reported({ ...QUIET, providerId: clinical.id(provider) })).keys(),
    ];
    // With a provider, being taught is not enough: targets without that person's live data drop
    // out. The supervisor, who recorded nothing here, therefore gets an empty list.
    expect(await names('clinician')).toEqual(['Names colors']);
    expect(await names('supervisor')).toEqual([]);
  });
});

describe('the sessions of a report', () => {
  it('are those held, also past midnight; canceled ones count apart, drafts, withdrawn ones and series not at all', async () => {
    const add = async (
      id: string,
      status: string,
      scheduleType = 'SingleEncounter',
      start = new Date(2130, 0, 10, 9),
    ) => {
      // Copies a fixture session, so that the new one keeps its learner, service and practitioner
      // and differs only in what is overridden below.
      const [session] = await clinical.rows<Record<string, string>>(
        'SELECT * FROM kvt_encounterassignment WHERE id = ?',
        clinical.id('session-ready'),
      );
      // Each session gets an encounter of its own, because the schedule type is stored there and
      // not on the session.
      await clinical.put('msemr_encounter', { id: `encounter ${id}`, kvt_scheduletype: scheduleType });
      await clinical.put('kvt_encounterassignment', {
        ...session,
        id,
        kvt_encounter_id: `encounter ${id}`,
        statuscode: status,
        kvt_periodstart: start.toISOString(),
        kvt_periodend: addHours(start, 1.5).toISOString(),
      });
    };
    await add('held', 'Submitted');
    await add('planned', 'Scheduled');
    // Starts at 23:00 on January 31 and ends at 00:30 the next day. All of its 1.5 hours belong to
    // the day on which it starts.
    await add('late on the last day', 'Scheduled', undefined, new Date(2130, 0, 31, 23));
    // Starts at local midnight after the last day, the first moment outside the range.
    await add('the next day', 'Scheduled', undefined, new Date(2130, 1, 1));
    await add('canceled', 'Canceled');
    await add('draft', 'Draft');
    await add('withdrawn', 'Inactive');
    await add('being deleted', '8625999');
    await add('series', 'Scheduled', 'RecurringEncounter');
    // Scheduled against an authorization, which alone tells whose session it is.
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET kvt_careplanactivity_id = NULL WHERE id = 'planned'",
    );
    // Held, planned and late on the last day make 3 sessions of 1.5 hours, 4.5 in all. Only the
    // submitted one is completed, and the canceled one adds no hours.
    expect(await fetchActivityReportStats(mia(QUIET))).toEqual({
      totalSessions: 3,
      totalHours: 4.5,
      completedSessions: 1,
      canceledSessions: 1,
    });
    const others = { ...QUIET, providerId: clinical.id('supervisor') };
    // Sums over no rows must come out as 0, not null.
    expect(await fetchActivityReportStats(mia(others))).toMatchObject({ totalSessions: 0, totalHours: 0 });
    const type = 'GroupBehaviorTreatmentwithProtocolModification';
    // Changes every service, so all the sessions added above now have a type that the report
    // doesn't count.
    await clinical.rows('UPDATE msemr_healthcareservice SET kvt_servicetype = ?', type);
    expect(await fetchActivityReportStats(mia(QUIET))).toMatchObject({ totalSessions: 0 });
  });
});
