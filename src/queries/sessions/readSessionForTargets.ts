// What a session says about the targets that belong to it: whose they are, at which time, and by which programme.

import { PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';

export interface SessionForTargets {
  id: string;
  patientId: string | null;
  providerId: string | null;
  startedOn: string | null;
  endedOn: string | null;
  /** Of the session's own authorization. */
  businessUnitId: string | null;
}

export async function readSessionForTargets(
  encounterAssignmentId: string,
): Promise<SessionForTargets | undefined> {
  const [session] = await databaseService.executeSql<SessionForTargets>(
    `SELECT ea.id, COALESCE(eoc_p.msemr_patient_id, cp_p.msemr_patientidentifier_id) AS patientId,
       ea.kvt_encounterpractitioner_id AS providerId, ea.kvt_periodstart AS startedOn,
       ea.kvt_periodend AS endedOn, auth_p.owningbusinessunit_id AS businessUnitId
     FROM kvt_encounterassignment ea ${PATIENT_JOINS} WHERE ea.id = ?`,
    [encounterAssignmentId],
  );
  return session;
}
