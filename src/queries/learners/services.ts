// The services that are authorized for a learner, and how much of each has been used in its current period: a day, a
// week, a month or the whole assignment. Canceled sessions and drafts use nothing, nor do those that the organisation has
// withdrawn.
import { addDays, addMonths, type Day, startOfMonth, startOfWeek } from 'date-fns';
import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { IN_ID_LIST, idList, inAnyCaseSql } from '../../database/base/idList';
import { ENCOUNTER_FROM } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { isDriveTimeProcedureCode } from '../../shared/sessions/driveTime';
import { isTrueLike } from '../../shared/text/lenientBoolean';
import { sqlLowerNotIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { parseStoredDay } from '../../shared/time/calendarDates';
import { parseUtcMs, sqlNormalizedDateTimeExpr } from '../../shared/time/dates';
import { ACTIVITY_COVERS_DAYS_SQL, coversDaysSql, isActiveOrNewSql, todayDateRange } from '../clinicalSql';
import { getWeekStartDay } from '../weekStartDay';
import { isTableMissing } from './learners';

export interface UsedServiceItem {
  periodStart: string;
  durationMinutes: number;
  providerName: string | null;
}

/**
 * Normally a planned activity with its authorization. From listAllServices it is a bare service
 * instead: id is then the id of the service itself, and there are no hours, dates or used minutes.
 */
export interface LearnerService {
  /** The planned activity. */
  id: string;
  name: string | null;
  serviceType: string;
  healthcareServiceId: string | null;
  telehealthAllowed: boolean;
  authServiceId: string | null;
  primaryPractitionerId: string | null;
  /** What the procedure is called; its id means nothing to people. */
  procedureCode: string | null;
  /** Null when none are set. */
  totalHours: number | null;
  frequency: string | null;
  startDate: string | null;
  endDate: string | null;
  authorizationEndDate: string | null;
  isDriveTime: boolean;
  /** Minutes in the period of the frequency that holds the day. */
  usedMinutesToday: number;
  /**
   * The sessions behind usedMinutesToday, oldest first. Also empty when they could not be read.
   */
  usedItems: UsedServiceItem[];
}

export interface ServiceUtilizationRow {
  activityId: string;
  name: string;
  amountOfHours: number | null;
  frequency: string | null;
  startDate: string | null;
  endDate: string | null;
  usedMinutes: number;
}

/**
 * What periodOf needs to know of an activity. The rows of both queries fit it because they use
 * these names as column aliases, so renaming an alias there breaks the periods.
 */
interface Assignment {
  id: string;
  frequency: string | null;
  startDate: string | null;
  endDate: string | null;
}

/**
 * The activity id is only there to share the sessions out among the assignments; it is taken off
 * before they are returned.
 */
interface ActivitySession extends UsedServiceItem {
  activityId: string;
}

/** The latest moment that a date can hold. */
const LAST_DATE_MS = 8.64e15;

const log = logger.child('services');

/**
 * The activity's own date wins over that of the authorized service, and an empty string counts as
 * no date. Both expressions need the aliases cpa and aus in the query.
 */
const START = "COALESCE(NULLIF(cpa.msemr_activitystartdate, ''), aus.kvtemr_activitystartdate)";
const END = "COALESCE(NULLIF(cpa.msemr_activityenddate, ''), aus.kvtemr_activityenddate)";

/** Over the activity `cpa`. Takes the practitioner's id. */
export const PERFORMS_SQL = `EXISTS (SELECT 1 FROM msemr_careplanactivityperformer performer
  LEFT JOIN msemr_practitionerrole role ON role.id = performer.kvtemr_ActivityPerformerPractitionerRole_id
  WHERE performer.msemr_activity_id = cpa.id AND lower(COALESCE(
    NULLIF(performer.msemr_performertypepractitioner_id, ''), role.msemr_practitioner_id)) = lower(?))`;

/**
 * A session without a status counts as used: its null is turned into an empty string first,
 * because a comparison with NULL is never true in SQL and would drop the row.
 */
const COUNTS_AS_USED_SQL = sqlLowerNotIn(
  "COALESCE(ea.statuscode, '')",
  withOptionSetCodes(SESSION_STATUS_CODES, ['Canceled', 'Draft', 'Inactive', 'PendingDelete']),
);

/** What the practitioner may be scheduled for on a day. */
export async function getServicesByLearnerAndDate(
  episodeOfCareId: string,
  day: string,
  practitionerId: string | null | undefined,
): Promise<LearnerService[]> {
  // Stands before the try, so that without a practitioner the list is empty even on a device where
  // a missing table would otherwise bring up all services.
  if (!practitionerId) return [];
  try {
    // The parameters follow the placeholders in the text: the episode, the practitioner for
    // PERFORMS_SQL, then the day twice for coversDaysSql. The id of the procedure code is read
    // only to recognize drive time and doesn't reach the caller.
    const rows = await databaseService.executeSql<LearnerService & { procedureCodeId: string | null }>(
      `SELECT cpa.id, hs.msemr_name AS name, COALESCE(hs.kvt_servicetype, '') AS serviceType,
         hs.id AS healthcareServiceId, aus.kvt_telehealthallowed AS telehealthAllowed, aus.id AS authServiceId,
         cpa.kvtemr_practitioner_id AS primaryPractitionerId, ipb.kvt_procedurecode_id AS procedureCodeId,
         COALESCE(NULLIF(procedure.msemr_code, ''), procedure.msemr_name) AS procedureCode,
         cpa.kvt_amountofhours AS totalHours, cpa.kvt_frequency AS frequency, ${START} AS startDate,
         ${END} AS endDate, auth.kvtemr_periodenddate AS authorizationEndDate
       FROM msemr_careplan cp
       JOIN msemr_careplanactivity cpa ON cpa.msemr_careplan_id = cp.id
       JOIN kvtemr_authorizationservice aus ON aus.id = cpa.kvt_authorizationservice_id
       JOIN kvt_insuranceplanbenefit ipb ON ipb.id = aus.kvt_servicecode_id
       JOIN msemr_healthcareservice hs ON hs.id = ipb.kvt_service_id
       LEFT JOIN kvtemr_authorization auth ON auth.id = aus.kvtemr_authorization_id
       LEFT JOIN msemr_codeableconcept procedure ON procedure.id = ipb.kvt_procedurecode_id
       WHERE cp.msemr_EpisodeOfCare_id = ? AND ${PERFORMS_SQL} AND ${isActiveOrNewSql('cpa')}
         AND ${coversDaysSql(START, END)}
       ORDER BY hs.msemr_name COLLATE NOCASE, cpa.id`,
      [episodeOfCareId, practitionerId, day, day],
    );
    // Handles its own failures. If the sessions can't be read, the services still come back with
    // zero minutes, and the catch below isn't reached.
    const used = await readUsedItems(rows, day);
    return rows.map(({ procedureCodeId, ...row }) => {
      const usedItems = used.get(row.id) ?? [];
      return {
        ...row,
        telehealthAllowed: isTrueLike(row.telehealthAllowed),
        isDriveTime: isDriveTimeProcedureCode(procedureCodeId),
        usedMinutesToday: sumMinutes(usedItems),
        usedItems,
      };
    });
  } catch (error) {
    // Only a missing table leads to the unfiltered list; other errors go to the caller.
    if (isTableMissing(error)) return listAllServices();
    throw error;
  }
}

/** The services of a learner that run today. */
export async function getServiceUtilizationForPatient(learnerId: string): Promise<ServiceUtilizationRow[]> {
  const today = todayDateRange().start;
  // Unlike the query above, this one asks for no practitioner, keeps activities that have no
  // authorization, and looks at the activity's own dates only, both of which must be filled. The
  // name is that of the service, else the service type of one of the activity's sessions, else
  // "Service". The id is selected twice: sessionsInPeriod wants it as id, the caller as
  // activityId.
  const rows = await databaseService.executeSql<Omit<ServiceUtilizationRow, 'usedMinutes'> & { id: string }>(
    `SELECT cpa.id, cpa.id AS activityId, cpa.kvt_amountofhours AS amountOfHours,
       cpa.kvt_frequency AS frequency, cpa.msemr_activitystartdate AS startDate,
       cpa.msemr_activityenddate AS endDate,
       COALESCE(NULLIF(hs.msemr_name, ''), (SELECT hs_session.kvt_servicetype FROM kvt_encounterassignment ea
         JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
         JOIN msemr_healthcareservice hs_session ON hs_session.id = e.kvt_form_service_id
         WHERE ea.kvt_careplanactivity_id = cpa.id AND hs_session.kvt_servicetype <> '' LIMIT 1),
         'Service') AS name
     FROM msemr_episodeofcare eoc
     JOIN msemr_careplan cp ON cp.msemr_EpisodeOfCare_id = eoc.id
     JOIN msemr_careplanactivity cpa ON cpa.msemr_careplan_id = cp.id
     LEFT JOIN kvtemr_authorizationservice aus ON aus.id = cpa.kvt_authorizationservice_id
     LEFT JOIN kvt_insuranceplanbenefit ipb ON ipb.id = aus.kvt_servicecode_id
     LEFT JOIN msemr_healthcareservice hs ON hs.id = ipb.kvt_service_id
     WHERE eoc.msemr_patient_id = ? AND cpa.msemr_activitystartdate <> '' AND cpa.msemr_activityenddate <> ''
       AND ${ACTIVITY_COVERS_DAYS_SQL}
     ORDER BY name COLLATE NOCASE, cpa.id`,
    [learnerId, today, today],
  );
  // Called directly and not through readUsedItems: here the minutes are the point of the result,
  // so a failure rejects instead of showing zero.
  const used = await sessionsInPeriod(rows, today);
  return rows.map(({ id, ...row }) => ({ ...row, usedMinutes: sumMinutes(used.get(id) ?? []) }));
}

/** A form without the sums is better than none. */
async function readUsedItems(
  assignments: readonly Assignment[],
  day: string,
): Promise<Map<string, UsedServiceItem[]>> {
  try {
    // The await matters: a promise returned without it would reject outside this try, and the
    // catch would never run.
    return await sessionsInPeriod(assignments, day);
  } catch (error) {
    log.warn('the used minutes of the services could not be read', error);
    return new Map();
  }
}

/** By assignment: its sessions in the period that holds the day, oldest first. */
async function sessionsInPeriod(
  assignments: readonly Assignment[],
  day: string,
): Promise<Map<string, UsedServiceItem[]>> {
  const weekStartsOn = await getWeekStartDay();
  // Reads the sessions of all assignments at once, whatever their date, since each assignment has
  // a period of its own. The periods are applied afterwards in local time. A session with no
  // duration, or a duration of zero, is left out.
  const sessions = await databaseService.executeSql<ActivitySession>(
    `SELECT ea.kvt_careplanactivity_id AS activityId, ea.kvt_periodstart AS periodStart,
       ea.kvt_duration AS durationMinutes, provider.fullname AS providerName
     ${ENCOUNTER_FROM}
     LEFT JOIN contact provider ON provider.id ${inAnyCaseSql('ea.kvt_encounterpractitioner_id')}
     WHERE ea.kvt_careplanactivity_id ${IN_ID_LIST} AND ea.kvt_duration > 0 AND ${COUNTS_AS_USED_SQL}
     ORDER BY ${sqlNormalizedDateTimeExpr('ea.kvt_periodstart')}, ea.id`,
    [idList(assignments.map(({ id }) => id))],
  );
  return new Map(
    assignments.map((assignment) => {
      const [from, until] = periodOf(assignment, parseStoredDay(day), weekStartsOn);
      const items = sessions
        .filter(({ activityId, periodStart }) => {
          // A session belongs to the period in which it starts, and with its whole duration: one
          // from 23:30 to 00:30 counts 60 minutes on the first day and none on the second.
          const start = parseUtcMs(periodStart);
          return activityId === assignment.id && start >= from.getTime() && start < until.getTime();
        })
        .map(({ activityId: _activityId, ...item }) => item);
      // Every assignment gets an entry, with an empty list if nothing was used.
      return [assignment.id, items];
    }),
  );
}

/** In local days, the second date being the first that no longer belongs to it. */
function periodOf({ frequency, startDate, endDate }: Assignment, day: Date, weekStartsOn: Day): [Date, Date] {
  switch (frequency) {
    case 'HoursPerDay':
      return [day, addDays(day, 1)];
    case 'HoursPerWeek': {
      // With weeks that start on Monday (1), Wednesday 2026-03-04 gives 2 March up to, but not
      // including, 9 March; with Sunday (0) it gives 1 March to 8 March. addDays counts calendar
      // days, so the end stays at local midnight when the clocks change.
      const start = startOfWeek(day, { weekStartsOn });
      return [start, addDays(start, 7)];
    }
    case 'HoursPerMonth':
      return [startOfMonth(day), addMonths(startOfMonth(day), 1)];
    default:
      // Any other frequency, null included, covers the whole assignment. The end date is itself
      // still included, hence the extra day: 2026-03-31 ends at midnight of 1 April. A missing
      // start reaches back to 1970, a missing end as far as a date can go.
      return [
        startDate ? parseStoredDay(startDate) : new Date(0),
        endDate ? addDays(parseStoredDay(endDate), 1) : new Date(LAST_DATE_MS),
      ];
  }
}

/**
 * The fallback for a device without the tables of the authorizations: every service, for whichever
 * learner, practitioner or day. The fixed values make the rows fit LearnerService and claim no
 * limit and no use.
 */
async function listAllServices(): Promise<LearnerService[]> {
  const rows = await databaseService.executeSql<{ id: string; name: string | null; serviceType: string }>(
    `SELECT id, msemr_name AS name, COALESCE(kvt_servicetype, '') AS serviceType FROM msemr_healthcareservice
     ORDER BY msemr_name COLLATE NOCASE, id`,
  );
  return rows.map((row) => ({
    ...row,
    healthcareServiceId: row.id,
    telehealthAllowed: false,
    authServiceId: null,
    primaryPractitionerId: null,
    procedureCode: null,
    totalHours: null,
    frequency: null,
    startDate: null,
    endDate: null,
    authorizationEndDate: null,
    isDriveTime: false,
    usedMinutesToday: 0,
    usedItems: [],
  }));
}

const sumMinutes = (items: readonly UsedServiceItem[]): number =>
  items.reduce((sum, { durationMinutes }) => sum + durationMinutes, 0);
