/*
 * Runs the learner queries against the clinical test database: the lists by care team and by
 * planned day, the name search, the single record, the current episode and the people of a
 * session. Most tests change a few rows, read again and compare first names in order, so they
 * check the sorting as well. The hook after each test restores spies but no rows; tests therefore
 * put rows back or call `reset` themselves.
 */
import { format, subDays } from 'date-fns';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { databaseService } from '../../database/databaseService';
import { todayDateRange } from '../clinicalSql';
import { getEpisodeOfCareIdForPatient } from './authorizations';
import { findStudentsByName, getLearnersByDate, getStudentById, getStudentsForList } from './learners';
import { listPeoplePresentOptions, listRelatedPersons } from './relatedPersons';

const clinical = setUpClinicalDb();
afterEach(() => vi.restoreAllMocks());

const firstNames = (learners: { firstName: string | null }[]) => learners.map(({ firstName }) => firstName);

describe('the learner list', () => {
  it('holds the learners whose care team the practitioner belongs to today', async () => {
    // In capitals, as the comparison with the stored practitioner must ignore case.
    const clinician = clinical.id('clinician').toUpperCase();
    expect(firstNames(await getStudentsForList(clinician))).toEqual(['Zoe', 'Leo', 'Mia']);

    const participation = clinical.id('leo-team-clinician');
    const end = (moment: string | null) =>
      clinical.rows(
        'UPDATE msemr_careteamparticipant SET msemr_periodend = ? WHERE id = ?',
        moment,
        participation,
      );
    await end('2020-01-01 00:00:00');
    expect(firstNames(await getStudentsForList(clinician))).toEqual(['Zoe', 'Mia']);
    // Leo stays in the list of all practitioners, since another member of his care team is still
    // active.
    expect(firstNames(await getStudentsForList())).toEqual(['Zoe', 'Leo', 'Mia']);
    await end(null);
    // The end date is open again by now, so the state alone has to take Leo off the list.
    const setState = (state: string) =>
      clinical.rows('UPDATE msemr_careteamparticipant SET statecode = ? WHERE id = ?', state, participation);
    await setState('Inactive');
    expect(firstNames(await getStudentsForList(clinician))).toEqual(['Zoe', 'Mia']);
    await setState('Active');
    expect(await getStudentsForList('nobody')).toEqual([]);
  });

  it('tells learners of one name apart by their birth dates, also where a session is planned', async () => {
    // Makes Leo a namesake of Mia Stone but for an accent, capitals and blanks. Both must then
    // show their birth dates, while Zoe's is null and so reads as undefined below.
    await clinical.rows(
      "UPDATE contact SET firstname = 'MÍA ', lastname = ' Stone' WHERE id = ?",
      clinical.id('leo'),
    );
    const clinician = clinical.id('clinician');
    const today = format(new Date(), 'yyyy-MM-dd');
    // Both lists must agree, as each passes its rows through the same naming and sorting step.
    for (const learners of [await getStudentsForList(clinician), await getLearnersByDate(today, clinician)]) {
      const birthdates = learners.map(({ id, namesakeBirthdate }) => [id, namesakeBirthdate?.slice(0, 10)]);
      expect(Object.fromEntries(birthdates)).toEqual({
        [clinical.id('mia')]: '2018-03-14',
        [clinical.id('leo')]: '2016-09-02',
        [clinical.id('zoe')]: undefined,
      });
      expect(learners[0]?.lastName).toBe('Hart');
    }
    await clinical.reset();
  });

  it('finds a practitioner who is named through a role only, and lists a learner of two episodes once', async () => {
    // Clears the direct link to the practitioner, so only the participant's role still leads to
    // the supervisor.
    await clinical.rows(
      'UPDATE msemr_careteamparticipant SET msemr_memberpractioner_id = NULL WHERE id = ?',
      clinical.id('mia-team-supervisor'),
    );
    // A second episode with its own team gives Mia a second matching row, which the list has to
    // merge into one.
    await clinical.put('msemr_episodeofcare', { id: 'second', msemr_patient_id: clinical.id('mia') });
    await clinical.put('msemr_careteam', { id: 'second team', msemr_episodeofcare_id: 'second' });
    await clinical.put('msemr_careteamparticipant', {
      id: 'second member',
      msemr_careteam_id: 'second team',
      msemr_memberpractioner_id: clinical.id('supervisor'),
    });
    expect(firstNames(await getStudentsForList(clinical.id('supervisor')))).toEqual(['Zoe', 'Leo', 'Mia']);
  });

  it.each(['America/New_York', 'Pacific/Honolulu', 'Asia/Kolkata', 'Pacific/Auckland'])(
    'holds a learner up to the last day of the membership, and no longer, in %s',
    async (zone) => {
      // The end is stored as midnight UTC, which in Honolulu is 14:00 of the day before. Compared
      // as a plain moment, the membership would end too early there, so zones on both sides of UTC
      // are tried.
      vi.stubEnv('TZ', zone);
      const participation = clinical.id('leo-team-clinician');
      const hasLeoWithEnd = async (day: string) => {
        await clinical.rows(
          'UPDATE msemr_careteamparticipant SET msemr_periodend = ? WHERE id = ?',
          `${day}T00:00:00Z`,
          participation,
        );
        return firstNames(await getStudentsForList(clinical.id('clinician'))).includes('Leo');
      };
      const now = new Date();
      // Today and yesterday as the stubbed zone counts them: an end today still keeps Leo, an end
      // yesterday doesn't.
      const days = [now, subDays(now, 1)].map((date) => format(date, 'yyyy-MM-dd'));
      expect([await hasLeoWithEnd(days[0] ?? ''), await hasLeoWithEnd(days[1] ?? '')]).toEqual([true, false]);
      await clinical.reset();
      // Restoring the mocks after each test doesn't undo a stubbed variable, so the zone is put
      // back here.
      vi.unstubAllEnvs();
    },
  );

  it('names the episode of care that runs now, everywhere', async () => {
    const learnerId = clinical.id('mia');
    const { episodeOfCareId: before } = (await getStudentById(learnerId)) ?? {};
    const authorization = { owningbusinessunit_id: null, createdon: '2020-01-01' };
    const episode = async (id: string, start: string, end: string) => {
      await clinical.put('msemr_episodeofcare', { id, msemr_patient_id: learnerId });
      await clinical.put('kvtemr_authorization', {
        ...authorization,
        id: `authorization of ${id}`,
        kvtemr_episodeofcare_id: id,
        kvtemr_periodstartdate: start,
        kvtemr_periodenddate: end,
      });
    };
    // The list, the single record and the lookup by patient must all name the same episode.
    const named = async () => [
      (await getStudentsForList(clinical.id('supervisor'))).find(({ id }) => id === learnerId)
        ?.episodeOfCareId,
      (await getStudentById(learnerId))?.episodeOfCareId,
      await getEpisodeOfCareIdForPatient(learnerId),
    ];
    // The ids begin with '0 ' to sort low, so a choice by the smallest id would show up here.
    await episode('0 of an earlier stay', '2020-01-01', '2020-12-31');
    await clinical.put('msemr_episodeofcare', { id: '0 without authorization', msemr_patient_id: learnerId });
    expect(await named()).toEqual([before, before, before]);
    // Now no authorization covers today. The old one ends in 2019 and the earlier stay's in 2020,
    // so the later end wins; the episode without an authorization still isn't chosen.
    await clinical.rows(
      "UPDATE kvtemr_authorization SET kvtemr_periodenddate = '2019-12-31' WHERE kvtemr_episodeofcare_id = ?",
      before ?? '',
    );
    const latest = '0 of an earlier stay';
    expect(await named()).toEqual([latest, latest, latest]);
    await clinical.reset();
  });

  it('stands in the order of the last names, whatever their accents and capitals', async () => {
    // By bare character codes the order would be Baker, de la Cruz, Álvarez. The query sorts by id
    // only, so the right order comes from the sorting afterwards.
    const names = [
      ['mia', 'Álvarez'],
      ['leo', 'de la Cruz'],
      ['zoe', 'Baker'],
    ] as const;
    for (const [key, name] of names) {
      await clinical.rows('UPDATE contact SET lastname = ? WHERE id = ?', name, clinical.id(key));
    }
    const today = format(new Date(), 'yyyy-MM-dd');
    const clinician = clinical.id('clinician');
    expect(firstNames(await getStudentsForList(clinician))).toEqual(['Mia', 'Zoe', 'Leo']);
    expect(firstNames(await getLearnersByDate(today, clinician))).toEqual(['Mia', 'Zoe', 'Leo']);
    await clinical.reset();
  });

  it('searches the names as typed', async () => {
    // Reads the list anew for each search, so the changes to contacts below take effect at once.
    const search = async (text: string) =>
      firstNames(findStudentsByName(await getStudentsForList(clinical.id('clinician')), text));
    expect(await search('STO')).toEqual(['Mia']);
    // The blank counts: 'o ' fits only Leo Park, whereas a bare 'o' would also find Zoe and Stone.
    expect(await search('o ')).toEqual(['Leo']);
    expect(await search('Stone ')).toEqual(['Mia']);
    // The search filters rows already loaded and never reaches the SQL, so quotes and percent
    // signs are ordinary characters.
    expect(await search("' OR 1=1 --")).toEqual([]);
    expect(await search('%')).toEqual([]);
    // Stored as an E followed by a combining accent, while the typed é may be one character. Both
    // forms must match, and the name comes back as stored.
    await clinical.rows("UPDATE contact SET firstname = 'E\u0301mile' WHERE id = ?", clinical.id('leo'));
    for (const text of ['émi', 'ÉMILE', 'emile']) expect(await search(text)).toEqual(['E\u0301mile']);
    await clinical.rows("UPDATE contact SET fullname = 'Stone, Mia' WHERE id = ?", clinical.id('mia'));
    expect([await search('mia stone'), await search('stone, m')]).toEqual([['Mia'], ['Mia']]);
    await clinical.rows("UPDATE contact SET lastname = 'O’Hara Stone' WHERE id = ?", clinical.id('mia'));
    // Unicode has no decomposition for Ł, so removing combining accents alone wouldn't make it an
    // L.
    await clinical.rows("UPDATE contact SET firstname = 'Łukasz' WHERE id = ?", clinical.id('leo'));
    expect(await search('lukasz')).toEqual(['Łukasz']);
    for (const text of ["o'hara", 'ohara', 'mia stone', 'stone mia']) {
      expect(await search(text)).toEqual(['Mia']);
    }
    // All words must fit the same learner: Leo's full name still holds 'leo', but 'stone' is
    // Mia's.
    expect(await search('leo stone')).toEqual([]);
    await clinical.reset();
  });

  it('shows nobody when the care teams cannot be read, and says so', async () => {
    // `getLearnersByDate` answers a missing table with an empty list; this list must pass the same
    // error on.
    vi.spyOn(databaseService, 'executeSql').mockRejectedValueOnce(new Error('no such table: msemr_careteam'));
    await expect(getStudentsForList(clinical.id('clinician'))).rejects.toThrow('msemr_careteam');
  });

  it('reads the care teams through their indexes', async () => {
    // The spy still runs the real query; it only records the SQL and its parameters, whose plan is
    // then examined.
    const run = vi.spyOn(databaseService, 'executeSql');
    await getStudentsForList(clinical.id('clinician'));
    const [sql = '', params = []] = run.mock.calls[0] ?? [];
    const steps = await clinical.plan(sql, ...params);
    // Only the episodes may be read in full. A second scan would mean that a join lost its index
    // or that the join order changed.
    expect(steps.filter((step) => /^SCAN \w/.test(step))).toEqual(['SCAN eoc']);
  });
});

it('offers for a day the learners who have a planned service then', async () => {
  const clinician = clinical.id('clinician');
  const today = todayDateRange().start;
  expect((await getLearnersByDate(today, clinician)).map(({ name }) => name)).toEqual([
    'Zoe Hart',
    'Leo Park',
    'Mia Stone',
  ]);
  // The care team is checked for today whatever day is asked, so here it is the missing planned
  // service that empties the list.
  expect(await getLearnersByDate('2001-01-01', clinician)).toEqual([]);
});

it('gives one learner with the contact data, and null for an unknown one', async () => {
  expect(await getStudentById(clinical.id('mia'))).toMatchObject({
    firstName: 'Mia',
    gender: 'Female',
    school: 'Hill School',
    phone: '+1 555 0100',
  });
  expect(await getStudentById('nobody')).toBeNull();
});

it('offers as present the caregivers of the session, each once with all roles', async () => {
  await clinical.reset();
  const relation = { msemr_patient_id: clinical.id('mia'), statecode: 'Active' };
  const parent = clinical.id('mia-parent');
  await clinical.put('msemr_codeableconcept', { id: 'guardian', msemr_text: 'legal guardian' });
  // Differs only in capitals from the role that the parent already has, so it must not be listed
  // twice.
  await clinical.put('msemr_codeableconcept', { id: 'mother again', msemr_text: 'MOTHER' });
  // The parent gets two more relations. The learner and the clinician are also entered as
  // guardians, yet neither may be offered as a caregiver.
  for (const [id, person, role] of [
    ['r1', parent, 'guardian'],
    ['r2', parent, 'mother again'],
    ['r3', clinical.id('mia'), 'guardian'],
    ['r4', clinical.id('clinician'), 'guardian'],
  ] as const) {
    await clinical.put('msemr_relatedperson', {
      id,
      msemr_relatedperson_id: person,
      msemr_relationship_id: role,
      ...relation,
    });
  }
  const options = await listPeoplePresentOptions(clinical.id('session-ready'));
  expect(options).toMatchObject([{ id: parent, name: 'Rita Stone' }]);
  // Lower case and sorting keep the check independent of the order and capitals in which the roles
  // are joined.
  expect(options[0]?.role?.toLowerCase().split(', ').sort()).toEqual(['legal guardian', 'mother']);
  // As the server's list of owed signatures may name the session.
  expect(await listPeoplePresentOptions(clinical.id('session-ready').toUpperCase())).toEqual(options);
  // The role is stored as 'legal guardian' and is expected here with a capital first letter.
  expect((await listRelatedPersons(clinical.id('mia'))).map(({ role }) => role)).toContain('Legal guardian');
});
