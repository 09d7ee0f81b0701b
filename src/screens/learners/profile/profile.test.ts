/*
 * Checks how configured fields become the parts of a profile and how the care team is put together
 * from two sources. Sections are built by a small helper, sorted by `groupProfileFields`, and in
 * the last test passed on to `mergeCareTeam`. No database or screen takes part, as these functions
 * work on plain values.
 */
import { expect, it } from 'vitest';
import type { CareTeamMemberWithRoles } from '../../../queries/learners/careTeamMembers';
import type { ClientProfileItem, ClientProfileSection } from '../../../queries/learners/clientProfileFields';
import { mergeCareTeam } from './careTeamEntries';
import { groupProfileFields } from './servedProfile';

/**
 * In each tuple the first element is the display text and the rest are the items. The key of a
 * field serves as its system key and, with " name" added, as its label, so expected labels such as
 * "language name" come from here.
 */
const section = (
  systemKey: string | null,
  fields: Record<string, [text: string | null, ...items: ClientProfileItem[]]>,
): ClientProfileSection => ({
  id: `${systemKey} id`,
  name: `${systemKey} section`,
  systemKey,
  fields: Object.entries(fields).map(([key, [displayText, ...items]]) => ({
    definitionId: key,
    name: `${key} name`,
    systemKey: key,
    displayText,
    items,
  })),
});

it('puts every configured field in its place, and leaves out what the record shows', () => {
  // The allergies have no display text, so their value must come from the items, without the blank
  // one. The last section holds only an address, which is shown elsewhere, so the whole section
  // must vanish.
  const served = groupProfileFields([
    section('clinical', {
      primaryDiagnosis: ['Autism', { text: 'Autism', code: 'F84.0' }],
      allergies: [null, { text: 'Peanuts' }, { text: ' ' }, { text: 'Latex' }],
    }),
    section('demographics', { dateOfBirth: ['2018-03-14'], language: ['Spanish'] }),
    section('interests', { likes: ['Trains, drawing and the sea shore'] }),
    section('private', { address: ['12 Oak Avenue'] }),
  ]);
  // "Autism (F84.0)" is short, yet takes a whole row because clinical fields always do.
  expect(served.clinical).toEqual([
    { label: 'Primary diagnosis', value: 'Autism (F84.0)', fullWidth: true },
    { label: 'Allergies', value: 'Peanuts\nLatex', fullWidth: true },
  ]);
  expect(served.allergies).toBe('Peanuts\nLatex');
  // The date of birth is gone as the record shows it. "Spanish" has 7 characters, within the limit
  // of 28, and so takes half a row.
  expect(served.extra.demographics).toEqual([{ label: 'language name', value: 'Spanish', fullWidth: false }]);
  // The text has 33 characters, more than 28, hence the whole row.
  expect(served.otherSections).toEqual([
    {
      key: 'interests id',
      title: 'interests section',
      fields: [{ label: 'likes name', value: 'Trains, drawing and the sea shore', fullWidth: true }],
    },
  ]);
});

it('names a primary contact only when a guardian is marked as such', () => {
  // The guardian's name is there in both cases; only the mark on the relationship differs.
  const contactOf = (primary: boolean) =>
    groupProfileFields([
      section('parentGuardian', {
        guardianName: ['Rita Stone'],
        guardianRelationship: ['Mother', { text: 'Mother', primary }],
      }),
    ]).primaryContactName;
  expect([contactOf(true), contactOf(false)]).toEqual(['Rita Stone', null]);
});

it('lists each person of the care team once, the supervising BCBA first', () => {
  const member = (fullName: string, role: string, isBCBA = false): CareTeamMemberWithRoles => ({
    ...{ id: fullName, fullName, isBCBA },
    firstName: '',
    lastName: '',
    roles: [role],
  });
  // "ada  MOSS" must be recognized as "Moss, Ada" despite case, spaces and order. Kit Doyle is
  // known to the agency alone, and Dana Fox only as supervisor.
  const served = groupProfileFields([
    section('careTeam', {
      supervisingBcba: ['Dana Fox'],
      clinicalTeam: [null, { text: 'ada  MOSS', role: 'Lead' }, { text: 'Kit Doyle', role: 'RBT' }],
    }),
  ]);
  const team = mergeCareTeam(
    [member('Val Stone', 'Speech therapist'), member('Moss, Ada', 'RBT'), member('Sam Reyes', 'BCBA', true)],
    served,
  );
  // Ada keeps the name from the device but shows the agency's role, and her group still follows
  // from "RBT". She precedes Kit since device members come first within a group.
  expect(team.map(({ name, roles, group, supervising }) => [name, roles.join(), group, supervising])).toEqual(
    [
      ['Dana Fox', '', 'analyst', true],
      ['Sam Reyes', 'BCBA', 'analyst', false],
      ['Moss, Ada', 'Lead', 'technician', false],
      ['Kit Doyle', 'RBT', 'technician', false],
      ['Val Stone', 'Speech therapist', 'other', false],
    ],
  );
});
