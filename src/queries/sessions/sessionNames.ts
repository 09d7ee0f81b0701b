// The names that lists of many sessions show: reading whole rows for them takes ten times as much.
import { IN_ID_LIST, idList, inAnyCaseSql } from '../../database/base/idList';
import { ENCOUNTER_FROM, HS_SVC_JOIN, PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';

export interface SessionNames {
  readonly patientName: string | null;
  readonly providerName: string | null;
  readonly serviceName: string | null;
}

/** By session id in lower case; a session whose learner isn't on this device is missing. */
export async function readSessionNames(sessionIds: readonly string[]): Promise<Map<string, SessionNames>> {
  if (sessionIds.length === 0) return new Map();
  // The platform and the rows may differ in the letter case of an id.
  const ids = new Set(sessionIds.flatMap((id) => [id, id.toLowerCase(), id.toUpperCase()]));
  const rows = await databaseService.executeSql<SessionNames & { id: string }>(
    `SELECT ea.id, c.fullname AS patientName, pr.fullname AS providerName, hs_svc.msemr_name AS serviceName
     ${ENCOUNTER_FROM} ${PATIENT_JOINS} LEFT JOIN contact pr ON pr.id ${inAnyCaseSql('ea.kvt_encounterpractitioner_id')}
     ${HS_SVC_JOIN} WHERE c.id IS NOT NULL AND ea.id ${IN_ID_LIST}`,
    [idList(ids)],
  );
  return new Map(rows.map(({ id, ...names }) => [id.toLowerCase(), names]));
}
