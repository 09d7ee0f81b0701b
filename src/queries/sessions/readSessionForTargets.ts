// What a session says about the targets that belong to it: whose they are, at which time, and by which programme.

import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';
import { presentTime } from '../../ground/platform/serverClock';
import { optionLabel } from '../../shared/text/optionLabels';
import { parseUtcMs } from '../../shared/time/dates';

export interface SessionForTargets {
  id: string;
  patientId: string | null;
  providerId: string | null;
  startedOn: string | null;
  /** The present while the session runs beyond its end. */
  endedOn: string | null;
  /** Of the session's own authorization. */
  businessUnitId: string | null;
  /** Also of one that has ended. */
  hasStarted: boolean;
}

const STATUSES_BEFORE_START: readonly (string | undefined)[] = ['Scheduled', 'Draft', 'Canceled'];

export async function readSessionForTargets(
  encounterAssignmentId: string,
): Promise<SessionForTargets | undefined> {
  const [session] = await databaseService.executeSql<SessionForTargets & { status: string | null }>(
    `SELECT ea.id, COALESCE(eoc_p.msemr_patient_id, cp_p.msemr_patientidentifier_id) AS patientId,
       ea.kvt_encounterpractitioner_id AS providerId, ea.kvt_periodstart AS startedOn,
       ea.kvt_periodend AS endedOn, auth_p.owningbusinessunit_id AS businessUnitId,
       COALESCE(ea.kvt_actualperiodstart, '') <> '' AS hasStarted, ea.statuscode AS status
     FROM kvt_encounterassignment ea ${PATIENT_JOINS} WHERE ea.id = ?`,
    [encounterAssignmentId],
  );
  if (!session) return undefined;
  const { status, ...facts } = session;
  const label = optionLabel(status, SESSION_STATUS_CODES) ?? 'Scheduled';
  const now = presentTime();
  const isLate = label === 'InProgress' && parseUtcMs(session.endedOn) < now.getTime();
  return {
    ...facts,
    endedOn: isLate ? now.toISOString() : session.endedOn,
    hasStarted: Boolean(session.hasStarted) || !STATUSES_BEFORE_START.includes(label),
  };
}
