// Which observations a pull has changed from outside, until their scores follow. The notes lie in the database that they
// speak of: when the app quits before that, they are there after its next sync.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import type { SqlRow, SqlValue } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { generateId } from '../../../ground/ids/ids';

export interface PulledData {
  /** Of entries and answers that came, changed or went, and of rates whose session has another length. */
  readonly observationIds: ReadonlySet<string>;
  /** Observations with entries, as they were when the server's deletion arrived. */
  readonly deletedRows: readonly SqlRow[];
  readonly notes: readonly Note[];
}

interface Note {
  readonly name: string;
  readonly value: string;
}

const CHANGED_PREFIX = 'SessionDataChanged:';
const DELETED_PREFIX = 'SessionDataDeleted:';

export const HAS_ENTRIES_SQL =
  'EXISTS (SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id)';

const OBSERVATION_IDS_SQL: Readonly<Record<string, string>> = {
  msemr_observationcomponent: 'SELECT msemr_observation_id AS id FROM msemr_observationcomponent WHERE id',
  kvt_goaltargetobservation: `SELECT c.msemr_observation_id AS id FROM kvt_goaltargetobservation answer
    JOIN msemr_observationcomponent c ON c.id = answer.kvt_observationcomponent_id WHERE answer.id`,
  // Rates that were scored over another length of their session.
  kvt_encounterassignment: `SELECT o.id FROM kvt_encounterassignment ea
    JOIN msemr_observation o ON o.kvt_encounterservice_id = ea.id
    WHERE o.msemr_valueboolean = 1 AND o.msemr_valuerationumeratorvalue <> ea.kvt_duration * 60
      AND ${HAS_ENTRIES_SQL} AND ea.id`,
};

/** Of the rows of other tables nothing follows. */
export async function noteChangedObservations(table: string, ids: readonly string[]): Promise<void> {
  const sql = OBSERVATION_IDS_SQL[table];
  if (!sql) return;
  await databaseService.executeSql(
    `INSERT OR REPLACE INTO AppLocalVariable (variable_name, variable_value)
     SELECT DISTINCT '${CHANGED_PREFIX}' || id, ? FROM (${sql} ${IN_ID_LIST}) WHERE id IS NOT NULL`,
    [generateId(), idList(ids)],
  );
}

/** To be called while the rows are still there. */
export async function noteDeletedObservations(ids: readonly string[]): Promise<void> {
  const rows = await databaseService.executeSql<SqlRow>(
    `SELECT * FROM msemr_observation o WHERE id ${IN_ID_LIST} AND ${HAS_ENTRIES_SQL}`,
    [idList(ids)],
  );
  if (rows.length === 0) return;
  await databaseService.executeSql(
    `INSERT OR REPLACE INTO AppLocalVariable (variable_name, variable_value)
     SELECT value ->> 0, value ->> 1 FROM json_each(?)`,
    [JSON.stringify(rows.map((row) => [`${DELETED_PREFIX}${row.id}`, JSON.stringify(row)]))],
  );
}

export async function hasPulledData(): Promise<boolean> {
  const found = await databaseService.executeSql(
    'SELECT 1 FROM AppLocalVariable WHERE substr(variable_name, 1, ?) IN (?, ?) LIMIT 1',
    [CHANGED_PREFIX.length, CHANGED_PREFIX, DELETED_PREFIX],
  );
  return found.length > 0;
}

export async function readPulledData(): Promise<PulledData> {
  const changed = await readNotes(CHANGED_PREFIX);
  const deleted = await readNotes(DELETED_PREFIX);
  return {
    observationIds: new Set(changed.map(({ name }) => name.slice(CHANGED_PREFIX.length))),
    deletedRows: deleted.map(({ value }) => JSON.parse(value)),
    notes: [...changed, ...deleted],
  };
}

/** An observation that was noted anew since the notes were read stays noted. */
export async function dropNotes(notes: readonly Note[]): Promise<void> {
  await databaseService.executeSql(
    `DELETE FROM AppLocalVariable WHERE variable_name ${IN_ID_LIST} AND variable_value ${IN_ID_LIST}`,
    [idList(notes.map(({ name }) => name)), idList(new Set(notes.map(({ value }) => value)))],
  );
}

/** Of changed observations whose session `ea` meets the condition. */
export async function dropNotesOfSessions(condition: string, params: readonly SqlValue[]): Promise<void> {
  await databaseService.executeSql(
    `DELETE FROM AppLocalVariable WHERE substr(variable_name, 1, ?) = ? AND EXISTS (
       SELECT 1 FROM msemr_observation o JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
       WHERE o.id = substr(variable_name, ?) AND ${condition})`,
    [CHANGED_PREFIX.length, CHANGED_PREFIX, CHANGED_PREFIX.length + 1, ...params],
  );
}

const readNotes = (prefix: string): Promise<Note[]> =>
  databaseService.executeSql<Note>(
    `SELECT variable_name AS name, variable_value AS value FROM AppLocalVariable
     WHERE substr(variable_name, 1, ?) = ?`,
    [prefix.length, prefix],
  );
