/*
 * Exercises the choice of a learner's programme, the membership and roles of care teams, and the
 * local copy of care team notes. The tests work on the database from `setUpClinicalDb` and address
 * its people and records by names that `clinical.id` turns into ids. Most of them first ask a
 * question, then change rows directly, and ask again, so the order of steps inside a test carries
 * its meaning. Ids are passed in upper case in places to show that the comparison ignores letter
 * case.
 */
import { describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { DIR_BUSINESS_UNIT_ID } from '../../config/clinicalIds';
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import {
  fetchEpisodeOfCareProvidersForTarget,
  listTargetProviderIds,
  updateTargetAssignedProviders,
} from '../targets/targetProviders';
import {
  getEpisodeOfCareIdForAssignment,
  isDirEpisodeOfCare,
  isDirSession,
  resolveGoalBankUrls,
  resolveSubDomainUrl,
} from './authorizations';
import { deleteLocalCareTeamNote, listCareTeamNotes, upsertLocalCareTeamNote } from './careTeamNotes';
import {
  filterTargetsAssignedToPractitioner,
  isPractitionerBCBAOrThrow,
  listCareTeamPractitionerIdsForCarePlan,
  practitionerBCBAEpisodesOrThrow,
} from './careTeams';

const clinical = setUpClinicalDb();

describe('the programme of a learner', () => {
  const { ABA_DOMAINS, ABA_SUB_DOMAINS, DIR_SUB_DOMAINS, DIR_DOMAINS } = CODE_SYSTEM_URLS;

  it('follows the authorization that covers the day, today unless one is named, else the newest', async () => {
    const learner = clinical.id('leo');
    const episode = clinical.id('leo-episode');
    // Newer than the learner's present authorization, and only to come.
    await clinical.put('kvtemr_authorization', {
      id: 'next year',
      kvtemr_episodeofcare_id: episode,
      kvtemr_periodstartdate: '2098-01-01 05:00:00',
      kvtemr_periodenddate: '2098-12-31 05:00:00',
      owningbusinessunit_id: DIR_BUSINESS_UNIT_ID.toUpperCase(),
    });
    const today = new Date().toISOString();
    // A range of a single day. For today it holds a full moment, which `decidingBusinessUnit` cuts
    // down to the local day.
    const on = (day: string) => ({ start: day, end: day });
    // The authorization for 2098 is the newest, but covering the day is sorted before being new,
    // so the present one still decides.
    expect(await resolveSubDomainUrl(learner, on(today), episode)).toBe(ABA_SUB_DOMAINS);
    expect(await resolveSubDomainUrl(learner, on('2098-06-01'))).toBe(DIR_SUB_DOMAINS);
    expect(await resolveSubDomainUrl(learner)).toBe(ABA_SUB_DOMAINS);
    // No authorization belongs to this episode, so there is no business unit and the ABA address
    // is the fallback.
    expect(await resolveSubDomainUrl(learner, null, 'another episode')).toBe(ABA_SUB_DOMAINS);
    expect((await resolveGoalBankUrls({ learnerId: learner })).domainUrl).toBe(ABA_DOMAINS);
    // Ends the present authorization in 2001. Now none covers today, and the order by newest end
    // date picks the one for 2098, which belongs to the DIR unit.
    await clinical.rows(
      'UPDATE kvtemr_authorization SET kvtemr_periodenddate = ? WHERE id = ?',
      '2001-01-01 05:00:00',
      clinical.id('leo-authorization'),
    );
    expect((await resolveGoalBankUrls({ learnerId: learner })).domainUrl).toBe(DIR_DOMAINS);
    // This question ignores dates: one DIR authorization among those of the episode is enough.
    expect(await isDirEpisodeOfCare(episode)).toBe(true);
    expect(await isDirEpisodeOfCare(clinical.id('mia-episode'))).toBe(false);
  });

  it('is told for a session by its own authorization, and by the day when that has no owner', async () => {
    const session = clinical.id('session-incomplete');
    expect(await getEpisodeOfCareIdForAssignment(session)).toBe(clinical.id('leo-episode'));
    expect(await isDirSession(session)).toBe(false);
    // Without an owner the session's own authorization can no longer answer, so `isDirSession`
    // asks for the learner's on the day of the session. The end in 2001 keeps this same row from
    // being chosen as the one that covers that day.
    await clinical.rows(
      'UPDATE kvtemr_authorization SET owningbusinessunit_id = NULL, kvtemr_periodenddate = ? WHERE id = ?',
      '2001-01-01 05:00:00',
      clinical.id('leo-authorization'),
    );
    expect(await isDirSession(session)).toBe(true);
    // An unknown session has no row to read and counts as not DIR.
    expect(await isDirSession('no session')).toBe(false);
  });
});

it('tells a BCBA by the role on the care team, in any letter case', async () => {
  const supervisor = clinical.id('supervisor').toUpperCase();
  // The second id matches no episode, so it has to be missing from the result.
  const episodes = [clinical.id('mia-episode').toUpperCase(), 'unknown'];
  expect(await isPractitionerBCBAOrThrow(supervisor, clinical.id('mia-episode'))).toBe(true);
  expect(await isPractitionerBCBAOrThrow(supervisor, 'unknown')).toBe(false);
  // Without an episode any care team would do, so false means that the clinician is a BCBA on
  // none.
  expect(await isPractitionerBCBAOrThrow(clinical.id('clinician'))).toBe(false);
  // The query compares in lower case, yet the set must hold the id in the spelling that was passed
  // in, here upper case; otherwise a caller could not look up its own ids.
  expect(await practitionerBCBAEpisodesOrThrow(supervisor, episodes)).toEqual(new Set(episodes.slice(0, 1)));
});

it('gives the people of a care plan, and the targets that are assigned to one of them', async () => {
  expect(await listCareTeamPractitionerIdsForCarePlan(clinical.id('mia-communication'))).toEqual(
    expect.arrayContaining([clinical.id('clinician'), clinical.id('supervisor')]),
  );
  // Takes the clinician off the team of one target, so that of the two asked about below just
  // 'mia-trials' remains.
  await clinical.rows(
    'DELETE FROM msemr_careteamparticipant WHERE id = ?',
    clinical.id('mia-count-team-clinician'),
  );
  const targets = [clinical.id('mia-count'), clinical.id('mia-trials')];
  const assigned = (practitioner: string) => filterTargetsAssignedToPractitioner(targets, practitioner);
  expect(await assigned(clinical.id('clinician').toUpperCase())).toEqual(
    new Set([clinical.id('mia-trials')]),
  );
  // Nobody assigned is told by null and not by an empty set, which callers have to handle
  // separately.
  expect(await assigned('nobody')).toBeNull();

  // Another client may name a member by the role alone: whoever edits the target sees them assigned.
  await clinical.rows(
    'UPDATE msemr_careteamparticipant SET msemr_memberpractioner_id = NULL WHERE id = ?',
    clinical.id('mia-trials-team-clinician'),
  );
  expect(await listTargetProviderIds(clinical.id('mia-trials'))).toContain(clinical.id('clinician'));
  expect(await assigned(clinical.id('clinician'))).toEqual(new Set([clinical.id('mia-trials')]));
});

it('puts on new targets, and offers for others, nobody who has left the care team, but those who are to join it', async () => {
  const ids = () => listCareTeamPractitionerIdsForCarePlan(clinical.id('mia-communication'));
  const offered = async () =>
    (await fetchEpisodeOfCareProvidersForTarget(clinical.id('mia-count'))).map(({ id }) => id);
  // A null start or end leaves that side of the membership open.
  const setPeriod = (member: string, start: string | null, end: string | null) =>
    clinical.rows(
      'UPDATE msemr_careteamparticipant SET msemr_periodstart = ?, msemr_periodend = ? WHERE id = ?',
      start,
      end,
      clinical.id(member),
    );
  const [clinician, supervisor] = [clinical.id('clinician'), clinical.id('supervisor')];
  // Empties the target's own team, so that nobody is offered merely for being assigned to it
  // already.
  await clinical.rows(
    'DELETE FROM msemr_careteamparticipant WHERE msemr_careteam_id = (SELECT kvt_careteam_id FROM msemr_goal WHERE id = ?)',
    clinical.id('mia-count'),
  );
  // The clinician left in 2020 and the supervisor joins in 2098. Neither is a member today, which
  // separates the two cases: a past end excludes, a start to come does not.
  await setPeriod('mia-team-clinician', null, '2020-01-01 10:00:00');
  await setPeriod('mia-team-supervisor', '2098-01-01 10:00:00', null);
  for (const people of [await ids(), await offered()]) {
    expect(people).toContain(supervisor);
    expect(people).not.toContain(clinician);
  }
  // Assigned to the target itself, the clinician is offered again although the membership in the
  // episode's team has ended.
  await updateTargetAssignedProviders(clinical.id('mia-count'), [clinician]);
  expect(await offered()).toContain(clinician);
  await clinical.reset();
});

it('keeps care team notes beside the server, without queuing them', async () => {
  // The date in 2099 puts this note before the seeded one in the order of newest first.
  const note = {
    id: 'note',
    patientId: clinical.id('mia'),
    title: '  ',
    noteText: 'First text',
    createdOn: '2099-01-01T10:00:00.000Z',
    authorContactId: clinical.id('clinician'),
  };
  await upsertLocalCareTeamNote(note);
  // The second write hits the same id and takes the update path. Its missing `createdOn` must not
  // replace the date in 2099.
  await upsertLocalCareTeamNote({ ...note, title: 'Mornings', noteText: 'New text', createdOn: null });
  const notes = await listCareTeamNotes(clinical.id('mia'));
  // The author's name and roles are not part of what was saved; the listing looks them up from the
  // contact and the learner's teams.
  expect(notes).toMatchObject([
    { id: 'note', noteText: 'New text', title: 'Mornings', authorName: 'Ada Moss', authorRoles: ['RBT'] },
    { title: 'Before a session', authorRoles: ['BCBA'] },
  ]);
  await deleteLocalCareTeamNote('note');
  expect(await listCareTeamNotes(clinical.id('mia'))).toHaveLength(1);
  // Neither the two writes nor the deletion may leave anything to be sent.
  expect(await clinical.queued()).toEqual([]);
});
