// The settings of a target, one detail row for each measure, and the steps of a task analysis. Two devices create the
// same row for the same setting, so callers give the id that follows from target and measure.
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { GOALTARGET_MEASURE_TA_BASELINE_PROBE, GOALTARGET_MEASURE_TA_CHAINING } from '../../config/measures';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import type { SqlRunner, SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { generateId } from '../../ground/ids/ids';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { isoToSqlDateTime } from '../../shared/time/dates';
import { STEP_MEASURE_CODE } from '../clinicalSql';
import {
  changeAndSend,
  deleteRow,
  insertRow,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../queuedWrites';

const MEASURE_COLUMNS = {
  kvtemr_goaltarget: 'kvtemr_measure_id',
  msemr_plandefinitiongoaltarget: 'msemr_goalmeasure_id',
} as const;

export interface DetailRowRequest {
  table: keyof typeof MEASURE_COLUMNS;
  parentColumn: 'kvtemr_goalid_id';
  parentId: string;
  measureId: string;
  /** Id of a new row; a random one when missing. */
  insertId?: string | null;
  valueColumn: string;
  value: SqlValue;
  /** An empty value clears the stored one, or leaves the row alone. */
  nullBehavior: 'update-to-null' | 'skip';
  exactCase?: boolean;
  /** Further columns of a new row. */
  insertExtras?: RowFields;
  updatedAt: string;
}

export interface TargetStep {
  stepId: string;
  goalId: string;
  detailText: string | null;
  sequence: number | null;
}

export interface TaskAnalysisSettings {
  /** A chaining code. */
  taChaining: number;
  taBaselineProbe: number;
  /** How many steps of a chained task are taught; null for all. */
  taStepsTaught: number | null;
}

/** For callers outside this program, and for tests. */
export function upsertDetailRow(request: DetailRowRequest): Promise<void> {
  return changeAndSend((tx) => writeDetailRow(tx, request));
}

/** As `upsertDetailRow`, as part of the caller's transaction. */
export async function writeDetailRow(tx: QueuedWriter, request: DetailRowRequest): Promise<void> {
  const { table, parentColumn, parentId, measureId, valueColumn, value } = request;
  const isEmpty = value === null || value === undefined || value === '';
  if (isEmpty && request.nullBehavior === 'skip') return;
  const now = isoToSqlDateTime(request.updatedAt);
  const stored = isEmpty ? null : value;
  const [rowId] = await findDetailRows(tx, request, request.exactCase);
  if (rowId) {
    await updateRow(tx, table, rowId, { [valueColumn]: stored }, now);
    return;
  }
  if (isEmpty) return;
  const fields = {
    ...request.insertExtras,
    [parentColumn]: parentId,
    [MEASURE_COLUMNS[table]]: measureId,
    [valueColumn]: stored,
  };
  // A row with this id that belongs elsewhere is the same setting under an older parent or measure.
  if (request.insertId && (await updateRow(tx, table, request.insertId, fields, now))) return;
  await insertRow(tx, table, request.insertId || generateId(), fields, now);
}

/** For a text that is emptied: devices with an earlier version keep theirs when the server has none. */
export async function removeDetailRow(
  tx: QueuedWriter,
  detail: Pick<DetailRowRequest, 'table' | 'parentColumn' | 'parentId' | 'measureId'>,
): Promise<void> {
  for (const rowId of await findDetailRows(tx, detail)) await deleteRow(tx, detail.table, rowId);
}

/** For the priority columns of a target: the concept's id, and its name when the priority is high. */
export async function resolveGoalPriority(
  isHigh: boolean,
  db: SqlRunner = databaseService,
): Promise<[id: string | null, name: 'High' | null]> {
  const [concept] = await db.executeSql<{ id: string }>(
    'SELECT id FROM msemr_codeableconcept WHERE msemr_code = ? AND kvtemr_system = ? ORDER BY id LIMIT 1',
    [isHigh ? 'high-priority' : 'low-priority', CODE_SYSTEM_URLS.GOAL_PRIORITY],
  );
  return [concept?.id ?? null, isHigh ? 'High' : null];
}

export async function loadStepsForTargets(targetIds: readonly string[]): Promise<TargetStep[]> {
  if (targetIds.length === 0) return [];
  return databaseService.executeSql<TargetStep>(
    `SELECT step.id AS stepId, step.kvtemr_goalid_id AS goalId, step.kvtemr_detailtext AS detailText,
       step.kvt_sequence AS sequence
     FROM kvtemr_goaltarget step JOIN msemr_codeableconcept measure ON measure.id = step.kvtemr_measure_id
     WHERE step.kvtemr_goalid_id ${IN_ID_LIST} AND ${sqlLowerIn('measure.msemr_code', [STEP_MEASURE_CODE])}
     ORDER BY step.kvt_sequence, step.id`,
    [idList(targetIds)],
  );
}

/** Has an entry for every given target. */
export async function loadTaskAnalysisSettings(
  targetIds: readonly string[],
): Promise<Map<string, TaskAnalysisSettings>> {
  const settings = new Map<string, TaskAnalysisSettings>(
    targetIds.map((id) => [id, { taChaining: 0, taBaselineProbe: 0, taStepsTaught: null }]),
  );
  if (targetIds.length === 0) return settings;
  const rows = await databaseService.executeSql<{
    targetId: string;
    measureId: string;
    integer: number | null;
    quantity: number | null;
  }>(
    `SELECT kvtemr_goalid_id AS targetId, lower(kvtemr_measure_id) AS measureId, kvtemr_detailinteger AS integer,
       kvtemr_detailquantity AS quantity
     FROM kvtemr_goaltarget WHERE kvtemr_goalid_id ${IN_ID_LIST}
       AND ${sqlLowerIn('kvtemr_measure_id', [GOALTARGET_MEASURE_TA_CHAINING, GOALTARGET_MEASURE_TA_BASELINE_PROBE])}
     ORDER BY kvt_sequence DESC, id DESC`,
    [idList(targetIds)],
  );
  // Of several rows for one setting the first by sequence and id comes last and stays.
  for (const { targetId, measureId, integer, quantity } of rows) {
    const entry = settings.get(targetId);
    if (!entry) continue;
    if (measureId === GOALTARGET_MEASURE_TA_BASELINE_PROBE) entry.taBaselineProbe = integer ?? 0;
    else Object.assign(entry, { taChaining: integer ?? 0, taStepsTaught: quantity });
  }
  return settings;
}

/** Of several rows for one setting the one that readers take comes first, see `targetDetailSql`. */
async function findDetailRows(
  db: QueuedWriter,
  { table, parentColumn, parentId, measureId }: Parameters<typeof removeDetailRow>[1],
  exactCase = false,
): Promise<string[]> {
  const measureColumn = MEASURE_COLUMNS[table];
  // Ids come in lower or in upper case; naming both keeps the index of the parents in use.
  const rows = exactCase
    ? await db.executeSql<{ id: string }>(
        `SELECT id FROM ${table} WHERE ${parentColumn} = ? AND ${measureColumn} = ? ORDER BY kvt_sequence, id`,
        [parentId, measureId],
      )
    : await db.executeSql<{ id: string }>(
        `SELECT id FROM ${table}
         WHERE ${parentColumn} IN (?, lower(?), upper(?)) AND lower(${measureColumn}) = lower(?)
         ORDER BY ${parentColumn} = ? DESC, kvt_sequence, id`,
        [parentId, parentId, parentId, measureId, parentId],
      );
  return rows.map(({ id }) => id);
}
