/*
 * Checks who is listed for a session, in which order and with which role, and that names are found
 * in whichever case an id is written. The tests share one database and no hook resets it between
 * them. Those that change rows needed later therefore restore the sample data as their last step.
 */
import { describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { NON_BILLABLE_CONTACT_ID } from '../../config/clinicalIds';
import { createSignedSessionNoteSnapshot, getSignedSessionNoteSnapshot } from '../notes/signedNoteSnapshots';
import { listSessionContacts } from './sessionContacts';
import { SESSION_LIST_SQL } from './sessionListSql';
import { readSessionNames } from './sessionNames';

const clinical = setUpClinicalDb();

/**
 * Puts a person into one string; a missing role code would read as "(null)".
 */
const peopleOf = async (session: string) =>
  (await listSessionContacts(clinical.id(session))).map(
    ({ kind, name, code }) => `${kind}: ${name} (${code})`,
  );
const setPeriodEnd = (participant: string, end: string | null) =>
  clinical.rows(
    'UPDATE msemr_careteamparticipant SET msemr_periodend = ? WHERE id = ?',
    end,
    clinical.id(participant),
  );

describe('the people of a session', () => {
  it('lists the learner, the provider, the rest of the care team and the caregivers, each once', async () => {
    const people = await peopleOf('session-ready');
    // Only the start of the list is fixed here: learner, provider, then a BCBA, because the care
    // team is sorted with BCBAs first.
    expect(people.slice(0, 3)).toEqual([
      'learner: Mia Stone (Learner)',
      expect.stringMatching(/^renderingProvider: .+ \(RBT\)$/),
      expect.stringMatching(/^careTeam: .+ \(BCBA\)$/),
    ]);
    expect(people.at(-1)).toBe('caregiver: Rita Stone (Mother)');
    // The kind is cut off before counting, so that somebody listed twice under different kinds is
    // noticed: "renderingProvider: X (RBT)" and "careTeam: X (RBT)" both become "X (RBT)".
    expect(new Set(people.map((person) => person.replace(/^\w+: /, ''))).size).toBe(people.length);
  });

  it('leaves out who had left the care team, and still tells the role of the provider', async () => {
    // With both memberships ended in 2020, the provider's role can't come from the care team and
    // has to be read from the practitioner's roles.
    await setPeriodEnd('mia-team-supervisor', '2020-01-01 00:00:00');
    await setPeriodEnd('mia-team-clinician', '2020-01-01 00:00:00');
    const people = await peopleOf('session-ready');
    expect(people.join()).not.toContain('(BCBA)');
    expect(people[1]).toMatch(/^renderingProvider: .+ \(RBT\)$/);
    await clinical.reset();
  });

  it.each([
    ['msemr_relatedperson', 'mia-relation'],
    ['contact', 'mia-parent'],
  ])('leaves out a caregiver whose %s was deactivated', async (table, key) => {
    // Either row is enough to drop the caregiver: the relation to the learner or the person's own
    // contact.
    await clinical.rows(`UPDATE ${table} SET statecode = 'Inactive' WHERE id = ?`, clinical.id(key));
    expect((await peopleOf('session-ready')).join()).not.toContain('Rita Stone');
    await clinical.reset();
  });

  it('names the provider in whichever letters the sign-in writes the id, everywhere', async () => {
    const id = clinical.id('session-ready');
    // The same provider as three separate reads name them: the list of people, the session names
    // and the session list.
    const named = async () => [
      (await peopleOf('session-ready')).find((person) => person.startsWith('renderingProvider')),
      (await readSessionNames([id])).get(id)?.providerName,
      (await clinical.rows(`${SESSION_LIST_SQL} AND ea.id = ?`, id))[0]?.providerName,
    ];
    const names = await named();
    // Without this, the comparison below would also pass if no name were found either time.
    expect(names).not.toContain(undefined);
    // Only the reference in the session is put in capitals. The contact row keeps its id, and that
    // spelling is the one expected as contactId.
    await clinical.rows(
      'UPDATE kvt_encounterassignment SET kvt_encounterpractitioner_id = upper(kvt_encounterpractitioner_id)',
    );
    expect(await named()).toEqual(names);
    expect(await listSessionContacts(id)).toContainEqual(
      expect.objectContaining({ kind: 'renderingProvider', contactId: clinical.id('clinician') }),
    );
    // The signed snapshot is compared with the second entry, which is the bare name; the first
    // also carries kind and role.
    await createSignedSessionNoteSnapshot(id, '2025-05-03T14:00:00Z');
    expect((await getSignedSessionNoteSnapshot(id))?.signedByName).toBe(names[1]);
    await clinical.reset();
  });

  it('is named whichever of the server and this device writes its id in capitals', async () => {
    const id = clinical.id('session-ready');
    const names = async (asked: string) => (await readSessionNames([asked])).get(id)?.patientName;
    // The question is asked in capitals but the answer is looked up under the usual spelling, so
    // the keys of the map must not follow the case of the question. After the update they must not
    // follow the stored row either.
    expect(await names(id.toUpperCase())).toBe('Mia Stone');
    await clinical.rows('UPDATE kvt_encounterassignment SET id = upper(id)');
    expect([await names(id), await names(id.toUpperCase())]).toEqual(['Mia Stone', 'Mia Stone']);
    await clinical.reset();
  });

  it('names only the provider of a session without a learner, and nobody of an unknown session', async () => {
    // The non-billable contact takes the learner's place here, which drops the learner, the care
    // team and the caregivers from the list.
    await clinical.rows(
      'UPDATE msemr_episodeofcare SET msemr_patient_id = ? WHERE id = ?',
      NON_BILLABLE_CONTACT_ID,
      clinical.id('leo-episode'),
    );
    expect(await peopleOf('session-tomorrow')).toEqual([expect.stringMatching(/^renderingProvider: /)]);
    expect(await listSessionContacts('unknown')).toEqual([]);
  });
});
