// The table of the pending-changes queue: one row for each changed record that the server doesn't have yet.
// A table from an older build gains the columns that it lacks.

import type { SqlRunner } from '../base/types';

const CREATE_TABLE = `CREATE TABLE IF NOT EXISTS __pending_changes (
  id TEXT PRIMARY KEY,
  tableName TEXT NOT NULL,
  recordId TEXT NOT NULL,
  operation TEXT NOT NULL,
  createdAt TEXT NOT NULL,
  attempts INTEGER NOT NULL DEFAULT 0,
  dirtyFields TEXT,
  baseValues TEXT,
  deletedFromSessionId TEXT
)`;

const CREATE_INDEX =
  'CREATE UNIQUE INDEX IF NOT EXISTS idx_pending_unique ON __pending_changes(tableName, recordId)';

const ADDED_COLUMNS = {
  dirtyFields: 'TEXT',
  baseValues: 'TEXT',
  revision: 'INTEGER NOT NULL DEFAULT 0',
  inFlightRevision: 'INTEGER',
  deletedFromSessionId: 'TEXT',
  sentValues: 'TEXT',
};

export async function createPendingChangesTable(db: SqlRunner): Promise<void> {
  await db.executeSql(CREATE_TABLE, []);
  await db.executeSql(CREATE_INDEX, []);
  const columns = await db.executeSql<{ name: string }>('PRAGMA table_info(__pending_changes)', []);
  const present = new Set(columns.map((column) => column.name));
  for (const [column, type] of Object.entries(ADDED_COLUMNS)) {
    if (!present.has(column))
      await db.executeSql(`ALTER TABLE __pending_changes ADD COLUMN ${column} ${type}`, []);
  }
}

/** Only its uniqueness matters: nothing reads an id apart. */
export function pendingChangeId(prefix: string): string {
  return `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 9)}`;
}
