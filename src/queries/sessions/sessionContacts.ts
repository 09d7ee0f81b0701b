// The people of one session, for the list of those present in its note: the learner, who renders the service, the care
// team and the learner's caregivers, each once.
import { NON_BILLABLE_CONTACT_ID } from '../../config/clinicalIds';
import { inAnyCaseSql } from '../../database/base/idList';
import { PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';
import { idsEqual } from '../../shared/ids/idsEqual';
import { localDayRangeUtc, SQL_MAX_DATE_TIME, toIsoUtc, toSqlUtcDateTime } from '../../shared/time/dates';
import {
  CARE_TEAM_PARTICIPANT_ACTIVE_SQL,
  PARTICIPANT_PRACTITIONER_SQL,
  PARTICIPANT_ROLE_JOIN_SQL,
} from '../clinicalSql';
import { getEpisodeOfCareIdForAssignment } from '../learners/authorizations';
import { listRelatedPersons } from '../learners/relatedPersons';

export interface SessionContact {
  /**
   * Spelled as in the row it was read from, so compare it without regard to case.
   */
  readonly contactId: string;
  /** Never empty. */
  readonly name: string;
  /** Of the role. */
  readonly code: string | null;
  /**
   * In the order of the list. A person who fits several kinds has the first that applies.
   */
  readonly kind: 'learner' | 'renderingProvider' | 'careTeam' | 'caregiver';
}

/**
 * The id of the provider comes from the contact row, not from the session, so it is null when that
 * contact isn't on this device.
 */
interface SessionPeople {
  learnerId: string | null;
  learnerName: string | null;
  providerId: string | null;
  providerName: string | null;
  startedOn: string | null;
  endedOn: string | null;
}

/**
 * The name can still be null or blank at this point; such members are dropped when the list is put
 * together.
 */
interface TeamMember {
  id: string;
  name: string | null;
  code: string | null;
}

/** Of a member's role codes `code`: BCBA when it is among them, else the first one. */
const BCBA_FIRST_ROLE_CODE_SQL = `COALESCE(
  MAX(CASE WHEN upper(code.msemr_code) = 'BCBA' THEN code.msemr_code END), MIN(code.msemr_code))`;

/**
 * Needs a practitioner role joined before it as `role`. The left joins keep people without a code,
 * and somebody with several codes yields several rows, which is why both queries that use this
 * aggregate them.
 */
const ROLE_CODE_JOINS = `
  LEFT JOIN msemr_practitionerrolecode role_code ON role_code.msemr_practitionerrole_id = role.id
  LEFT JOIN msemr_codeableconcept code ON code.id = role_code.msemr_code_id`;

/** Empty for a session that isn't on this device; rejects when the people can't be read. */
export async function listSessionContacts(encounterAssignmentId: string): Promise<SessionContact[]> {
  const session = await readSessionPeople(encounterAssignmentId);
  if (!session) return [];
  const { learnerId, providerId } = session;
  const isNonBillable = idsEqual(learnerId, NON_BILLABLE_CONTACT_ID);
  // For a non-billable session the care team isn't read, so the provider's code then comes from
  // readRoleCode.
  const team = isNonBillable ? [] : await readCareTeam(encounterAssignmentId, session);

  // Keyed by the id in lower case. A Map keeps the order of insertion, so the order of the calls
  // below is the order of the list, and the first call for a person wins: a provider who is also
  // in the care team stays "renderingProvider".
  const contacts = new Map<string, SessionContact>();
  const add = (
    kind: SessionContact['kind'],
    contactId: string | null,
    fullName: string | null,
    code: string | null,
  ) => {
    const name = fullName?.trim();
    if (!contactId || !name || contacts.has(contactId.toLowerCase())) return;
    contacts.set(contactId.toLowerCase(), { contactId, name, code, kind });
  };

  if (!isNonBillable) add('learner', learnerId, session.learnerName, 'Learner');
  if (providerId) {
    // The code found with the care team goes first. A provider who isn't in the team, or has no
    // code there, gets one from their roles at large, so that a membership that has ended doesn't
    // cost them the role.
    const code = team.find(({ id }) => idsEqual(id, providerId))?.code ?? (await readRoleCode(providerId));
    add('renderingProvider', providerId, session.providerName, code);
  }
  if (isNonBillable) return [...contacts.values()];

  for (const member of team) add('careTeam', member.id, member.name, member.code);
  // The learner's id is null when the session leads to none; there are no relatives to ask for
  // then.
  const relatives = learnerId ? await listRelatedPersons(learnerId) : [];
  for (const { id, name, role } of relatives) add('caregiver', id, name, role);
  return [...contacts.values()];
}

async function readSessionPeople(sessionId: string): Promise<SessionPeople | undefined> {
  // The learner is taken from `eoc_p` and, failing that, from `cp_p`. The provider is matched in
  // any case, since the session may write the id in other letters than the contact does; a plain
  // comparison would lose the name.
  const [session] = await databaseService.executeSql<SessionPeople>(
    `SELECT COALESCE(eoc_p.msemr_patient_id, cp_p.msemr_patientidentifier_id) AS learnerId,
       c.fullname AS learnerName, provider.id AS providerId, provider.fullname AS providerName,
       ea.kvt_periodstart AS startedOn, ea.kvt_periodend AS endedOn
     FROM kvt_encounterassignment ea ${PATIENT_JOINS}
     LEFT JOIN contact provider ON provider.id ${inAnyCaseSql('ea.kvt_encounterpractitioner_id')}
     WHERE ea.id = ?`,
    [sessionId],
  );
  return session;
}

/** Those who belonged to the care team while the session ran, BCBAs first. */
async function readCareTeam(sessionId: string, { startedOn, endedOn }: SessionPeople): Promise<TeamMember[]> {
  const episodeOfCareId = await getEpisodeOfCareIdForAssignment(sessionId);
  if (!episodeOfCareId) return [];
  const endedAt = toIsoUtc(endedOn);
  // Grouping by member folds several roles into one row. The comparison with "BCBA" gives 1 or 0,
  // so DESC puts the BCBAs first, and COALESCE makes a missing code count as 0. The values follow
  // the order of the placeholders: the episode, the end of the session, and the beginning of the
  // local day on which it started. A session without a usable end gets the greatest date instead.
  return databaseService.executeSql<TeamMember>(
    `SELECT member.id, member.fullname AS name, ${BCBA_FIRST_ROLE_CODE_SQL} AS code
     FROM msemr_careteam ct JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = ct.id
     ${PARTICIPANT_ROLE_JOIN_SQL}
     JOIN contact member ON member.id = ${PARTICIPANT_PRACTITIONER_SQL}
     ${ROLE_CODE_JOINS}
     WHERE ct.msemr_episodeofcare_id = ? AND ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL}
     GROUP BY member.id
     ORDER BY upper(COALESCE(${BCBA_FIRST_ROLE_CODE_SQL}, '')) = 'BCBA' DESC,
       member.lastname, member.firstname, member.id`,
    [
      episodeOfCareId,
      endedAt ? toSqlUtcDateTime(new Date(endedAt)) : SQL_MAX_DATE_TIME,
      localDayRangeUtc(startedOn, startedOn).startUtc,
    ],
  );
}

async function readRoleCode(practitionerId: string): Promise<string | null> {
  // An aggregate without GROUP BY returns one row even when no role matches, with a null code. Of
  // the codes "RBT" and "BCBA" it gives "BCBA"; of "RBT" and "LBA" it gives "LBA", the first in
  // the alphabet.
  const [role] = await databaseService.executeSql<{ code: string | null }>(
    `SELECT ${BCBA_FIRST_ROLE_CODE_SQL} AS code FROM msemr_practitionerrole role ${ROLE_CODE_JOINS}
     WHERE role.msemr_practitioner_id = ?`,
    [practitionerId],
  );
  return role?.code ?? null;
}
