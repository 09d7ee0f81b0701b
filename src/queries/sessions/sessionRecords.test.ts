/*
 * Exercises the reads and writes around a session (its row and edit form, visit verification, the
 * submit ledger, the learner's services and places) on a seeded clinical database. The tests share
 * that database and have it reset before each one, so a test may change rows without tidying up
 * after itself. The usual path is to read the seeded state, change a column or a row, and read
 * again through the exported functions. Expected names, counts and minutes come from the seed, so
 * a change to the seed also moves the numbers here.
 */
import { addDays, format } from 'date-fns';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { getLearnersByDate } from '../learners/learners';
import { getLocationsByLearner, locationExists } from '../learners/locations';
import { getServicesByLearnerAndDate, getServiceUtilizationForPatient } from '../learners/services';
import { inTransaction } from '../queuedWrites';
import { getRecordById } from '../records';
import { getWeekStartDay } from '../weekStartDay';
import { fetchDriveTimeLocations } from './driveTime';
import { EVV_BILLING_RULE_ID, isEvvSession, isEvvSessionBatch } from './evvSessions';
import {
  getAssignmentById,
  getAssignmentIdById,
  getAssignmentStatusForEncounter,
  getSessionEditMetadata,
  getSessionForEdit,
  rewriteSession,
  updateEncounterAssignmentLocalOnly,
} from './sessions';
import {
  deleteSessionSubmitConfirmation,
  getUnconfirmedSessionSubmits,
  markSessionSubmitChecked,
  markSessionSubmitEscalated,
  recordSessionSubmitAttempt,
} from './submitLedger';

const clinical = setUpClinicalDb();
// Mocks are undone before the reset, so that a spy left by the previous test, such as the failing
// `executeSql`, can't get in the way of it.
beforeEach(async () => {
  vi.restoreAllMocks();
  await clinical.reset();
});

/**
 * Writes straight to the table, past the functions under test, so no queue entry is expected from
 * it. Table and column become part of the SQL text, as only values can be bound; the value comes
 * before the id, in the order of the placeholders.
 */
const set = (table: string, id: string, column: string, value: SqlValue) =>
  clinical.rows(`UPDATE ${table} SET ${column} = ? WHERE id = ?`, value, id);

describe('the row of a session', () => {
  it('is written with its queue entry, unless the server knows already or the check refuses', async () => {
    const id = clinical.id('session-ready');
    // This path changes the row and queues nothing, which the empty queue further down confirms.
    await updateEncounterAssignmentLocalOnly(id, {
      statuscode: 'Submitted',
      kvt_bcbasupervisionviatelehealth: true,
    });
    expect(await getAssignmentById(id)).toMatchObject({
      statuscode: 'Submitted',
      isTelecare: true,
    });
    // Throwing from the callback is how a caller refuses a rewrite: the error reaches the caller
    // unchanged, and nothing is queued.
    const refuse = () => {
      throw new Error('closed');
    };
    await expect(rewriteSession(id, refuse)).rejects.toThrow('closed');
    // One check for two cases: neither the local-only update nor the refused rewrite has left an
    // entry.
    expect(await clinical.queued()).toEqual([]);
    const place = { kvt_startlatitude: 40.7, kvt_startlongitude: -74 };
    await rewriteSession(id, () => ({ fields: place }), inTransaction);
    // The entry names just the columns that the callback returned, not the status that was written
    // locally before.
    expect(await clinical.queuedChanges()).toMatchObject([
      { operation: 'update', recordId: id, dirtyFields: '["kvt_startlatitude","kvt_startlongitude"]' },
    ]);
    expect(await getAssignmentStatusForEncounter(id)).toMatchObject({ statuscode: 'Submitted' });
    expect([await getAssignmentIdById('gone'), await getAssignmentStatusForEncounter('gone')]).toEqual([
      null,
      null,
    ]);
  });

  it('fills the form that edits it', async () => {
    const id = clinical.id('session-ready');
    expect(await getSessionForEdit(id)).toMatchObject({
      patientId: clinical.id('mia'),
      patientName: 'Mia Stone',
      locationName: "Mia's home",
      serviceName: 'Direct Treatment',
      episodeOfCareId: clinical.id('mia-episode'),
      startDate: expect.stringMatching(/T.*Z$/),
      isTelecare: false,
    });
    // Written as text, the way a synced row may hold an option code; the metadata must still
    // recognise it.
    await set('kvt_encounterassignment', id, 'kvt_servicetype', '862590001');
    expect(await getSessionEditMetadata(id)).toMatchObject({
      wasScheduledAgainstAuthorization: true,
      originalDuration: 60,
      hasEpisodeOfCare: true,
    });
    // The two reads differ for an unknown id: the form gets null, while the metadata is an object
    // with its flags off.
    expect(await getSessionForEdit('gone')).toBeNull();
    expect(await getSessionEditMetadata('gone')).toMatchObject({ hasEpisodeOfCare: false });
  });

  it('tells whether the visit has to be verified, and that it does not know', async () => {
    const id = clinical.id('session-ready');
    // Without a billing rule the batch leaves the session out of its map altogether, whereas the
    // single read says false.
    expect([await isEvvSession(id), (await isEvvSessionBatch([id])).size]).toEqual([false, 0]);
    // The rule's id is stored in upper case on purpose: the match mustn't depend on the letter
    // case.
    await clinical.put('kvt_insuranceplanbillingrequirement', {
      id: 'rule',
      kvt_insuranceplan_id: clinical.id('plan'),
      kvt_rule_id: EVV_BILLING_RULE_ID.toUpperCase(),
    });
    expect(await isEvvSession(id)).toBe(true);
    // Each row spoils one condition while the others still hold, so every condition is shown to be
    // necessary by itself. Now that the plan has the rule, the batch lists the session with an
    // explicit false.
    for (const [table, row, column, value] of [
      ['msemr_location', clinical.id('mia-home'), 'kvt_locationtype', 'Office'],
      ['kvt_encounterassignment', id, 'kvt_bcbasupervisionviatelehealth', null],
      ['kvt_insuranceplanbenefit', clinical.id('benefit-direct'), 'kvt_requirespatientpresent', 0],
    ] as const) {
      // Kept and put back at the end of the round; otherwise the next round would pass because of
      // the previous change.
      const before = (await getRecordById(table, row))?.[column] ?? null;
      await set(table, row, column, value);
      expect([...(await isEvvSessionBatch([id]))]).toEqual([[id, false]]);
      await set(table, row, column, before);
    }
    expect(await isEvvSession(id)).toBe(true);
    // From here on every query fails. Null means unknown and must stay distinct from false, which
    // would say that no verification is needed.
    vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('closed'));
    expect(await isEvvSession(id)).toBeNull();
  });
});

// The ledger lists open submits by attempt, the oldest first, but those already escalated go last:
// `told` is older than `b` and `a` and still comes third. Confirmed ones aren't listed.
it('keeps a ledger of submits: the untold ones first, confirmed once', async () => {
  const check = markSessionSubmitChecked;
  for (const [id, on] of [
    ['b', '2026-01-02'],
    ['a', '2026-01-03'],
    ['told', '2026-01-01'],
    ['done', '2026-01-01'],
  ] as const) {
    await recordSessionSubmitAttempt(id, on);
  }
  await markSessionSubmitEscalated('told', 'later');
  await check('done', { checkedAt: 'first', confirmed: true });
  // A second confirmation keeps the first `confirmedAt` and moves only `lastCheckedAt`; it still
  // counts as a check, and `repushed` adds one to the repushes.
  await check('done', { checkedAt: 'second', confirmed: true, repushed: true });
  const open = await getUnconfirmedSessionSubmits(10);
  expect(open.map(({ assignmentId }) => assignmentId)).toEqual(['b', 'a', 'told']);
  expect(
    await clinical.rows("SELECT * FROM session_submit_confirmation WHERE assignmentId = 'done'"),
  ).toMatchObject([{ confirmedAt: 'first', lastCheckedAt: 'second', checks: 2, repushes: 1 }]);
  // A new attempt for the same id starts it afresh: its escalation is cleared. With `a` deleted,
  // `told` is now second behind `b`.
  await recordSessionSubmitAttempt('told', '2026-01-05');
  await deleteSessionSubmitConfirmation('a');
  expect(await getUnconfirmedSessionSubmits(1)).toMatchObject([{ assignmentId: 'b', checks: 0 }]);
  expect((await getUnconfirmedSessionSubmits(10))[1]).toMatchObject({ escalatedAt: null });
});

describe('the services of a learner', () => {
  const today = format(new Date(), 'yyyy-MM-dd');
  // The default applies to undefined only, so an explicit null for the practitioner reaches the
  // query, which then offers nothing.
  const offered = (day = today, practitioner: string | null = clinical.id('clinician')) =>
    getServicesByLearnerAndDate(clinical.id('mia-episode'), day, practitioner);

  it('are those that the practitioner performs and that cover the day', async () => {
    const services = await offered();
    expect(services.map(({ name, isDriveTime }) => [name, isDriveTime])).toEqual([
      ['Direct Treatment', false],
      ['Drive Time', true],
    ]);
    expect(services[0]).toMatchObject({
      telehealthAllowed: true,
      procedureCode: 'PR-DIRECT',
      totalHours: 10,
      authorizationEndDate: expect.any(String),
    });
    expect(await offered('2001-01-01')).toEqual([]);
    expect(await offered(today, null)).toEqual([]);
  });

  it('are offered from their first calendar day to their last, also west of Greenwich', async () => {
    // In this zone midnight UTC on 3 March is still the evening of 2 March. Reading the stored
    // dates as moments would shift both ends by a day; they have to be taken as calendar days,
    // with the last one included.
    vi.stubEnv('TZ', 'America/New_York');
    const activity = clinical.id('mia-activity-direct');
    await set('msemr_careplanactivity', activity, 'msemr_activitystartdate', '2031-03-03 00:00:00');
    await set('msemr_careplanactivity', activity, 'msemr_activityenddate', '2031-03-05 00:00:00');
    const isOffered = async (day: string) => (await offered(day)).some(({ id }) => id === activity);
    const days = ['2031-03-02', '2031-03-03', '2031-03-05', '2031-03-06'];
    expect(await Promise.all(days.map(isOffered))).toEqual([false, true, true, false]);
    // `restoreAllMocks` doesn't undo stubbed environment variables, so the zone is put back here.
    vi.unstubAllEnvs();
  });

  it('are offered no more once the organisation has deactivated them, and neither is who has no other', async () => {
    const learners = () => getLearnersByDate(today, clinical.id('clinician'));
    const isListed = async () => (await learners()).some(({ id }) => id === clinical.id('mia'));
    expect(await isListed()).toBe(true);
    // Deactivates the activities of all learners, so that Mia has no other service left that would
    // keep her in the list.
    await clinical.rows("UPDATE msemr_careplanactivity SET statecode = 'Inactive'");
    expect(await offered()).toEqual([]);
    expect(await getServiceUtilizationForPatient(clinical.id('mia'))).toEqual([]);
    expect(await isListed()).toBe(false);
  });

  // The second value is the number of seeded sessions of an hour each that fall in the period: 5
  // on the day make 300 minutes, 18 in the assignment period make 1080.
  it.each([
    ['HoursPerDay', 5],
    ['HoursPerAssignmentPeriod', 18],
  ])(
    'count the hours of the period of %s, without canceled sessions, drafts and withdrawn ones',
    async (frequency, sessions) => {
      await set('msemr_careplanactivity', clinical.id('mia-activity-direct'), 'kvt_frequency', frequency);
      expect((await offered())[0]).toMatchObject({ usedMinutesToday: 60 * sessions });
      // Three sessions of today drop out, each through a different status, one of them given as a
      // stored code. That leaves 2 of 5 or 15 of 18, so 120 or 900 minutes.
      await set('kvt_encounterassignment', clinical.id('session-ready'), 'statuscode', '862590010');
      await set('kvt_encounterassignment', clinical.id('session-pending'), 'statuscode', 'Draft');
      await set('kvt_encounterassignment', clinical.id('session-today-1300'), 'statuscode', 'Inactive');
      const [service] = await offered();
      expect(service?.usedItems).toHaveLength(sessions - 3);
      expect(service?.usedItems[0]).toMatchObject({ durationMinutes: 60, providerName: 'Ada Moss' });
      const used = await getServiceUtilizationForPatient(clinical.id('mia'));
      expect(used[0]).toMatchObject({
        name: 'Direct Treatment',
        frequency,
        usedMinutes: 60 * (sessions - 3),
      });
    },
  );

  // A missing date may be stored as null or as an empty string; neither may be taken for an open
  // end.
  it.each([null, ''])('run today only with both dates (%j)', async (missing) => {
    const activity = clinical.id('mia-activity-direct');
    const isRunning = async () => {
      const running = await getServiceUtilizationForPatient(clinical.id('mia'));
      return running.some(({ activityId }) => activityId === activity);
    };
    expect(await isRunning()).toBe(true);
    await set('msemr_careplanactivity', activity, 'msemr_activityenddate', missing);
    expect(await isRunning()).toBe(false);
  });

  it('begin their week on the day of the organisation', async () => {
    expect(await getWeekStartDay()).toBe(1);
    const tomorrow = addDays(new Date(), 1);
    // With the week starting tomorrow, today is the last day of the current week and tomorrow the
    // first of the next, whatever day the test runs on.
    await set('organization', clinical.id('org'), 'weekstartdaycode', String(tomorrow.getDay()));
    const onDay = async (day: Date) => (await offered(format(day, 'yyyy-MM-dd')))[0]?.usedMinutesToday;
    // The sessions of today end a week; next week's session stands alone.
    expect([await onDay(new Date()), await onDay(tomorrow)]).toEqual([300, 60]);
    // A code may carry a decimal part, as `0.0` for Sunday. A 7 isn't wrapped round to Sunday but
    // gives Monday.
    for (const [code, day] of [
      ['0.0', 0],
      ['7', 1],
    ] as const) {
      await set('organization', clinical.id('org'), 'weekstartdaycode', code);
      expect(await getWeekStartDay()).toBe(day);
    }
  });
});

it('offers the shared places and those of the learner', async () => {
  await clinical.put('msemr_location', { id: 'unnamed', kvt_locationtype: '862590001.0' });
  const places = await getLocationsByLearner(clinical.id('mia'));
  expect(places.map(({ name }) => name)).toEqual(['North Clinic', "Mia's home", 'School']);
  expect([await locationExists('unnamed'), await locationExists('gone')]).toEqual([true, false]);
  await clinical.rows("UPDATE msemr_location SET statecode = 'Inactive' WHERE id = ?", clinical.id('clinic'));
  // `keptId` is the place that a session already has: it stays on offer in both lists after it was
  // deactivated, so that editing doesn't lose it.
  const offered = async (keptId?: string) =>
    [await getLocationsByLearner(clinical.id('mia'), keptId), await fetchDriveTimeLocations(keptId)].map(
      (listed) => listed.some(({ name }) => name === 'North Clinic'),
    );
  expect(await offered()).toEqual([false, false]);
  expect(await offered(clinical.id('clinic'))).toEqual([true, true]);
});
