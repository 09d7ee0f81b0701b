// What this device holds of the sessions that are compared with the server's copies, and which columns of them wait to be
// pushed. Ids are matched in any letter case.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { ASSIGNMENT_READ_FIELDS, ENCOUNTER_GATE_FIELDS, ENCOUNTERS, SESSIONS } from './validationFields';

/** By id in lower case. */
export type RowsById = ReadonlyMap<string, SqlRow>;

/** By id in lower case: the columns that wait to be pushed; null for the whole row. */
export type DirtyColumns = ReadonlyMap<string, ReadonlySet<string> | null>;

/** Rows of one table as they stood at one moment. */
export interface LocalSnapshot {
  readonly rows: RowsById;
  readonly dirty: DirtyColumns;
}

const COLUMNS: Readonly<Record<string, readonly string[]>> = {
  [SESSIONS]: ['id', ...ASSIGNMENT_READ_FIELDS.map(({ column }) => column)],
  [ENCOUNTERS]: ['id', ...ENCOUNTER_GATE_FIELDS.map(({ column }) => column)],
};

const log = logger.child('OnlineValidationStatusService');

/** Empty when the read fails: every session then counts as missing here. */
export async function readLocalRows(table: string, ids: Iterable<string>): Promise<RowsById> {
  const spellings = [...ids].flatMap((id) => [id, id.toLowerCase(), id.toUpperCase()]);
  if (spellings.length === 0) return new Map();
  try {
    const rows = await databaseService.executeSql(
      `SELECT ${COLUMNS[table]?.join(', ')} FROM ${table} WHERE id ${IN_ID_LIST}`,
      [idList(new Set(spellings))],
    );
    return new Map(rows.map((row) => [String(row.id).toLowerCase(), row]));
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn('[OVSS] _getLocalEqualityRows failed — skipping equality gate this tick', error);
    return new Map();
  }
}

/** Waits for writes that are under way, so that the snapshot holds them. */
export function takeLocalSnapshot(table: string, ids: readonly string[]): Promise<LocalSnapshot> {
  return databaseService.readUnderWriteLock(async () => ({
    rows: await readLocalRows(table, ids),
    dirty: await readDirtyColumns(table, ids),
  }));
}

export function joinSnapshots(first: LocalSnapshot, second: LocalSnapshot): LocalSnapshot {
  return {
    rows: new Map([...first.rows, ...second.rows]),
    dirty: new Map([...first.dirty, ...second.dirty]),
  };
}

export const isDirty = (dirty: DirtyColumns, id: string, column: string): boolean => {
  const columns = dirty.get(id.toLowerCase());
  return columns === null || (columns?.has(column) ?? false);
};

async function readDirtyColumns(table: string, ids: readonly string[]): Promise<DirtyColumns> {
  try {
    return byLowerCaseId(await databaseService.getDirtyFieldsMap(table, ids));
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.note('[OVSS] read-time dirty-field lookup failed — treating the rows as dirty this tick', error);
    return new Map(ids.map((id) => [id.toLowerCase(), null]));
  }
}

/** As the database stands inside the caller's transaction; a failed read rejects. */
export async function readDirtyColumnsNow(table: string, id: string): Promise<DirtyColumns> {
  return byLowerCaseId(await databaseService.getDirtyFieldsMap(table, [id]));
}

const byLowerCaseId = <Value>(map: ReadonlyMap<string, Value>): Map<string, Value> =>
  new Map([...map].map(([id, value]) => [id.toLowerCase(), value]));
