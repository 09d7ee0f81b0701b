// The rows that lead from a session to its learner. A session without a complete chain is in no list.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { PATIENT_JOINS } from '../../../database/base/sessionSqlFragments';
import { databaseService } from '../../../database/databaseService';
import type { TableName } from '../../../database/tables/schema/TABLES';

interface ChainTable {
  readonly table: TableName;
  /** Each column with the table that it leads to. */
  readonly links: Readonly<Record<string, TableName>>;
}

/** A table stands after every table that leads to it. */
export const PATIENT_CHAIN_TABLES: readonly ChainTable[] = [
  {
    table: 'kvt_encounterassignment',
    links: {
      kvt_authorizationservice_id: 'kvtemr_authorizationservice',
      kvt_careplanactivity_id: 'msemr_careplanactivity',
    },
  },
  { table: 'kvtemr_authorizationservice', links: { kvtemr_authorization_id: 'kvtemr_authorization' } },
  { table: 'kvtemr_authorization', links: { kvtemr_episodeofcare_id: 'msemr_episodeofcare' } },
  { table: 'msemr_episodeofcare', links: { msemr_patient_id: 'contact' } },
  { table: 'msemr_careplanactivity', links: { msemr_careplan_id: 'msemr_careplan' } },
  { table: 'msemr_careplan', links: { msemr_patientidentifier_id: 'contact' } },
  { table: 'contact', links: {} },
];

/** The session `ea`, its encounter `e` when there is one, and the aliases of the chain. */
export const CHAIN_FROM_SQL = `FROM kvt_encounterassignment ea
  LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id ${PATIENT_JOINS}`;

const isMissing = (column: string, joined: string) =>
  `(COALESCE(${column}, '') <> '' AND ${joined}.id IS NULL)`;

/** Some link of the chain names a row that this device doesn't have. */
export const MISSING_CHAIN_ROW_SQL = `(${[
  isMissing('ea.kvt_authorizationservice_id', 'aus_p'),
  isMissing('aus_p.kvtemr_authorization_id', 'auth_p'),
  isMissing('auth_p.kvtemr_episodeofcare_id', 'eoc_p'),
  isMissing('ea.kvt_careplanactivity_id', 'cpa_p'),
  isMissing('cpa_p.msemr_careplan_id', 'cp_p'),
  isMissing('COALESCE(eoc_p.msemr_patient_id, cp_p.msemr_patientidentifier_id)', 'c'),
].join(' OR ')})`;

/** The encounter is only the template of a recurring series. */
export const IS_SERIES_TEMPLATE_SQL = `COALESCE(CAST(e.kvt_scheduletype AS TEXT), '') IN ('RecurringEncounter', '606210000')`;

export async function idsJoiningPatient(sessionIds: readonly string[]): Promise<string[]> {
  const rows = await databaseService.executeSql<{ id: string }>(
    `SELECT ea.id ${CHAIN_FROM_SQL} WHERE ea.id ${IN_ID_LIST} AND c.id IS NOT NULL`,
    [idList(sessionIds)],
  );
  return rows.map(({ id }) => id);
}
