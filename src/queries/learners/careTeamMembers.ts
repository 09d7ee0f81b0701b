// The people on the care teams of a learner.
import { databaseService } from '../../database/databaseService';
import { localDayRangeUtc } from '../../shared/time/dates';
import {
  CARE_TEAM_PARTICIPANT_ACTIVE_SQL,
  PARTICIPANT_PRACTITIONER_SQL,
  PARTICIPANT_ROLE_JOIN_SQL,
  todayDateRange,
} from '../clinicalSql';

export interface CareTeamMember {
  readonly id: string;
  readonly firstName: string;
  readonly lastName: string;
  readonly fullName: string;
}

export interface CareTeamMemberWithRoles extends CareTeamMember {
  readonly roles: readonly string[];
  readonly isBCBA: boolean;
}

interface MemberRow {
  id: string;
  firstName: string | null;
  lastName: string | null;
  fullName: string | null;
}

/**
 * A blank full name becomes NULL, which is what lets `toMember` build one from the first and last
 * name.
 */
const MEMBER_FIELDS = `member.id, member.firstname AS firstName, member.lastname AS lastName,
  NULLIF(trim(member.fullname), '') AS fullName`;

/**
 * The path runs from the learner's episodes over their teams to the participants. One person can
 * be reached by several paths, so both callers have to remove duplicates.
 */
const MEMBERS_FROM = `FROM msemr_episodeofcare eoc
  JOIN msemr_careteam ct ON ct.msemr_episodeofcare_id = eoc.id
  JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = ct.id
  ${PARTICIPANT_ROLE_JOIN_SQL}
  JOIN contact member ON member.id = ${PARTICIPANT_PRACTITIONER_SQL}`;

/** Former members too. */
export async function listCareTeamMembers(learnerId: string): Promise<CareTeamMember[]> {
  const rows = await databaseService.executeSql<MemberRow>(
    `SELECT DISTINCT ${MEMBER_FIELDS} ${MEMBERS_FROM} WHERE eoc.msemr_patient_id = ?
     ORDER BY lastName, firstName, member.id`,
    [learnerId],
  );
  return rows.map(toMember);
}

/** Those of today, BCBAs first. */
export async function listCareTeamWithRoles(learnerId: string): Promise<CareTeamMemberWithRoles[]> {
  const today = todayDateRange();
  // The day of the device is turned into UTC moments. They are passed below with the end first, in
  // the order of the placeholders in `CARE_TEAM_PARTICIPANT_ACTIVE_SQL`.
  const { startUtc, endUtc } = localDayRangeUtc(today.start, today.end);
  // Gives one row for each role code of a member. The left joins keep somebody without a code, for
  // whom the comparison with 'BCBA' is NULL and becomes 0.
  const rows = await databaseService.executeSql<MemberRow & { role: string | null; isBCBA: number }>(
    `SELECT ${MEMBER_FIELDS}, COALESCE(NULLIF(code.msemr_text, ''), code.msemr_name) AS role,
       COALESCE(upper(code.msemr_code) = 'BCBA', 0) AS isBCBA
     ${MEMBERS_FROM}
     LEFT JOIN msemr_practitionerrolecode role_code ON role_code.msemr_practitionerrole_id = role.id
     LEFT JOIN msemr_codeableconcept code ON code.id = role_code.msemr_code_id
     WHERE eoc.msemr_patient_id = ? AND ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL}
     ORDER BY isBCBA DESC, lastName, firstName, member.id`,
    [learnerId, endUtc, startUtc],
  );
  // A Map keeps the order of first insertion, so the sorting of the query survives the merge.
  // Somebody with the roles BCBA and RBT comes first by the BCBA row, and the RBT row that follows
  // adds a role without moving the person or clearing `isBCBA`.
  const members = new Map<string, CareTeamMember & { roles: string[]; isBCBA: boolean }>();
  for (const { role, isBCBA, ...row } of rows) {
    const member = members.get(row.id) ?? { ...toMember(row), roles: [], isBCBA: false };
    members.set(row.id, member);
    if (role && !member.roles.includes(role)) member.roles.push(role);
    member.isBCBA ||= isBCBA === 1;
  }
  return [...members.values()];
}

/**
 * Missing names become empty texts. With 'Ada' and no last name the full name is 'Ada', since the
 * trim takes off the joining space.
 */
function toMember({ id, firstName, lastName, fullName }: MemberRow): CareTeamMember {
  const [first, last] = [firstName ?? '', lastName ?? ''];
  return { id, firstName: first, lastName: last, fullName: fullName ?? `${first} ${last}`.trim() };
}
