// What the profile tab reads about a learner. Each part fails on its own, and nothing of another learner is ever shown.
import { useEffect, useState } from 'react';
import { logger } from '../../../ground/logger/logger';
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
  readonly title: string | null;
  readonly subtitle: string | null;
  readonly phone: string | null;
  readonly email: string | null;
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
}

interface ProfileDataOptions {
  readonly patientId: string;
  readonly patient: StudentRecord | null;
  readonly isShown: boolean;
  /** A change reads everything again. */
  readonly reloadCount: number;
}

interface People {
  readonly persons: readonly RelatedPerson[];
  readonly careTeam: readonly CareTeamMemberWithRoles[];
  readonly notes: readonly CareTeamNote[] | null;
}

const log = logger.child('StudentDetailsScreen');

export function useProfileData(options: ProfileDataOptions): ProfileData {
  const { patientId, isShown, reloadCount } = options;
  const patient = options.patient?.id === patientId ? options.patient : null;
  const people = useLatestAnswer(isShown ? patientId : null, reloadCount, readPeople);
  const authorization = useLatestAnswer(
    isShown && patient ? (patient.episodeOfCareId ?? NO_EPISODE) : null,
    reloadCount,
    readAuthorization,
  );
  return {
    contacts: contactsOf(people?.persons ?? [], patient),
    careTeam: people?.careTeam ?? [],
    notes: people?.notes,
    authorization,
  };
}

const NO_EPISODE = '';

/** What `read` last answered for this key; a key of null asks nothing. */
function useLatestAnswer<Answer>(
  key: string | null,
  reloadCount: number,
  read: (key: string) => Promise<Answer>,
): Answer | undefined {
  const [answer, setAnswer] = useState<{ key: string; value: Answer } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count is there to read again
  useEffect(() => {
    if (key === null) return undefined;
    let isCurrent = true;
    void read(key).then((value) => {
      if (isCurrent) setAnswer({ key, value });
    });
    return () => {
      isCurrent = false;
    };
  }, [key, reloadCount, read]);
  return answer !== null && answer.key === key ? answer.value : undefined;
}

async function readPeople(patientId: string): Promise<People> {
  const [persons, careTeam, notes] = await Promise.all([
    orElse(listRelatedPersons(patientId), [], 'Client contacts query failed'),
    orElse(listCareTeamWithRoles(patientId), [], 'Care team members query failed'),
    orElse(listCareTeamNotes(patientId), null, 'Care team notes query failed'),
  ]);
  return { persons, careTeam, notes };
}

const readAuthorization = (episodeOfCareId: string): Promise<AuthorizationSummary | null> =>
  episodeOfCareId === NO_EPISODE
    ? Promise.resolve(null)
    : orElse(readCurrentAuthorization(episodeOfCareId), null, 'Authorization info query failed');

async function orElse<Value, Fallback>(
  reading: Promise<Value>,
  fallback: Fallback,
  warning: string,
): Promise<Value | Fallback> {
  try {
    return await reading;
  } catch (error) {
    log.warn(warning, error);
    return fallback;
  }
}

function contactsOf(persons: readonly RelatedPerson[], patient: StudentRecord | null): ProfileContact[] {
  const contacts = persons.map(({ relationshipId, name, role, phone, email }): ProfileContact => {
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
  if (!patient?.phone) return contacts;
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
