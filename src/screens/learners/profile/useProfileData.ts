// What the profile tab reads about a learner. Each part fails on its own, and nothing of another learner is ever shown.
import { useCallback } from 'react';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { useReadAgain } from '../../../components/hooks/useReadAgain';
import {
  type AuthorizationSummary,
  readCurrentAuthorization,
} from '../../../queries/learners/authorizations';
import {
  type CareTeamMemberWithRoles,
  listCareTeamWithRoles,
} from '../../../queries/learners/careTeamMembers';
import { type CareTeamNote, listCareTeamNotes } from '../../../queries/learners/careTeamNotes';
import { listRelatedPersons, type RelatedPerson } from '../../../queries/learners/relatedPersons';
import type { StudentRecord } from '../../../stores/useStudentsStore';

export interface ProfileContact {
  readonly key: string;
  /**
   * Null for the learner's own entry, which is then drawn without a name.
   */
  readonly title: string | null;
  readonly subtitle: string | null;
  readonly phone: string | null;
  readonly email: string | null;
  /**
   * Spoken labels are made here since an entry without a title needs a wording of its own.
   */
  readonly callLabel: string;
  readonly emailLabel: string;
}

export interface ProfileData {
  readonly contacts: readonly ProfileContact[];
  readonly careTeam: readonly CareTeamMemberWithRoles[];
  /** Null when they couldn't be read, undefined until they are. */
  readonly notes: readonly CareTeamNote[] | null | undefined;
  /** Undefined until it is read. */
  readonly authorization: AuthorizationSummary | null | undefined;
  /** Any of them but the notes could not be read: what is missing may exist. */
  readonly hasFailed: boolean;
  /**
   * Reads every part again, the notes too, whether or not it had failed.
   */
  readonly readAgain: () => Promise<unknown>;
}

/**
 * Runs four reads side by side, each with its own value and failure, so one that fails leaves the
 * others on the screen. Nothing is read while `isShown` is false.
 */
export function useProfileData(
  patientId: string,
  patient: StudentRecord | null,
  isShown: boolean,
): ProfileData {
  const persons = usePart('Client contacts query failed', listRelatedPersons, patientId, isShown);
  const careTeam = usePart('Care team members query failed', listCareTeamWithRoles, patientId, isShown);
  const notes = usePart('Care team notes query failed', listCareTeamNotes, patientId, isShown);
  // Needs the episode of care from the learner's record and so waits for `patient`. Until then the
  // authorization stays undefined, which the profile shows as loading.
  const authorization = usePart(
    'Authorization info query failed',
    readAuthorization,
    patient?.episodeOfCareId ?? null,
    isShown && patient !== null,
  );
  // The notes are kept apart because their failure is told by a null in `notes` and must not raise
  // `hasFailed`.
  const parts = [persons, careTeam, authorization];
  // An answer once read outlives a later failure: the authorization keeps its value and
  // `hasFailed` stays false. The notes differ, turning null on any failure even if older ones are
  // at hand.
  return {
    contacts: contactsOf(persons.value?.answer ?? [], patient),
    careTeam: careTeam.value?.answer ?? [],
    notes: notes.hasFailed ? null : notes.value?.answer,
    authorization: authorization.value || !authorization.hasFailed ? authorization.value?.answer : null,
    hasFailed: parts.some(({ hasFailed, value }) => hasFailed && value === null),
    readAgain: () => Promise.all([...parts, notes].map((part) => part.readAgain())),
  };
}

/** Each part fails on its own. Its answer lies in an object, as null is an answer too. */
function usePart<Key, Answer>(
  failure: string,
  read: (key: Key) => Promise<Answer>,
  key: Key,
  isShown: boolean,
) {
  // Stays the same function while `read` and `key` do. `read` must therefore be defined outside
  // the component; an inline function would make a new `load` at each render.
  const load = useCallback(async () => ({ answer: await read(key) }), [read, key]);
  const part = useLoaded({ name: 'StudentDetailsScreen', message: failure, level: 'warn' }, load, isShown);
  // Switched on only when a read failed while an older answer is there. `hasFailed` doesn't report
  // that case, so the user gets no retry button for it.
  useReadAgain(isShown && part.hasFailed && part.value !== null, part.readAgain);
  return part;
}

/**
 * Without an episode it answers null without a query, which means "read, and there is none" and
 * not "still loading".
 */
const readAuthorization = async (episodeOfCareId: string | null): Promise<AuthorizationSummary | null> =>
  episodeOfCareId ? readCurrentAuthorization(episodeOfCareId) : null;

/**
 * Related persons come first, in the order they were read, then the number on the learner's own
 * record.
 */
function contactsOf(persons: readonly RelatedPerson[], patient: StudentRecord | null): ProfileContact[] {
  const contacts = persons.map(({ relationshipId, name, role, phone, email }): ProfileContact => {
    // A person without a name is listed as "Contact", which also gives the label "Call Contact".
    const title = name ?? 'Contact';
    return {
      key: relationshipId,
      title,
      subtitle: role,
      phone,
      email,
      callLabel: `Call ${title}`,
      emailLabel: `Email ${title}`,
    };
  });
  // The phone number decides: an email address alone adds no entry.
  if (!patient?.phone) return contacts;
  // With a null title this entry can't be taken for the primary contact, as that search skips
  // contacts without one.
  const ofLearner: ProfileContact = {
    key: 'learner-contact',
    title: null,
    subtitle: null,
    phone: patient.phone,
    email: patient.email,
    callLabel: 'Call parent',
    emailLabel: 'Email parent',
  };
  return [...contacts, ofLearner];
}
