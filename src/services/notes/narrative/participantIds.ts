// Who a participant entry of a session note stands for: a role that the product knows, a person on record, a role that
// the organisation configured, or somebody typed in.
import type { NoteTemplateType } from '../template/noteTemplateType';

export const BUILT_IN_PARTICIPANT_IDS: readonly string[] = [
  'patient',
  'provider',
  'bcba',
  'learner',
  'bt',
  'parent',
];

export const CONTACT_PARTICIPANT_PREFIX = 'contact:';

/** The built-in ids of the standard role names. */
export const ROLE_PARTICIPANT_IDS: Readonly<
  Partial<Record<NoteTemplateType, Readonly<Record<string, string>>>>
> = {
  directTreatment: { Learner: 'patient', 'Behavior Technician': 'provider' },
  supervision: { BCBA: 'bcba', Learner: 'learner', 'Behavior Technician': 'bt' },
  familyTraining: { BCBA: 'bcba', 'Parent/Caregiver': 'parent', Learner: 'learner' },
  assessment: { BCBA: 'bcba', Learner: 'learner' },
};

/** Developmental programmes name the standard roles otherwise: by role slug. */
export const DIR_ROLE_EQUIVALENTS: Readonly<Record<string, string>> = {
  supervisor: 'BCBA',
  player: 'Behavior Technician',
};

const HASH_MODULUS = 2 ** 31 - 1;

export const isContactParticipantId = (id: string): boolean => id.startsWith(CONTACT_PARTICIPANT_PREFIX);

/** "new-" and the time at which it was typed in. */
export const isTypedParticipantId = (id: string): boolean => /^new-\d{13,}$/.test(id);

export function participantIdForRole(templateType: NoteTemplateType, role: string): string {
  const ids = ROLE_PARTICIPANT_IDS[templateType] ?? {};
  return (Object.hasOwn(ids, role) && ids[role]) || roleSlug(role) || hashedRole(role);
}

/** "parent-caregiver" */
export const roleSlug = (role: string): string =>
  role
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');

/** For a role whose name has no letter that a slug could keep. */
function hashedRole(role: string): string {
  let hash = 0;
  for (let at = 0; at < role.length; at += 1) hash = (31 * hash + role.charCodeAt(at)) % HASH_MODULUS;
  return hash.toString(36);
}
