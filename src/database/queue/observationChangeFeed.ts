// Tells one listener of every queued change of collected data and of phase rules, and knows which target and session
// such a row belongs to. It runs inside each queued change: it never fails and reads single rows only.
import { IN_ID_LIST, idList } from '../base/idList';
import type { PendingOperation, SqlRunner, SqlValue } from '../base/types';

export interface DataChangeRow {
  targetId: string | null;
  sessionId: string | null;
  /** What the observation records. */
  code: string | null;
}

export interface DataChangeEvent {
  table: string;
  recordId: string;
  operation: PendingOperation;
  /** What a deleted row belonged to; null when the row could not be read. */
  deletedRow?: DataChangeRow | null;
}

export type DataChangeListener = (event: DataChangeEvent) => void;

const OF_OBSERVATION = `observation.kvt_target_id AS targetId, observation.kvt_encounterservice_id AS sessionId,
  observation.msemr_code_id AS code`;

/** Reads what the rows with the given ids belong to. */
const ROW_QUERIES: Readonly<Record<string, string>> = {
  msemr_observation: `SELECT ${OF_OBSERVATION} FROM msemr_observation observation WHERE observation.id ${IN_ID_LIST}`,
  msemr_observationcomponent: `SELECT ${OF_OBSERVATION} FROM msemr_observationcomponent component
    JOIN msemr_observation observation ON observation.id = component.msemr_observation_id
    WHERE component.id ${IN_ID_LIST}`,
  kvt_goaltargetobservation: `SELECT ${OF_OBSERVATION} FROM kvt_goaltargetobservation answer
    JOIN msemr_observationcomponent component ON component.id = answer.kvt_observationcomponent_id
    JOIN msemr_observation observation ON observation.id = component.msemr_observation_id
    WHERE answer.id ${IN_ID_LIST}`,
  kvt_phasechangecriteria: `SELECT kvt_target_id AS targetId, NULL AS sessionId, NULL AS code
    FROM kvt_phasechangecriteria WHERE id ${IN_ID_LIST}`,
};

let listener: DataChangeListener | null = null;

/** A later listener replaces this one; the returned function then does nothing. */
export function onDataChange(newListener: DataChangeListener): () => void {
  listener = newListener;
  return () => {
    if (listener === newListener) listener = null;
  };
}

// For callers outside this program.
export { onDataChange as setObservationDataChangeListener };

/** Called before a deleted row goes. */
export async function reportObservationDataChange(
  executor: SqlRunner,
  table: string,
  recordId: string,
  operation: PendingOperation,
): Promise<void> {
  if (!listener || !ROW_QUERIES[table]) return;
  try {
    const event: DataChangeEvent = { table, recordId, operation };
    if (operation === 'delete') event.deletedRow = await dataChangeRow(executor, table, recordId);
    listener(event);
  } catch {
    // The change itself is what counts: a listener that fails must not undo it.
  }
}

/** Null for a table that the feed does not cover and for a missing row. */
export async function dataChangeRow(
  executor: SqlRunner,
  table: string,
  recordId: string,
): Promise<DataChangeRow | null> {
  const [row] = await dataChangeRows(executor, table, [recordId]);
  return row ?? null;
}

/** One for each row that is there. */
export async function dataChangeRows(
  executor: SqlRunner,
  table: string,
  recordIds: Iterable<string>,
): Promise<DataChangeRow[]> {
  const query = ROW_QUERIES[table];
  const rows = query ? await executor.executeSql<DataChangeRow>(query, [idList(recordIds)]) : [];
  return rows.map(({ targetId, sessionId, code }) => ({
    targetId: targetId || null,
    sessionId: sessionId || null,
    code: code || null,
  }));
}

export async function findObservationSessionId(
  executor: SqlRunner,
  table: string,
  recordId: string,
): Promise<string | null> {
  const row = await dataChangeRow(executor, table, recordId);
  if (row?.sessionId || table !== 'msemr_observationcomponent') return row?.sessionId ?? null;
  // The observation may be gone already: its own queued delete remembers the session.
  const [queued] = await executor.executeSql<{ sessionId: string | null }>(
    `SELECT pc.deletedFromSessionId AS sessionId FROM msemr_observationcomponent component
     JOIN __pending_changes pc ON pc.tableName = 'msemr_observation' AND pc.operation = 'delete'
       AND pc.recordId = component.msemr_observation_id
     WHERE component.id = ?`,
    [recordId],
  );
  return queued?.sessionId || null;
}

const OBSERVATIONS_OF_SESSION = 'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?';
const componentsOf = (observations: string) =>
  `SELECT id FROM msemr_observationcomponent WHERE msemr_observation_id IN (${observations})`;
const answersOf = (components: string) =>
  `SELECT id FROM kvt_goaltargetobservation WHERE kvt_observationcomponent_id IN (${components})`;

/** Selects the queue rows of everything recorded under a record; null for a table under which nothing is recorded. */
export function queuedDescendantsQuery(
  table: string,
  recordId: string,
): { sql: string; params: SqlValue[] } | null {
  const descendants = descendantIds(table);
  if (descendants.length === 0) return null;
  const isDescendant = descendants.map(
    ([tableName, ids]) => `(tableName = '${tableName}' AND recordId IN (${ids}))`,
  );
  return {
    sql: `SELECT id, tableName, recordId, operation FROM __pending_changes WHERE ${isDescendant.join(' OR ')}`,
    params: descendants.map(() => recordId),
  };
}

/** For each table below the given one, the query of the ids under one record. */
function descendantIds(table: string): [table: string, idsSql: string][] {
  const below = (components: string): [string, string][] => [
    ['msemr_observationcomponent', components],
    ['kvt_goaltargetobservation', answersOf(components)],
  ];
  if (table === 'kvt_encounterassignment') {
    return [['msemr_observation', OBSERVATIONS_OF_SESSION], ...below(componentsOf(OBSERVATIONS_OF_SESSION))];
  }
  if (table === 'msemr_observation') return below(componentsOf('?'));
  return table === 'msemr_observationcomponent' ? [['kvt_goaltargetobservation', answersOf('?')]] : [];
}
