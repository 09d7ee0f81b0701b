// The row of a session. What the user did is written with its queue entry; what the server already knows is written
// to this device alone.
import { SESSION_SERVICE_TYPE_CODES } from '../../config/optionSets';
import { HS_SVC_JOIN, PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import type { FieldsOf } from '../../database/tables/schema/TABLES';
import { logger } from '../../ground/logger/logger';
import { idsEqual } from '../../shared/ids/idsEqual';
import { isTrueLike } from '../../shared/text/lenientBoolean';
import { sqlCaseMap } from '../../shared/text/sqlText';
import { toIsoUtc } from '../../shared/time/dates';
import { locationDescriptionSql } from '../learners/locations';
import { changeAndSend, type QueuedWriter, updateFields } from '../queuedWrites';
import { signedInUserId } from '../signedInUser';

/**
 * One stored session row, with its columns renamed. Times, coordinates and codes come as the table
 * holds them; only `isTelecare` is converted on the way out.
 */
export interface EncounterAssignment {
  id: string;
  periodStart: string | null;
  periodEnd: string | null;
  scheduledPeriodStart: string | null;
  scheduledPeriodEnd: string | null;
  actualPeriodStart: string | null;
  actualPeriodEnd: string | null;
  duration: number | null;
  statuscode: string | null;
  validationStatus: string | null;
  startLatitude: number | null;
  startLongitude: number | null;
  endLatitude: number | null;
  endLongitude: number | null;
  isTelecare: boolean;
  serviceType: string | null;
}

/**
 * A field is null for an empty stored text as well as for a missing one, so a caller needs only
 * the one test.
 */
export interface AssignmentStatus {
  statuscode: string | null;
  validationStatus: string | null;
  cancellationReason: string | null;
  submittedOn: string | null;
  declinedReason: string | null;
}

/**
 * `patientId` and `patientName` are never null: without a patient they are an empty string and
 * 'Unknown'. The other texts may be null.
 */
export interface SessionForEdit {
  patientId: string;
  patientName: string;
  patientFirstName: string | null;
  patientLastName: string | null;
  locationId: string | null;
  locationName: string | null;
  serviceId: string | null;
  serviceName: string | null;
  serviceType: string | null;
  episodeOfCareId: string | null;
  carePlanActivityId: string | null;
  startDate: string | null;
  endDate: string | null;
  isTelecare: boolean;
}

/**
 * The values false and null also stand for a session that isn't on this device and for a failed
 * read, so they don't prove that nothing is stored.
 */
export interface SessionEditMetadata {
  wasScheduledAgainstAuthorization: boolean;
  /** Minutes */
  originalDuration: number | null;
  authStartDate: string | null;
  authEndDate: string | null;
  hasEpisodeOfCare: boolean;
}

/**
 * The table name is put into the SQL text itself, while session ids are always bound as
 * parameters.
 */
const SESSIONS = 'kvt_encounterassignment';

const log = logger.child('sessions');

// --- Reads ----------------------------------------------------------------------------------------

export async function getAssignmentById(sessionId: string): Promise<EncounterAssignment | null> {
  // The telecare column is typed as unknown because its stored form isn't relied on; it becomes a
  // boolean below.
  const [session] = await databaseService.executeSql<
    Omit<EncounterAssignment, 'isTelecare'> & { telecare: unknown }
  >(
    `SELECT id, kvt_periodstart AS periodStart, kvt_periodend AS periodEnd,
       kvt_scheduledperiodstart AS scheduledPeriodStart, kvt_scheduledperiodend AS scheduledPeriodEnd,
       kvt_actualperiodstart AS actualPeriodStart, kvt_actualperiodend AS actualPeriodEnd,
       kvt_duration AS duration, statuscode, kvt_validationstatus AS validationStatus,
       kvt_startlatitude AS startLatitude, kvt_startlongitude AS startLongitude,
       kvt_endlatitude AS endLatitude, kvt_endlongitude AS endLongitude,
       kvt_servicetype AS serviceType, kvt_bcbasupervisionviatelehealth AS telecare
     FROM ${SESSIONS} WHERE id = ?`,
    [sessionId],
  );
  if (!session) return null;
  // The raw column is taken off first, so that the result carries only the converted flag.
  const { telecare, ...fields } = session;
  return { ...fields, isTelecare: isTrueLike(telecare) };
}

/** Somebody else has the session, as when the office has given it to a colleague. */
export async function hasOtherProvider(sessionId: string): Promise<boolean> {
  const userId = signedInUserId();
  const [session] = await databaseService.executeSql<{ providerId: string | null }>(
    `SELECT kvt_encounterpractitioner_id AS providerId FROM ${SESSIONS} WHERE id = ?`,
    [sessionId],
  );
  // Both ids must be known before they are compared. With nobody signed in, no such session or no
  // provider stored, the answer is false, not "somebody else".
  return Boolean(userId && session?.providerId) && !idsEqual(session?.providerId, userId);
}

/** Null when the session is not on this device. */
export async function getAssignmentIdById(sessionId: string): Promise<string | null> {
  const [session] = await databaseService.executeSql<{ id: string }>(
    `SELECT id FROM ${SESSIONS} WHERE id = ?`,
    [sessionId],
  );
  // This is the id as the row has it, not the argument handed back.
  return session?.id ?? null;
}

export async function getAssignmentStatusForEncounter(sessionId: string): Promise<AssignmentStatus | null> {
  // The cast makes a numeric status code a text, so that 1 is returned as '1', as the type
  // promises. NULLIF then turns empty texts into null.
  const [status] = await databaseService.executeSql<AssignmentStatus>(
    `SELECT NULLIF(CAST(statuscode AS TEXT), '') AS statuscode, NULLIF(kvt_validationstatus, '') AS validationStatus,
       NULLIF(kvt_cancellationreason, '') AS cancellationReason, NULLIF(kvt_submittedon, '') AS submittedOn,
       NULLIF(kvt_form_reasondenied, '') AS declinedReason
     FROM ${SESSIONS} WHERE id = ?`,
    [sessionId],
  );
  return status ?? null;
}

/** What the form shows of a stored session; null also when the read fails. */
export async function getSessionForEdit(sessionId: string): Promise<SessionForEdit | null> {
  try {
    // The left joins to the encounter and the location keep the session in the result when either
    // is missing; their fields are then null. The episode of care comes from `auth_p`, and from
    // `cp_p` only where that is NULL.
    const [session] = await databaseService.executeSql<SessionForEdit>(
      `SELECT COALESCE(c.id, '') AS patientId, COALESCE(NULLIF(c.fullname, ''), 'Unknown') AS patientName,
         c.firstname AS patientFirstName, c.lastname AS patientLastName, e.kvt_location_id AS locationId,
         ${locationDescriptionSql('l')} AS locationName, e.kvt_form_service_id AS serviceId,
         hs_svc.msemr_name AS serviceName, hs_svc.kvt_servicetype AS serviceType,
         COALESCE(auth_p.kvtemr_episodeofcare_id, cp_p.msemr_EpisodeOfCare_id) AS episodeOfCareId,
         ea.kvt_careplanactivity_id AS carePlanActivityId, ea.kvt_periodstart AS startDate,
         ea.kvt_periodend AS endDate, ea.kvt_bcbasupervisionviatelehealth AS isTelecare
       FROM ${SESSIONS} ea LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
       LEFT JOIN msemr_location l ON l.id = e.kvt_location_id ${PATIENT_JOINS} ${HS_SVC_JOIN}
       WHERE ea.id = ?`,
      [sessionId],
    );
    // A session that isn't here gives null without a log entry; only a failed read leaves a
    // warning.
    if (!session) return null;
    // The row is spread first, so that the converted values replace the raw ones. The row type
    // already calls `isTelecare` a boolean, but until `isTrueLike` has run it is whatever the
    // column held.
    return {
      ...session,
      startDate: toIsoUtc(session.startDate) ?? null,
      endDate: toIsoUtc(session.endDate) ?? null,
      isTelecare: isTrueLike(session.isTelecare),
    };
  } catch (error) {
    log.warn('getSessionForEdit failed', error);
    return null;
  }
}

/**
 * Always gives an object. A missing row and a failed read both fall through to the defaults at the
 * end, and only the failure is logged.
 */
export async function getSessionEditMetadata(sessionId: string): Promise<SessionEditMetadata> {
  try {
    // The aliases `aus_p`, `auth_p` and `cp_p` are defined in the shared `PATIENT_JOINS` fragment,
    // so renaming them there breaks this query.
    const [row] = await databaseService.executeSql<
      Omit<SessionEditMetadata, 'wasScheduledAgainstAuthorization' | 'hasEpisodeOfCare'> & {
        serviceType: string | null;
        episodeOfCareId: string | null;
      }
    >(
      `SELECT ${sqlCaseMap('ea.kvt_servicetype', SESSION_SERVICE_TYPE_CODES)} AS serviceType,
         ea.kvt_duration AS originalDuration, aus_p.kvtemr_activitystartdate AS authStartDate,
         aus_p.kvtemr_activityenddate AS authEndDate,
         COALESCE(auth_p.kvtemr_episodeofcare_id, cp_p.msemr_EpisodeOfCare_id) AS episodeOfCareId
       FROM ${SESSIONS} ea ${PATIENT_JOINS} WHERE ea.id = ?`,
      [sessionId],
    );
    if (row) {
      // These two columns serve only to work out the flags and are kept out of the result. A null
      // or empty episode id gives `hasEpisodeOfCare` false.
      const { serviceType, episodeOfCareId, ...metadata } = row;
      return {
        ...metadata,
        wasScheduledAgainstAuthorization: serviceType === 'Service',
        hasEpisodeOfCare: Boolean(episodeOfCareId),
      };
    }
  } catch (error) {
    log.warn('getSessionEditMetadata failed', error);
  }
  return {
    wasScheduledAgainstAuthorization: false,
    originalDuration: null,
    authStartDate: null,
    authEndDate: null,
    hasEpisodeOfCare: false,
  };
}

/**
 * Bound to the same table that `SESSIONS` names; the queued and the local session writes below
 * both take their fields in this shape.
 */
export type SessionFields = FieldsOf<'kvt_encounterassignment'>;

// --- Writes ---------------------------------------------------------------------------------------

/**
 * For what follows from the session as it stands: a sync may bring other times at any moment, and those that were read
 * before would be mixed with them. Gives what was decided; with null nothing is written. `write`: `inTransaction` for what
 * isn't to be sent by itself.
 */
export function rewriteSession<Decision extends { readonly fields: SessionFields }>(
  sessionId: string,
  decide: (
    session: EncounterAssignment | null,
    tx: QueuedWriter,
  ) => Decision | null | Promise<Decision | null>,
  write = changeAndSend,
): Promise<Decision | null> {
  // The session is read inside the write callback, so `decide` works on the row as it is then, not
  // on a copy the caller read earlier. Whatever `decide` writes through `tx` comes before the
  // update of the session's own fields. If it throws, that update isn't reached.
  return write(async (tx) => {
    // `decide` gets null for a session that isn't on this device and has to return null itself if
    // nothing should be written: the update below asks only whether there is a decision.
    const decision = await decide(await getAssignmentById(sessionId), tx);
    if (decision) await updateFields(tx, SESSIONS, sessionId, decision.fields);
    return decision;
  });
}

/** For what the server already holds: nothing is queued. */
export function updateEncounterAssignmentLocalOnly(
  sessionId: string,
  fields: SessionFields,
  db?: SqlRunner,
): Promise<void> {
  // `db` is handed on as it came, also when undefined, which leaves the choice of a default runner
  // to `updateRecordFields`.
  return databaseService.updateRecordFields(SESSIONS, sessionId, fields, { coerceBooleans: true, db });
}

/** For what the server already holds: nothing is queued. */
export function updateEncounterLocalOnly(
  encounterId: string,
  fields: FieldsOf<'msemr_encounter'>,
  db?: SqlRunner,
): Promise<void> {
  // The row is found by the encounter's own id, which is not the id of the session that refers to
  // it.
  return databaseService.updateRecordFields('msemr_encounter', encounterId, fields, {
    coerceBooleans: true,
    db,
  });
}
