// The learners of a practitioner: those whose care team the practitioner belongs to.

import { NON_BILLABLE_CONTACT_ID } from '../../config/clinicalIds';
import { ENCOUNTER_FROM, PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';
import { errorMessage } from '../../ground/logger/errorMessage';
import { searchForm } from '../../shared/text/displayText';
import { isNamedLike } from '../../shared/text/personNames';
import { sortByText } from '../../shared/text/sortByText';
import { localDayRangeUtc, parseUtcMs, SQL_MAX_DATE_TIME, sqlUtcDateTimeExpr } from '../../shared/time/dates';
import {
  ACTIVITY_COVERS_DAYS_SQL,
  CARE_TEAM_PARTICIPANT_ACTIVE_SQL,
  PARTICIPANT_PRACTITIONER_SQL,
  PARTICIPANT_ROLE_JOIN_SQL,
  todayDateRange,
} from '../clinicalSql';
import { currentEpisodeSql } from './authorizations';

export interface StudentListItem {
  id: string;
  /** With the middle name. */
  firstName: string | null;
  lastName: string | null;
  fullName: string | null;
  nickname: string | null;
  phone: string | null;
  episodeOfCareId?: string | null;
  namesakeBirthdate?: string | null;
}

/** What is read of one learner beside the list's fields. */
const RECORD_COLUMNS = {
  email: 'c.emailaddress1',
  birthdate: 'c.birthdate',
  gender: 'c.gendercode',
  school: 'c.kvt_schoolname',
  address: 'c.address1_composite',
  episodeOfCareId: currentEpisodeSql('c.id'),
};

export type StudentRecord = StudentListItem & Record<keyof typeof RECORD_COLUMNS, string | null>;

export interface ScheduledLearner {
  id: string;
  name: string | null;
  firstName: string | null;
  lastName: string | null;
  episodeOfCareId: string;
  namesakeBirthdate: string | null;
}

const FIRST_NAMES = "trim(COALESCE(c.firstname, '') || ' ' || COALESCE(c.middlename, ''))";

const STUDENT_FIELDS = `c.id, NULLIF(${FIRST_NAMES}, '') AS firstName,
  c.lastname AS lastName, c.fullname AS fullName, c.nickname,
  COALESCE(NULLIF(c.mobilephone, ''), c.telephone2) AS phone`;

interface NamesakeColumns {
  /** Without the middle name. */
  bareName: string | null;
  namesakeBirthdate: string | null;
}

const NAMESAKE_FIELDS = `COALESCE(c.firstname || ' ' || c.lastname, c.fullname) AS bareName,
  c.birthdate AS namesakeBirthdate`;

/** By name. The birth date stays only where two learners share one, be it but for accents or blanks: it tells them apart. */
function listByName<Row extends Pick<StudentListItem, 'id' | 'firstName' | 'lastName'> & NamesakeColumns>(
  rows: readonly Row[],
): Omit<Row, 'bareName'>[] {
  const nameOf = ({ bareName }: NamesakeColumns) => searchForm(bareName ?? '').trim();
  const holders = new Map<string, string>();
  const shared = new Set<string>();
  for (const row of rows) {
    const name = nameOf(row);
    if ((holders.get(name) ?? row.id) !== row.id) shared.add(name);
    holders.set(name, row.id);
  }
  return sortByText(
    rows,
    ({ lastName }) => lastName,
    ({ firstName }) => firstName,
  ).map((row) => {
    const { bareName: _bareName, ...learner } = row;
    return { ...learner, namesakeBirthdate: shared.has(nameOf(row)) ? row.namesakeBirthdate : null };
  });
}

// Most care teams belong to targets: the joins begin with the few episodes, and CROSS keeps them in that order.
export const CARE_TEAM_LEARNERS_FROM = `FROM msemr_episodeofcare eoc
  CROSS JOIN msemr_careteam ct ON ct.msemr_episodeofcare_id = eoc.id
  CROSS JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = ct.id
  ${PARTICIPANT_ROLE_JOIN_SQL}
  JOIN contact c ON c.id = eoc.msemr_patient_id AND c.id <> '${NON_BILLABLE_CONTACT_ID}'`;

/** Takes the practitioner's id. */
export const IS_PRACTITIONER = `lower(${PARTICIPANT_PRACTITIONER_SQL}) = lower(?)`;

/**
 * Every practitioner's learners when none is named. A read that fails is the caller's to tell: any wider list would show
 * people who are not the practitioner's.
 */
export async function getStudentsForList(practitionerId?: string | null): Promise<StudentListItem[]> {
  const students = await databaseService.executeSql<StudentListItem & NamesakeColumns>(
    `SELECT ${STUDENT_FIELDS}, ${currentEpisodeSql('c.id')} AS episodeOfCareId, ${NAMESAKE_FIELDS}
     ${CARE_TEAM_LEARNERS_FROM}
     WHERE ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL} ${practitionerId ? `AND ${IS_PRACTITIONER}` : ''}
     GROUP BY c.id ORDER BY c.id`,
    [...todayBounds(), ...(practitionerId ? [practitionerId] : [])],
  );
  return listByName(students);
}

/**
 * The text counts as typed, blanks included; where that finds nobody, its words alone do, as copied names bring blanks. Full
 * names may be stored as "Last, First": the list shows them the other way.
 */
export function findStudentsByName(students: readonly StudentListItem[], text: string): StudentListItem[] {
  const find = (wanted: string) =>
    students.filter(({ firstName, lastName, fullName }) =>
      isNamedLike([fullName, `${firstName ?? ''} ${lastName ?? ''}`], wanted),
    );
  const found = find(text);
  return found.length > 0 ? found : find(text.trim());
}

/** Null when the learner isn't on this device. */
export async function getStudentById(learnerId: string): Promise<StudentRecord | null> {
  const fields = Object.entries(RECORD_COLUMNS).map(([field, column]) => `${column} AS ${field}`);
  const [student] = await databaseService.executeSql<StudentRecord>(
    `SELECT ${STUDENT_FIELDS}, ${fields.join()} FROM contact c WHERE c.id = ?`,
    [learnerId],
  );
  return student ?? null;
}

/** Of the learner's sessions that are on this device; null without any. */
export async function readFirstSessionStart(learnerId: string): Promise<Date | null> {
  const [first] = await databaseService.executeSql<{ start: string | null }>(
    `SELECT MIN(${sqlUtcDateTimeExpr('ea.kvt_periodstart')}) AS start ${ENCOUNTER_FROM} ${PATIENT_JOINS} WHERE c.id = ?`,
    [learnerId],
  );
  return first?.start ? new Date(parseUtcMs(first.start)) : null;
}

/** The learners whom the practitioner may be scheduled with on a day, once for each episode of care. */
export async function getLearnersByDate(day: string, practitionerId: string): Promise<ScheduledLearner[]> {
  try {
    const learners = await databaseService.executeSql<ScheduledLearner & NamesakeColumns>(
      `SELECT c.id, c.fullname AS name, c.firstname AS firstName, c.lastname AS lastName, eoc.id AS episodeOfCareId,
         ${NAMESAKE_FIELDS}
       ${CARE_TEAM_LEARNERS_FROM}
       WHERE ${IS_PRACTITIONER} AND ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL} AND EXISTS (
         SELECT 1 FROM msemr_careplan cp JOIN msemr_careplanactivity cpa ON cpa.msemr_careplan_id = cp.id
         WHERE cp.msemr_EpisodeOfCare_id = eoc.id
           AND ${ACTIVITY_COVERS_DAYS_SQL})
       GROUP BY eoc.id ORDER BY c.id, eoc.id`,
      [practitionerId, ...todayBounds(), day, day],
    );
    return listByName(learners);
  } catch (error) {
    if (isTableMissing(error)) return [];
    throw error;
  }
}

/** Tells an empty learner list apart: no care team at all, or care teams that lead to no episode. */
export async function countPractitionerLearnerChain(
  practitionerId: string,
): Promise<{ participations: number; reachable: number }> {
  const [counts] = await databaseService.executeSql<{ participations: number; reachable: number }>(
    `SELECT count(*) AS participations, count(DISTINCT eoc.id) AS reachable
     FROM msemr_careteamparticipant ctp ${PARTICIPANT_ROLE_JOIN_SQL}
     LEFT JOIN msemr_careteam ct ON ct.id = ctp.msemr_careteam_id
     LEFT JOIN msemr_episodeofcare eoc ON eoc.id = ct.msemr_episodeofcare_id
     WHERE ${IS_PRACTITIONER}`,
    [practitionerId],
  );
  return counts ?? { participations: 0, reachable: 0 };
}

/** For `CARE_TEAM_PARTICIPANT_ACTIVE_SQL`. */
export function todayBounds(): [end: string, start: string] {
  const today = todayDateRange();
  const { startUtc, endUtc } = localDayRangeUtc(today.start, today.end);
  return [endUtc, startUtc];
}

/** As `todayBounds`, also for those who are still to join a team. */
export const boundsFromToday = (): [end: string, start: string] => [SQL_MAX_DATE_TIME, todayBounds()[1]];

export const isTableMissing = (error: unknown): boolean => /no such table/i.test(errorMessage(error));
