// The one observation that holds a target's data in a session. Every device gives it the same id, so that the data of
// all meet in one row. It lives as long as it has entries or carries a comment.
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { isDatabaseGoneError } from '../../../database/base/openFailures';
import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlRow } from '../../../database/base/types';
import { hasServerEtag, OBSERVATION_RESULT_COLUMNS } from '../../../database/tables/pushColumns';
import { combineGuids } from '../../../ground/ids/ids';
import { isSqlTimeout } from '../../../ground/logger/failureShapes';
import { logger } from '../../../ground/logger/logger';
import { holdsOccurrenceSql } from '../../../queries/clinicalSql';
import { keepExcludedStatusSql } from '../../../queries/observations/exclusionStatus';
import { requirePerformerId } from '../../../queries/observations/observations';
import { deleteRow, type QueuedWriter, type RowFields, updateFields } from '../../../queries/queuedWrites';
import { getAssignmentById } from '../../../queries/sessions/sessions';
import { requireTarget } from '../../../queries/targets/requireTarget';
import { idsEqual } from '../../../shared/ids/idsEqual';
import type { SummaryStatus } from '../../../shared/measures/Measure';
import { observationNoteText, VALUE_TEXT_COLUMN } from '../../../shared/observations/observationNotes';
import { localDayStartMs, parseUtcMs, toIsoUtc } from '../../../shared/time/dates';

/** Whose data they are, and who records them. */
export interface DataOwner {
  readonly sessionId: string;
  readonly patientId: string | null;
  /** The signed-in practitioner; nothing is written without one. */
  readonly performerId: string | null;
}

export interface SummaryWrite extends DataOwner {
  readonly targetId: string;
  readonly categoryId: string | null | undefined;
  readonly codeId: string;
  readonly status: SummaryStatus;
  /** Otherwise a stored status stays. An excluded observation stays excluded in any case. */
  readonly rewritesStatus?: boolean;
  readonly effectiveAt: string;
  readonly values: RowFields;
}

const log = logger.child('DataCollectionPersistence');

const EFFECTIVE_AT = 'msemr_effectivetypedatetime';
const STATUS = 'msemr_status';

const { DTTGoal, Prompt } = OBSERVATION_CODE_IDS;
/**
 * Data keep the code under which they were taken; a comment or a zero takes that of the data that join it. Prompting can begin
 * in the middle of a session: only as prompted trials do those before and after it count together.
 */
const FOLLOW_MEASURE_SQL = `msemr_code_id = CASE
  WHEN lower(msemr_observation.msemr_code_id) = '${DTTGoal}' AND excluded.msemr_code_id = '${Prompt}'
    OR NOT ${holdsOccurrenceSql('msemr_observation')}
  THEN excluded.msemr_code_id ELSE msemr_observation.msemr_code_id END`;

/** Rejects with `TargetGoneError` when the target was removed meanwhile, as in another tab. */
export async function upsertSummary(tx: QueuedWriter, write: SummaryWrite): Promise<void> {
  await requireTarget(tx, write.targetId);
  const id = combineGuids(write.targetId, write.sessionId);
  const row = {
    id,
    kvt_encounterservice_id: write.sessionId,
    msemr_subjecttypepatient_id: write.patientId || null,
    kvt_target_id: write.targetId,
    msemr_code_id: write.codeId,
    kvt_category_id: write.categoryId ?? null,
    [STATUS]: write.status,
    [EFFECTIVE_AT]: write.effectiveAt,
    ...write.values,
    kvt_performer_id: requirePerformerId(write.performerId),
    statecode: 'Active',
    Deleted: 0,
  };
  const rewritten = [EFFECTIVE_AT, ...Object.keys(write.values)].map((name) => `${name} = excluded.${name}`);
  rewritten.push(FOLLOW_MEASURE_SQL);
  if (write.rewritesStatus) {
    rewritten.push(
      `${STATUS} = ${keepExcludedStatusSql(`msemr_observation.${STATUS}`, `excluded.${STATUS}`)}`,
    );
  }
  await upsertRow(tx, 'msemr_observation', row, rewritten);
}

/** A row with this id takes over the values: the same entry written again is no second one. */
export async function insertEntry(
  tx: QueuedWriter,
  table: 'msemr_observation' | 'msemr_observationcomponent' | 'kvt_goaltargetobservation',
  id: string,
  fields: RowFields,
): Promise<void> {
  const row = { id, ...fields, Deleted: 0 };
  const [inserted] = await tx.executeSql(
    `${insertSql(table, row)} ON CONFLICT (id) DO NOTHING RETURNING id`,
    storedValues(row),
  );
  if (inserted) {
    await tx.enqueueChange(table, id, 'insert');
    return;
  }
  const rewritten = Object.keys(row).map((name) => `${name} = excluded.${name}`);
  await upsertRow(tx, table, row, rewritten);
}

/**
 * Always queued as a new row: another device may have deleted it with its last entry. Where the server has it, the row from
 * before goes along, so that nothing is taken back that others have changed.
 */
async function upsertRow(
  tx: QueuedWriter,
  table: string,
  row: RowFields & { id: string },
  rewritten: readonly string[],
): Promise<void> {
  const [before] = await tx.executeSql<SqlRow>(`SELECT * FROM ${table} WHERE id = ?`, [row.id]);
  await tx.executeSql(
    `${insertSql(table, row)} ON CONFLICT (id) DO UPDATE SET ${rewritten.join(', ')}`,
    storedValues(row),
  );
  const base = hasServerEtag(before?.version) ? JSON.stringify(before) : null;
  await tx.enqueueChange(table, row.id, 'insert', null, base);
}

function insertSql(table: string, row: RowFields): string {
  const columns = Object.keys(row);
  return `INSERT INTO ${table} (${columns.map(quoteIdentifier).join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`;
}

const storedValues = (row: RowFields) =>
  Object.values(row).map((value) => (typeof value === 'boolean' ? Number(value) : (value ?? null)));

/** For a summary that may have lost its last entry. */
export async function pruneObservationIfEmpty(tx: QueuedWriter, summaryId: string): Promise<void> {
  const [entry] = await tx.executeSql(
    'SELECT 1 FROM msemr_observationcomponent WHERE msemr_observation_id = ? LIMIT 1',
    [summaryId],
  );
  if (!entry) await clearOrDeleteSummaryObservation(tx, summaryId);
}

/** With a comment the row stays, without values. */
export async function clearOrDeleteSummaryObservation(tx: QueuedWriter, summaryId: string): Promise<void> {
  const [summary] = await tx.executeSql<{ text: unknown }>(
    `SELECT ${VALUE_TEXT_COLUMN} AS text FROM msemr_observation WHERE id = ?`,
    [summaryId],
  );
  if (!summary) return;
  if (observationNoteText(summary.text).trim() === '') {
    await deleteRow(tx, 'msemr_observation', summaryId);
    return;
  }
  await updateFields(tx, 'msemr_observation', summaryId, NO_VALUES);
}

export const NO_VALUES: Readonly<Record<string, null>> = Object.fromEntries(
  [...OBSERVATION_RESULT_COLUMNS].map((column) => [column, null]),
);

/**
 * For a session that now takes place on another day: charts and reports show data on the day of their observation. One with
 * a time of its own, such as that of an ABC observation, keeps it.
 */
export async function moveObservations(
  tx: QueuedWriter,
  sessionId: string,
  move: { readonly fromIso: string | null | undefined; readonly toIso: string },
): Promise<void> {
  const rows = await tx.executeSql<{
    id: string;
    targetId: string;
    codeId: string | null;
    time: string | null;
  }>(
    `SELECT id, kvt_target_id AS targetId, lower(msemr_code_id) AS codeId, ${EFFECTIVE_AT} AS time
     FROM msemr_observation WHERE kvt_encounterservice_id = ? AND kvt_target_id IS NOT NULL`,
    [sessionId],
  );
  const formerStart = parseUtcMs(move.fromIso);
  for (const { id, targetId, codeId, time } of rows) {
    const isSummary = idsEqual(id, combineGuids(targetId, sessionId));
    if (!isSummary && parseUtcMs(time) !== formerStart) continue;
    const isTaskAnalysis = isSummary && codeId === OBSERVATION_CODE_IDS.TaskAnalysis;
    const effectiveAt = isTaskAnalysis ? localMidnightIso(move.toIso) : move.toIso;
    await updateFields(tx, 'msemr_observation', id, { [EFFECTIVE_AT]: effectiveAt });
  }
}

/** Null when the session has none. Rejects when the database doesn't answer: nothing may guess the time then. */
export async function resolveSessionStartIso(sessionId: string): Promise<string | null> {
  try {
    const session = await getAssignmentById(sessionId);
    return toIsoUtc(session?.periodStart) ?? null;
  } catch (error) {
    if (isDatabaseGoneError(error)) throw error;
    if (isSqlTimeout(error)) {
      log.warn('resolveSessionStartIso timed out — refusing to stamp the tap time:', error);
      throw error;
    }
    log.warn('resolveSessionStartIso error:', error);
    return null;
  }
}

export const localMidnightIso = (isoTime: string): string => new Date(localDayStartMs(isoTime)).toISOString();
