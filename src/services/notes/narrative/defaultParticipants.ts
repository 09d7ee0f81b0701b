// Who a new session note lists as present: the people on record for the session, else the roles that the organisation
// configured, else the roles that such a session usually has.
import { NON_BILLABLE_CONTACT_ID } from '../../../config/clinicalIds';
import type { SessionContact } from '../../../queries/sessions/sessionContacts';
import type { NoteTemplateType } from '../template/noteTemplateType';
import type { ParticipantEntry } from './noteFormTypes';
import { CONTACT_PARTICIPANT_PREFIX, participantIdForRole } from './participantIds';

export interface ParticipantsSession {
  /**
   * Takes precedence over class, which is read only when this is null or undefined.
   */
  readonly encounterClass?: string | null;
  readonly class?: string | null;
  readonly providerName?: string | null;
  readonly patientName?: string | null;
  readonly patientId?: string | null;
}

/**
 * The session is read only for the usual roles; contacts and configured roles don't depend on it,
 * except where a rendering provider has no code.
 */
export interface ParticipantSources {
  readonly templateType: NoteTemplateType;
  readonly session: ParticipantsSession;
  /** Role names of a configured template. */
  readonly configuredRoles?: readonly string[] | null;
  readonly isDirLearner?: boolean;
  readonly contacts?: readonly SessionContact[] | null;
}

/**
 * The three sources are never mixed: the first that has anybody supplies the whole list.
 */
export function defaultParticipants(sources: ParticipantSources): ParticipantEntry[] {
  const { templateType, configuredRoles, contacts } = sources;
  // Care team members count only if they are BCBAs. When the contacts hold nobody else, the list
  // is empty and the roles are used instead.
  const present = (contacts ?? []).filter((contact) => contact.kind !== 'careTeam' || isBcba(contact));
  if (present.length > 0) return contactParticipants(present, sources);
  if (configuredRoles?.length) {
    // Configured roles all start ticked, unlike some of the usual ones.
    return configuredRoles.map((role) => ticked(participantIdForRole(templateType, role), role));
  }
  return builtInParticipants(sources);
}

/** The placeholder of the field in which somebody is added. */
export function participantPlaceholder(templateType: NoteTemplateType, isDirLearner: boolean): string {
  // Only the direct treatment example depends on isDirLearner.
  switch (templateType) {
    case 'directTreatment':
      return `e.g. ${leadRole(isDirLearner)}, parent, sibling...`;
    case 'supervision':
      return 'e.g. parent, sibling...';
    case 'assessment':
      return 'e.g. parent, behavior technician...';
    case 'familyTraining':
      return 'e.g. sibling, behavior technician...';
    default:
      return 'Participant name';
  }
}

const ticked = (id: string, name: string): ParticipantEntry => ({ id, name, checked: true });
const unticked = (id: string, name: string): ParticipantEntry => ({ id, name, checked: false });

/**
 * The case of the code doesn't matter, and a contact without a code is no BCBA.
 */
const isBcba = ({ code }: SessionContact): boolean => code?.toUpperCase() === 'BCBA';
const leadRole = (isDirLearner: boolean): string => (isDirLearner ? 'Supervisor' : 'BCBA');

// --- People on record -------------------------------------------------------------------------------

function contactParticipants(
  contacts: readonly SessionContact[],
  sources: ParticipantSources,
): ParticipantEntry[] {
  // The usual roles serve here only to name a rendering provider who has no code; a supervision,
  // for example, gives 'BCBA', or 'Supervisor' for a DIR learner.
  const providerRole = builtInParticipants(sources).find(({ id }) => id === 'provider' || id === 'bcba');
  // The missing code is filled in before the sort because rankOf reads it: a provider who is named
  // 'BCBA' this way moves to the top. The contacts passed in are left unchanged.
  return contacts
    .map((contact) =>
      contact.kind === 'renderingProvider' && !contact.code
        ? { ...contact, code: providerRole?.name ?? '' }
        : contact,
    )
    .toSorted((first, second) => rankOf(first) - rankOf(second) || first.name.localeCompare(second.name))
    .map((contact) => ({
      id: CONTACT_PARTICIPANT_PREFIX + contact.contactId,
      name: contact.code ? `${contact.name} (${contact.code})` : contact.name,
      checked: isExpected(contact, sources.templateType),
    }));
}

function rankOf(contact: SessionContact): number {
  // The code is tested before the kind, so a BCBA comes first in whatever capacity they are on
  // record. Equal ranks are ordered by name.
  if (isBcba(contact)) return 0;
  if (contact.kind === 'caregiver') return 1;
  return contact.kind === 'learner' ? 2 : 3;
}

function isExpected({ kind }: SessionContact, templateType: NoteTemplateType): boolean {
  // Only BCBAs of the care team get this far. They are listed in every session but start ticked
  // only in a supervision.
  if (kind === 'careTeam') return templateType === 'supervision';
  // Caregivers are likewise always offered, and start ticked only in a family training.
  if (kind === 'caregiver') return templateType === 'familyTraining';
  return true;
}

// --- Usual roles ------------------------------------------------------------------------------------

function builtInParticipants({
  templateType,
  session,
  isDirLearner = false,
}: ParticipantSources): ParticipantEntry[] {
  // Used for direct treatment and supervision; family training and assessment say 'BCBA' for every
  // learner.
  const lead = leadRole(isDirLearner);
  const technician = isDirLearner ? 'Player' : 'Behavior Technician';
  switch (templateType) {
    case 'directTreatment': {
      const isByBcba = (session.encounterClass ?? session.class) === 'directTreatmentByBCBA';
      const learner = ticked('patient', 'Learner');
      const provider = ticked('provider', isByBcba ? lead : technician);
      // The provider leads only when a BCBA treats a learner who isn't a DIR learner; otherwise
      // the learner comes first.
      return isByBcba && !isDirLearner ? [provider, learner] : [learner, provider];
    }
    case 'supervision':
      // The technician is offered but has to be ticked by hand, as has the learner in a family
      // training.
      return [ticked('bcba', lead), ticked('learner', 'Learner'), unticked('bt', technician)];
    case 'familyTraining':
      return [ticked('bcba', 'BCBA'), ticked('parent', 'Parent/Caregiver'), unticked('learner', 'Learner')];
    case 'assessment':
      return [ticked('bcba', 'BCBA'), ticked('learner', 'Learner')];
    default: {
      // A blank name counts as missing, hence || and not ??.
      const provider = ticked('provider', session.providerName?.trim() || 'Provider');
      // A session on this contact lists the provider alone, as there is no patient to name.
      if (session.patientId === NON_BILLABLE_CONTACT_ID) return [provider];
      return [provider, ticked('patient', session.patientName?.trim() || 'Student')];
    }
  }
}
