// Episodes of care, and the authorization that decides which programme a learner follows: its business unit chooses
// the code systems. One function picks that authorization, so that every screen of a session shows the same targets.
import { DIR_BUSINESS_UNIT_ID } from '../../config/clinicalIds';
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { idsEqual } from '../../shared/ids/idsEqual';
import { sqlQuote } from '../../shared/text/sqlText';
import { sqlUtcDateTimeExpr, toLocalDateOnly } from '../../shared/time/dates';
import { coversDaysSql, todayDateRange } from '../clinicalSql';

/** Days or moments; a bound that is missing limits nothing. */
export interface AuthorizationRange {
  start?: string | null;
  end?: string | null;
}

export interface AuthorizationChoice {
  learnerId: string;
  dateRange?: AuthorizationRange | null;
  episodeOfCareId?: string | null;
}

export interface AuthorizationSummary {
  startDate: string | null;
  endDate: string | null;
  payerName: string | null;
  memberId: string | null;
}

const COVERS_DAYS_SQL = coversDaysSql('a.kvtemr_periodstartdate', 'a.kvtemr_periodenddate');

/** The newest authorization `a` first. */
const NEWEST_AUTHORIZATION_SQL = `${sqlUtcDateTimeExpr('a.kvtemr_periodenddate')} DESC,
  ${sqlUtcDateTimeExpr('a.kvtemr_periodstartdate')} DESC, ${sqlUtcDateTimeExpr('a.createdon')} DESC, a.id DESC`;

/**
 * The episode of care in which a learner is treated now: the one whose authorization covers today, else the one with the
 * newest authorization. Every screen and writer asks this, also for a learner who came back after a while.
 */
export function currentEpisodeSql(learnerId: string): string {
  const today = sqlQuote(todayDateRange().start);
  return `(SELECT current.id FROM msemr_episodeofcare current
    LEFT JOIN kvtemr_authorization a ON a.kvtemr_episodeofcare_id = current.id
    WHERE current.msemr_patient_id = ${learnerId}
    ORDER BY a.id IS NOT NULL DESC,
      ${coversDaysSql('a.kvtemr_periodstartdate', 'a.kvtemr_periodenddate', today)} DESC,
      ${NEWEST_AUTHORIZATION_SQL}, current.CreatedAt DESC, current.id LIMIT 1)`;
}

export async function getEpisodeOfCareIdForPatient(
  learnerId: string,
  db: SqlRunner = databaseService,
): Promise<string | null> {
  const [episode] = await db.executeSql<{ id: string | null }>(`SELECT ${currentEpisodeSql('?')} AS id`, [
    learnerId,
  ]);
  return episode?.id ?? null;
}

export async function getEpisodeOfCareIdForAssignment(sessionId: string): Promise<string | null> {
  return (await readSessionCare(sessionId))?.episodeOfCareId || null;
}

/** The authorization that covers today, the one that lasts longest when there are several. */
export async function readCurrentAuthorization(
  episodeOfCareId: string,
): Promise<AuthorizationSummary | null> {
  const today = todayDateRange().start;
  const [summary] = await databaseService.executeSql<AuthorizationSummary>(
    `SELECT a.kvtemr_periodstartdate AS startDate, a.kvtemr_periodenddate AS endDate,
       NULLIF(trim(payer.name), '') AS payerName, NULLIF(trim(coverage.msemr_subscriberid), '') AS memberId
     FROM kvtemr_authorization a
     LEFT JOIN msemr_coverage coverage ON coverage.id = a.kvt_coverage_id
     LEFT JOIN kvtemr_insuranceplan plan ON plan.id = coverage.kvt_insuranceplan_id
     LEFT JOIN account payer ON payer.id = plan.kvtemr_ownedby_id
     WHERE a.kvtemr_episodeofcare_id = ?
       AND ${COVERS_DAYS_SQL}
     ORDER BY a.kvtemr_periodenddate DESC, a.kvtemr_periodstartdate DESC, a.CreatedAt DESC LIMIT 1`,
    [episodeOfCareId, today, today],
  );
  return summary ?? null;
}

/** Null without a business unit. */
export function subDomainUrlForBusinessUnit(businessUnitId: string | null | undefined): string | null {
  if (!businessUnitId) return null;
  return isDirUnit(businessUnitId) ? CODE_SYSTEM_URLS.DIR_SUB_DOMAINS : CODE_SYSTEM_URLS.ABA_SUB_DOMAINS;
}

export async function resolveSubDomainUrl(
  learnerId: string,
  dateRange?: AuthorizationRange | null,
  episodeOfCareId?: string | null,
): Promise<string> {
  const businessUnitId = await decidingBusinessUnit({ learnerId, dateRange, episodeOfCareId });
  return subDomainUrlForBusinessUnit(businessUnitId) ?? CODE_SYSTEM_URLS.ABA_SUB_DOMAINS;
}

export async function resolveGoalBankUrls(
  choice: AuthorizationChoice,
): Promise<{ domainUrl: string; subDomainUrl: string }> {
  return isDirUnit(await decidingBusinessUnit(choice))
    ? { domainUrl: CODE_SYSTEM_URLS.DIR_DOMAINS, subDomainUrl: CODE_SYSTEM_URLS.DIR_SUB_DOMAINS }
    : { domainUrl: CODE_SYSTEM_URLS.ABA_DOMAINS, subDomainUrl: CODE_SYSTEM_URLS.ABA_SUB_DOMAINS };
}

export async function isDirEpisodeOfCare(episodeOfCareId: string | null | undefined): Promise<boolean> {
  if (!episodeOfCareId) return false;
  const owners = await databaseService.executeSql<{ businessUnitId: string | null }>(
    `SELECT DISTINCT owningbusinessunit_id AS businessUnitId FROM kvtemr_authorization
     WHERE kvtemr_episodeofcare_id = ?`,
    [episodeOfCareId],
  );
  return owners.some(({ businessUnitId }) => isDirUnit(businessUnitId));
}

/** Told by the session's own authorization; when that has no business unit, by the learner's on that day. */
export async function isDirSession(sessionId: string): Promise<boolean> {
  const care = await readSessionCare(sessionId);
  if (!care) return false;
  if (care.businessUnitId) return isDirUnit(care.businessUnitId);
  if (!care.learnerId) return false;
  const day = toLocalDateOnly(care.startedOn);
  return isDirUnit(
    await decidingBusinessUnit({
      learnerId: care.learnerId,
      dateRange: day ? { start: day, end: day } : null,
      episodeOfCareId: care.episodeOfCareId,
    }),
  );
}

interface SessionCare {
  learnerId: string | null;
  episodeOfCareId: string | null;
  businessUnitId: string | null;
  startedOn: string | null;
}

async function readSessionCare(sessionId: string): Promise<SessionCare | undefined> {
  const [care] = await databaseService.executeSql<SessionCare>(
    `SELECT c.id AS learnerId, auth_p.owningbusinessunit_id AS businessUnitId, ea.kvt_periodstart AS startedOn,
       COALESCE(NULLIF(auth_p.kvtemr_episodeofcare_id, ''), cp_p.msemr_EpisodeOfCare_id) AS episodeOfCareId
     FROM kvt_encounterassignment ea ${PATIENT_JOINS} WHERE ea.id = ?`,
    [sessionId],
  );
  return care;
}

/** The owner of the authorization that covers the range, today without one; else of the newest. */
async function decidingBusinessUnit(choice: AuthorizationChoice): Promise<string | null> {
  const { learnerId, dateRange, episodeOfCareId } = choice;
  const range = dateRange?.start || dateRange?.end ? dateRange : todayDateRange();
  const [authorization] = await databaseService.executeSql<{ businessUnitId: string | null }>(
    `SELECT a.owningbusinessunit_id AS businessUnitId
     FROM msemr_episodeofcare eoc JOIN kvtemr_authorization a ON a.kvtemr_episodeofcare_id = eoc.id
     WHERE eoc.msemr_patient_id = ? ${episodeOfCareId ? 'AND eoc.id = ?' : ''}
     ORDER BY ${COVERS_DAYS_SQL} DESC, ${NEWEST_AUTHORIZATION_SQL} LIMIT 1`,
    [
      learnerId,
      ...(episodeOfCareId ? [episodeOfCareId] : []),
      toLocalDateOnly(range.start) || null,
      toLocalDateOnly(range.end) || null,
    ],
  );
  return authorization?.businessUnitId ?? null;
}

const isDirUnit = (businessUnitId: string | null): boolean => idsEqual(businessUnitId, DIR_BUSINESS_UNIT_ID);
