/*
 * Checks both listings of a learner's care team against the same database, first with the
 * supervisor as a present member and then after that membership has been ended.
 */
import { expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { listCareTeamMembers, listCareTeamWithRoles } from './careTeamMembers';

const clinical = setUpClinicalDb();

it('lists everybody who was ever on the team by name, and those of today with their roles, BCBAs first', async () => {
  const learner = clinical.id('mia');
  const everybody = (await listCareTeamMembers(learner)).map(({ lastName }) => lastName);
  expect(everybody).toEqual(everybody.toSorted());
  const [lead, ...others] = await listCareTeamWithRoles(learner);
  expect(lead).toMatchObject({ id: clinical.id('supervisor'), isBCBA: true, roles: [expect.any(String)] });
  expect(others.some(({ isBCBA }) => isBCBA)).toBe(false);

  // An end in 2020 makes the supervisor a former member: the full list must keep its length, while
  // the list of today must lose the person.
  await clinical.rows(
    'UPDATE msemr_careteamparticipant SET msemr_periodend = ? WHERE id = ?',
    '2020-01-01 00:00:00',
    clinical.id('mia-team-supervisor'),
  );
  expect(await listCareTeamMembers(learner)).toHaveLength(everybody.length);
  expect((await listCareTeamWithRoles(learner)).map(({ id }) => id)).not.toContain(lead?.id);
});
