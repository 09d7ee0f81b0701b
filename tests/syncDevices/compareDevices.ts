// Whether two devices hold the same rows of all synced tables, column by column.
import type { SqlRow, SqlValue } from '../../src/database/base/types';
import {
  isAssignmentTravelColumn,
  isBrevanPushOnlyColumn,
  isEncounterPeriodColumn,
} from '../../src/database/tables/pushColumns';
import { SYNCED_TABLES } from '../../src/database/tables/syncedTables';
import type { SyncDevice } from './SyncDevice';

/** The server has its own times of a row. */
const STAMPS = ['CreatedAt', 'UpdatedAt'];
const DATE_TIME = /^\d{4}-\d{2}-\d{2}[ T]\d{2}:\d{2}:\d{2}/;

/** Gives every difference as a line. */
export async function compareDevices(
  one: SyncDevice,
  other: SyncDevice,
  sendsByPlatform = true,
): Promise<string[]> {
  const differences: string[] = [];
  for (const table of SYNCED_TABLES) {
    const [rows, otherRows] = await Promise.all([one, other].map((device) => readRows(device, table)));
    for (const id of new Set([...(rows?.keys() ?? []), ...(otherRows?.keys() ?? [])])) {
      const [row, otherRow] = [rows?.get(id), otherRows?.get(id)];
      if (!row || !otherRow)
        differences.push(`${table}/${id} is only on the ${(row ? one : other).name} device`);
      else
        for (const column of differingColumns(row, otherRow)) {
          if (isLeftOut(table, column, sendsByPlatform)) continue;
          const values = JSON.stringify([row[column], otherRow[column]]);
          differences.push(`${table}/${id} ${column}: ${values}`);
        }
    }
  }
  return differences;
}

/** No update sends an encounter's times, and the record API doesn't know what only the platform does. */
export const isLeftOut = (table: string, column: string, sendsByPlatform: boolean): boolean =>
  isEncounterPeriodColumn(table, column, false) ||
  (!sendsByPlatform && (isBrevanPushOnlyColumn(table, column) || isAssignmentTravelColumn(table, column)));

async function readRows(device: SyncDevice, table: string): Promise<Map<string, SqlRow>> {
  const rows = await device.call('query', { sql: `SELECT * FROM ${table}` });
  return new Map(rows.map((row) => [String(row.id), row]));
}

function differingColumns(row: SqlRow, other: SqlRow): string[] {
  const columns = Object.keys(row).filter((column) => !STAMPS.includes(column));
  return columns.filter((column) => storedForm(column, row[column]) !== storedForm(column, other[column]));
}

/** Pulled times end with the second, an empty text comes back as none, and a new row gets its state from the server. */
function storedForm(column: string, value: SqlValue | undefined): SqlValue {
  if (column === 'statecode') return value ?? 'Active';
  if (value === '') return null;
  return typeof value === 'string' && DATE_TIME.test(value)
    ? value.slice(0, 19).replace('T', ' ')
    : (value ?? null);
}
