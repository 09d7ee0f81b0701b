// The one query behind every list of sessions, the calendar and the agenda too. Callers append conditions; those for a period
// also order the list. What lists show of a session is read here, and `toSession` hands it on.
import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { inAnyCaseSql } from '../../database/base/idList';
import { ENCOUNTER_FROM, HS_SVC_JOIN, PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr } from '../../shared/time/dates';
import { locationDescriptionSql } from '../learners/locations';
import { SERVICE_CHAIN_GAP_SQL, type ServiceChainGap } from './serviceChainGapSql';

type Stored = string | number | null;
type StoredText = string | null;

export interface SessionListRow {
  id: string;
  startDate: StoredText;
  endDate: StoredText;
  assignmentStatus: Stored;
  validationStatus: Stored;
  cancellationReason: StoredText;
  declinedReason: StoredText;
  submittedOn: StoredText;
  isTelecare: unknown;
  patientId: StoredText;
  episodeOfCareId: StoredText;
  patientName: StoredText;
  patientFirstName: StoredText;
  patientLastName: StoredText;
  providerName: StoredText;
  providerFirstName: StoredText;
  practitionerId: StoredText;
  locationName: StoredText;
  locationUnavailable: number;
  locationStreet: StoredText;
  locationCity: StoredText;
  locationState: StoredText;
  locationPostalCode: StoredText;
  serviceName: StoredText;
  serviceType: Stored;
  serviceChainGap: ServiceChainGap | null;
  telehealthAllowed: unknown;
  actualStartTime: StoredText;
  actualEndTime: StoredText;
  startLatitude: number | null;
  draftHasLocalData: number;
}

export const SUBMITTED_STATUSES = withOptionSetCodes(SESSION_STATUS_CODES, ['Submitted']);
const DRAFT_STATUSES = withOptionSetCodes(SESSION_STATUS_CODES, ['Draft']);

/** Over the session `ea`: it was started on some device, or this device has data of it. */
export const HAS_LOCAL_DATA_SQL = `(COALESCE(ea.kvt_actualperiodstart, '') <> ''
  OR EXISTS (SELECT 1 FROM msemr_observation o WHERE o.kvt_encounterservice_id = ea.id))`;
export const IS_DRAFT_SQL = sqlLowerIn('ea.statuscode', DRAFT_STATUSES);

/** A submitted session without a verdict has passed. */
const VALIDATION_STATUS_SQL = `COALESCE(NULLIF(TRIM(ea.kvt_validationstatus), ''),
  CASE WHEN ${sqlLowerIn('ea.statuscode', SUBMITTED_STATUSES)} THEN 'Passed' END)`;

export const SESSION_LIST_SQL = `
  SELECT ea.id, ea.kvt_periodstart AS startDate, ea.kvt_periodend AS endDate, ea.statuscode AS assignmentStatus,
    ${VALIDATION_STATUS_SQL} AS validationStatus, ea.kvt_cancellationreason AS cancellationReason,
    ea.kvt_form_reasondenied AS declinedReason, ea.kvt_submittedon AS submittedOn,
    ea.kvt_bcbasupervisionviatelehealth AS isTelecare, c.id AS patientId, eoc_p.id AS episodeOfCareId,
    c.fullname AS patientName, c.firstname AS patientFirstName, c.lastname AS patientLastName,
    pr.fullname AS providerName, pr.firstname AS providerFirstName,
    ea.kvt_encounterpractitioner_id AS practitionerId, ${locationDescriptionSql('l')} AS locationName,
    (TRIM(COALESCE(e.kvt_location_id, '')) <> '' AND l.id IS NULL) AS locationUnavailable,
    l.msemr_addressline1 AS locationStreet, l.msemr_addresscity AS locationCity,
    l.msemr_addressstate AS locationState, l.msemr_addresspostalcode AS locationPostalCode,
    hs_svc.msemr_name AS serviceName, hs_svc.kvt_servicetype AS serviceType,
    ${SERVICE_CHAIN_GAP_SQL} AS serviceChainGap, aus.kvt_telehealthallowed AS telehealthAllowed,
    ea.kvt_actualperiodstart AS actualStartTime, ea.kvt_actualperiodend AS actualEndTime,
    ea.kvt_startlatitude AS startLatitude,
    CASE WHEN ${IS_DRAFT_SQL} THEN ${HAS_LOCAL_DATA_SQL} ELSE 0 END AS draftHasLocalData
  ${ENCOUNTER_FROM} ${PATIENT_JOINS}
  LEFT JOIN msemr_location l ON l.id = e.kvt_location_id
  LEFT JOIN contact pr ON pr.id ${inAnyCaseSql('ea.kvt_encounterpractitioner_id')} ${HS_SVC_JOIN}
  WHERE c.id IS NOT NULL`;

/**
 * A session belongs to the period in which it starts, also when it ends after midnight. The first two of the four values
 * let an index serve; see `sqlDayRangeParams`.
 */
export const PERIOD_CONDITIONS_SQL = ` AND ea.kvt_periodstart >= ? AND ea.kvt_periodstart < ?
  AND ${sqlNormalizedDateTimeExpr('ea.kvt_periodstart')} >= ?
  AND ${sqlNormalizedDateTimeExpr('ea.kvt_periodstart')} < ? AND COALESCE(ea.kvt_periodend, '') <> ''`;

/** Sessions of a period, the earliest first. */
export const PERIOD_RANGE_SQL = `${PERIOD_CONDITIONS_SQL}
  ORDER BY ${sqlNormalizedDateTimeExpr('ea.kvt_periodstart')}`;

/** One practitioner's sessions. */
export const OF_PRACTITIONER_SQL = ' AND lower(ea.kvt_encounterpractitioner_id) = lower(?)';
