// Who else was present at a session: everybody on the note's list but the people that a session has anyway.
import type { ParticipantEntry } from '../../../services/notes/narrative/noteFormTypes';
import {
  BUILT_IN_PARTICIPANT_IDS,
  CONTACT_PARTICIPANT_PREFIX,
  DIR_ROLE_EQUIVALENTS,
  isContactParticipantId,
  isTypedParticipantId,
  participantIdForRole,
  ROLE_PARTICIPANT_IDS,
  roleSlug,
} from '../../../services/notes/narrative/participantIds';
import type { NoteTemplateType } from '../../../services/notes/template/noteTemplateType';
import { idsEqual } from '../../../shared/ids/idsEqual';

export interface SessionPeople {
  readonly patientId?: string;
  readonly practitionerId?: string;
}

/** Distinct names. */
export function otherIndividualsPresent(
  participants: readonly ParticipantEntry[],
  templateType: NoteTemplateType,
  { patientId, practitionerId }: SessionPeople,
): string[] {
  // Brings the session's ids into the form that contacts have on the list, so that the learner and
  // the practitioner can be recognised there.
  const expected = [patientId, practitionerId].map((id) => `${CONTACT_PARTICIPANT_PREFIX}${id}`);
  const isOther = ({ id, name }: ParticipantEntry) => {
    // Comes first so that a typed person counts whatever the name says, even if it reads like a
    // built-in role.
    if (isTypedParticipantId(id)) return true;
    if (isContactParticipantId(id)) return !expected.some((known) => idsEqual(known, id));
    return !BUILT_IN_PARTICIPANT_IDS.includes(id) && !isBuiltInRole(name, templateType);
  };
  const names = participants
    .filter((participant) => participant.checked && isOther(participant))
    .map(({ name }) => name.trim());
  // Names are trimmed before this, so ' Ann' and 'Ann' become one entry and blank ones drop out.
  // The first occurrence sets the order.
  return [...new Set(names.filter(Boolean))];
}

function isBuiltInRole(name: string, templateType: NoteTemplateType): boolean {
  // The name is first looked up among the equivalents by its slug and otherwise used as it stands.
  // Both sides are compared as slugs, so differences that the slug removes do not matter.
  const slug = roleSlug(DIR_ROLE_EQUIVALENTS[roleSlug(name)] ?? name);
  const role = Object.keys(ROLE_PARTICIPANT_IDS[templateType] ?? {}).find(
    (known) => roleSlug(known) === slug,
  );
  // A role that this template type does not know is not built in, so its holder is recorded.
  return role !== undefined && BUILT_IN_PARTICIPANT_IDS.includes(participantIdForRole(templateType, role));
}
