// Whether the signed-in clinician may add a session: their agency may have switched it off for their role, and they
// need an assignment that covers the day. Answers come from the local database alone; when it can't answer, the last
// answer for the same user and learner stands.

import { isDatabaseClosedError } from '../../../database/base/openFailures';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import {
  ACTIVITY_COVERS_DAYS_SQL,
  CARE_TEAM_PARTICIPANT_ACTIVE_SQL,
  PARTICIPANT_ROLE_JOIN_SQL,
} from '../../../queries/clinicalSql';
import { getEnvironmentVariableBool } from '../../../queries/environmentVariables';
import { isPractitionerBCBAOrThrow } from '../../../queries/learners/careTeams';
import { IS_PRACTITIONER } from '../../../queries/learners/learners';
import { PERFORMS_SQL } from '../../../queries/learners/services';
import { localDayRangeUtc } from '../../../shared/time/dates';

/**
 * A refusal made in this service carries a reason; an allowed result has none.
 */
export interface PermissionResult {
  readonly allowed: boolean;
  /** The text to show. */
  readonly reason?: string;
}

export type SessionRole = 'BCBA' | 'BT';

/**
 * One yes-or-no question to the database, with all that answer needs when the query fails: where
 * the last answer is kept, and what to say and assume if there is none.
 */
interface Question {
  readonly key: string;
  readonly lastKnown: Map<string, boolean>;
  readonly failureText: string;
  readonly fallback: { readonly answer: boolean; readonly words: string };
  readonly ask: () => Promise<boolean>;
}

const OUT_OF_RANGE_MESSAGE =
  'You can’t add a session in this date range. Your assignments don’t cover these dates. ' +
  'Try another date, or contact your agency if a learner should be assigned to you.';

/**
 * Keyed by SessionRole, so a new role doesn't compile until it has a setting.
 */
const ROLE_BLOCK_SETTINGS: Readonly<Record<SessionRole, string>> = {
  BCBA: 'kvt_BlockCreateOrEditSessionsBCBAs',
  BT: 'kvt_BlockCreateOrEditSessionsBTs',
};

const ALLOWED: PermissionResult = { allowed: true };
/**
 * For the assignment questions: a database that can't answer and has no earlier answer doesn't
 * keep a clinician from adding a session.
 */
const ALLOW_WHEN_UNKNOWN = { answer: true, words: 'fail-open allow' };

const log = logger.child('SessionPermissionsService');

/**
 * One map for each question, since the three share their keys and would overwrite each other's
 * answers in a common one. They live in memory as long as the module does.
 */
const lastDayAnswers = new Map<string, boolean>();
const lastRangeAnswers = new Map<string, boolean>();
const lastRoleAnswers = new Map<string, boolean>();

/** May the user add a session for this learner on this day ("yyyy-MM-dd")? Without a day only the role counts. */
export async function checkSessionCreatePermission(
  userId: string | null | undefined,
  episodeOfCareId: string,
  day: string | null,
): Promise<PermissionResult> {
  if (!userId) return refuse('User ID is required.');
  // The role comes first: a blocked role is refused with the agency's reason, whatever the
  // assignments are.
  const refusal = await roleRefusal(userId, episodeOfCareId);
  if (refusal) return refusal;
  if (day === null) return ALLOWED;
  const isAssigned = await isAssignedOnDay(userId, episodeOfCareId, day);
  return isAssigned ? ALLOWED : refuse(`You have no assignments on ${day}.`);
}

/** May the user add a session somewhere in these days, for one learner or for any? */
export async function checkSessionCreateRangePermission(
  userId: string,
  firstDay: string,
  lastDay: string,
  episodeOfCareId: string | null = null,
): Promise<PermissionResult> {
  const refusal = await roleRefusal(userId, episodeOfCareId);
  if (refusal) return refusal;
  // A null episode of care reaches the query as no filter at all, so an assignment for any learner
  // is enough.
  const isAssigned = await userHasAssignmentWithinDateRange(userId, firstDay, lastDay, episodeOfCareId);
  return isAssigned ? ALLOWED : refuse(OUT_OF_RANGE_MESSAGE);
}

export function userHasAssignmentWithinDateRange(
  userId: string,
  firstDay: string,
  lastDay: string,
  episodeOfCareId: string | null = null,
): Promise<boolean> {
  return answer({
    key: keyOf(userId, episodeOfCareId),
    lastKnown: lastRangeAnswers,
    failureText: 'Error checking assignments in range',
    fallback: ALLOW_WHEN_UNKNOWN,
    // The values are bound by position and must follow the placeholders in the SQL: the user, the
    // episode if its condition was added, then the last day before the first. The episode's
    // condition and its value depend on the same test, so they come and go together.
    ask: () =>
      hasRow(
        `SELECT 1 FROM msemr_careplanactivity cpa JOIN msemr_careplan cp ON cp.id = cpa.msemr_careplan_id
         WHERE ${PERFORMS_SQL} ${episodeOfCareId ? 'AND cp.msemr_EpisodeOfCare_id = ?' : ''}
           AND ${ACTIVITY_COVERS_DAYS_SQL}
         LIMIT 1`,
        [userId, ...(episodeOfCareId ? [episodeOfCareId] : []), lastDay, firstDay],
      ),
  });
}

/**
 * The role decides which of the two settings is read, so it has to be known first.
 */
export async function getSessionRoleBlock(
  userId: string,
  episodeOfCareId: string | null,
): Promise<{ blocked: boolean; role: SessionRole }> {
  const role = (await getIsBCBA(userId, episodeOfCareId)) ? 'BCBA' : 'BT';
  const setting = await getEnvironmentVariableBool(ROLE_BLOCK_SETTINGS[role]);
  // A setting that is not set doesn't block; only an explicit true does.
  return { blocked: setting === true, role };
}

/**
 * Uses the variant that throws, because answer has to see the failure to fall back on the last
 * known role. With no earlier answer the user counts as a BT, and the BT setting applies.
 */
export function getIsBCBA(userId: string, episodeOfCareId: string | null): Promise<boolean> {
  return answer({
    key: keyOf(userId, episodeOfCareId),
    lastKnown: lastRoleAnswers,
    failureText: 'Error checking if user is BCBA',
    fallback: { answer: false, words: 'false' },
    ask: () => isPractitionerBCBAOrThrow(userId, episodeOfCareId),
  });
}

/**
 * Unlike the range check, this goes through the learner's care team: the user must be a
 * participant, and the learner's plan must have an activity that covers the day.
 */
function isAssignedOnDay(userId: string, episodeOfCareId: string, day: string): Promise<boolean> {
  // Membership is compared with the UTC limits of the local day, the activity with the plain day,
  // so the query needs both forms.
  const { startUtc, endUtc } = localDayRangeUtc(day, day);
  return answer({
    key: keyOf(userId, episodeOfCareId),
    lastKnown: lastDayAnswers,
    failureText: 'Error checking user assignment',
    fallback: ALLOW_WHEN_UNKNOWN,
    // Bound by position: the user, the episode, the end of the day before its start for the
    // membership, then the day twice, as both last and first day of the activity's range.
    ask: () =>
      hasRow(
        `SELECT 1 FROM msemr_careteamparticipant ctp ${PARTICIPANT_ROLE_JOIN_SQL}
         JOIN msemr_careteam ct ON ct.id = ctp.msemr_careteam_id
         JOIN msemr_careplan cp ON cp.msemr_EpisodeOfCare_id = ct.msemr_episodeofcare_id
         JOIN msemr_careplanactivity cpa ON cpa.msemr_careplan_id = cp.id
         WHERE ${IS_PRACTITIONER} AND ct.msemr_episodeofcare_id = ?
           AND ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL} AND ${ACTIVITY_COVERS_DAYS_SQL}
         LIMIT 1`,
        [userId, episodeOfCareId, endUtc, startUtc, day, day],
      ),
  });
}

/**
 * Null means that the role is no obstacle and the caller goes on to the assignments.
 */
async function roleRefusal(userId: string, episodeOfCareId: string | null): Promise<PermissionResult | null> {
  const { blocked, role } = await getSessionRoleBlock(userId, episodeOfCareId);
  return blocked ? refuse(`Session creation/editing is disabled for ${role}s by your agency.`) : null;
}

function refuse(reason: string): PermissionResult {
  return { allowed: false, reason };
}

/** Without the days: the fallback is the last answer for the user and learner, whatever days it was about. */
function keyOf(userId: string, episodeOfCareId: string | null): string {
  return `${userId}|${episodeOfCareId ?? ''}`;
}

/**
 * Asks the database and remembers the answer; on failure it gives the last known answer for the
 * key, or else the fallback. It doesn't reject when the question fails, so callers can't tell a
 * remembered answer from a fresh one except by the log.
 */
async function answer({ key, lastKnown, failureText, fallback, ask }: Question): Promise<boolean> {
  try {
    // Inside the try, so a database that fails to get ready is handled like a failed query.
    await databaseService.waitUntilReady();
    const result = await ask();
    // A false is remembered as well, and is repeated during a failure instead of the fallback.
    lastKnown.set(key, result);
    return result;
  } catch (error) {
    const known = lastKnown.get(key);
    const words = known === undefined ? fallback.words : 'last-known value';
    // A closed database is logged as information, other failures as errors.
    log[isDatabaseClosedError(error) ? 'info' : 'error'](`${failureText} (using ${words}):`, error);
    // Must be ?? and not ||: a known false would otherwise turn into the fallback's true.
    return known ?? fallback.answer;
  }
}

async function hasRow(sql: string, params: readonly string[]): Promise<boolean> {
  return (await databaseService.executeSql(sql, [...params])).length > 0;
}
