// A practitioner's recent sessions that no list can show, because this device lacks a row that leads to their learner.
import { SESSION_STATUS_CODES, VALIDATION_STATUS_CODES } from '../../../config/optionSets';
import { databaseService } from '../../../database/databaseService';
import {
  HAS_LOCAL_DATA_SQL,
  IS_DRAFT_SQL,
  OF_PRACTITIONER_SQL,
} from '../../../queries/sessions/sessionListSql';
import { sqlLowerNotIn, withOptionSetCodes } from '../../../shared/text/sqlText';
import { CHAIN_FROM_SQL, IS_SERIES_TEMPLATE_SQL, MISSING_CHAIN_ROW_SQL } from './patientChain';

export const HIDDEN_ASSIGNMENTS_LOOKBACK_MS = 30 * 24 * 60 * 60_000;

/** Nobody misses these. */
const SETTLED = withOptionSetCodes(SESSION_STATUS_CODES, [
  'Submitted',
  'Canceled',
  'PendingDelete',
  'Inactive',
]);
const GENERATING = withOptionSetCodes(VALIDATION_STATUS_CODES, ['Generating']);

/** Takes the practitioner and the first day, "yyyy-MM-dd" in UTC. */
export const HIDDEN_ASSIGNMENTS_SQL = `SELECT ea.id ${CHAIN_FROM_SQL}
  WHERE c.id IS NULL ${OF_PRACTITIONER_SQL} AND ea.kvt_periodstart >= ?
    AND NOT ${IS_SERIES_TEMPLATE_SQL}
    AND ${sqlLowerNotIn("COALESCE(ea.statuscode, '')", SETTLED)}
    AND ${sqlLowerNotIn("COALESCE(ea.kvt_validationstatus, '')", GENERATING)}
    AND NOT (COALESCE(${IS_DRAFT_SQL}, 0) AND NOT ${HAS_LOCAL_DATA_SQL})
    AND ${MISSING_CHAIN_ROW_SQL}`;

export async function readHiddenAssignmentIds(practitionerId: string): Promise<string[]> {
  const firstDay = new Date(Date.now() - HIDDEN_ASSIGNMENTS_LOOKBACK_MS).toISOString().slice(0, 10);
  const rows = await databaseService.executeSql<{ id: string }>(HIDDEN_ASSIGNMENTS_SQL, [
    practitionerId,
    firstDay,
  ]);
  return rows.map(({ id }) => id);
}
