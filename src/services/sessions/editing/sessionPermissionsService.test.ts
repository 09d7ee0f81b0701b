/*
 * Runs the permission checks against a seeded clinical database. assignUser reshapes the seed so
 * that the clinician has one activity, ending on DAY, and the tests then ask about days on and
 * after it. The service remembers its last answers in module state that outlives a single call, so
 * the order of the calls inside a test matters once the database is made to fail. Spies stand in
 * for the failing database and for the agency's setting.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import * as environmentVariables from '../../../queries/environmentVariables';
import { getLearnersByDate } from '../../../queries/learners/learners';
import { checkSessionCreatePermission, checkSessionCreateRangePermission } from './sessionPermissionsService';

const clinical = setUpClinicalDb();
// Without this the rejecting executeSql of one test would still be in place for the next.
afterEach(() => vi.restoreAllMocks());

const DAY = '2131-05-06';
/**
 * Upper case, so the checks have to find the clinician even where the stored id is written in
 * another case.
 */
const user = () => clinical.id('clinician').toUpperCase();

/**
 * Gives the clinician's own role a single activity that ends on DAY, and returns the learner's
 * episode of care for the checks to ask about.
 */
async function assignUser() {
  const [member] = await clinical.rows<{ role: string; episode: string }>(
    `SELECT ctp.kvtemr_memberpractitionerrole_id AS role, ct.msemr_episodeofcare_id AS episode
     FROM msemr_careteamparticipant ctp JOIN msemr_careteam ct ON ct.id = ctp.msemr_careteam_id
     WHERE ctp.id = ?`,
    clinical.id('mia-team-clinician'),
  );
  if (!member) throw new Error('The seed has no such participant');
  // Activities of the seed would otherwise be able to cover the days that are meant to be refused.
  await clinical.rows('DELETE FROM msemr_careplanactivity');
  await clinical.put('msemr_careplan', { id: 'plan', msemr_EpisodeOfCare_id: member.episode });
  // Only an end is given, so the activity's last day is the boundary under test.
  await clinical.put('msemr_careplanactivity', {
    id: 'activity',
    msemr_careplan_id: 'plan',
    msemr_activityenddate: DAY,
  });
  await clinical.put('msemr_careplanactivityperformer', {
    id: 'performer',
    msemr_activity_id: 'activity',
    kvtemr_ActivityPerformerPractitionerRole_id: member.role,
  });
  return member.episode;
}

// The day check and the range check run different queries, so their agreement on the boundary day
// needs its own proof.
test('an assignment that covers the day allows, and both checks agree on its last day', async () => {
  const episode = await assignUser();
  expect(await checkSessionCreatePermission(user(), episode, DAY)).toEqual({ allowed: true });
  expect(await checkSessionCreateRangePermission(user(), DAY, DAY)).toEqual({ allowed: true });
  expect(await checkSessionCreatePermission(user(), episode, '2131-05-08')).toEqual({
    allowed: false,
    reason: 'You have no assignments on 2131-05-08.',
  });
  expect(await checkSessionCreateRangePermission(user(), '2131-05-08', '2131-05-14', episode)).toMatchObject({
    allowed: false,
    reason: expect.stringContaining('don’t cover these dates'),
  });
  // Refused before a query runs, so no answer is remembered for it.
  expect(await checkSessionCreatePermission(null, episode, DAY)).toMatchObject({
    reason: 'User ID is required.',
  });

  // The database goes away: the last answer for the same learner stands, and nothing known allows.
  vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('database not open'));
  // The last day answer for this learner was the refusal for 2131-05-08. It is repeated for DAY,
  // which was allowed earlier, because remembered answers don't keep their day.
  expect((await checkSessionCreatePermission(user(), episode, DAY)).allowed).toBe(false);
  // This episode was never asked about, so there is no remembered answer and the fallback allows.
  expect((await checkSessionCreatePermission(user(), 'another episode', DAY)).allowed).toBe(true);
});

test('a clinician may be assigned by name instead of by role, as the lists of learners and services read it', async () => {
  const episode = await assignUser();
  // With the role cleared, the care team row leads to the clinician through the practitioner
  // column alone.
  await clinical.rows(
    'UPDATE msemr_careteamparticipant SET kvtemr_memberpractitionerrole_id = NULL, msemr_memberpractioner_id = ? WHERE id = ?',
    clinical.id('clinician'),
    clinical.id('mia-team-clinician'),
  );
  // The same change for the performer row, which the range check depends on; the day check goes
  // through the care team row.
  await clinical.rows(
    'UPDATE msemr_careplanactivityperformer SET kvtemr_ActivityPerformerPractitionerRole_id = NULL, msemr_performertypepractitioner_id = ?',
    clinical.id('clinician'),
  );
  expect(await getLearnersByDate(DAY, user())).toMatchObject([{ episodeOfCareId: episode }]);
  expect(await checkSessionCreatePermission(user(), episode, DAY)).toEqual({ allowed: true });
  expect(await checkSessionCreateRangePermission(user(), DAY, DAY, episode)).toEqual({ allowed: true });
});

// A user without a role counts as a BT, so the BT setting must be the one that is read.
test('an agency can switch session creation off for a role', async () => {
  // The mock says true for whatever setting is asked for, so the expectation on its argument is
  // what tells the BT setting from the BCBA one.
  const setting = vi.spyOn(environmentVariables, 'getEnvironmentVariableBool').mockResolvedValue(true);
  const refusal = await checkSessionCreateRangePermission('somebody without a role', DAY, DAY);
  expect(refusal.reason).toBe('Session creation/editing is disabled for BTs by your agency.');
  expect(setting).toHaveBeenCalledWith('kvt_BlockCreateOrEditSessionsBTs');
});
