// Columns that a change can't bring to the server yet, though it is about them. The rest of the row goes out, and they
// follow in a change of their own.

import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { isAssignmentTravelColumn } from '../../../../database/tables/pushColumns';
import { getRecordById } from '../../../../queries/records';
import { assignmentsUseBrevanPush, brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';
import { NEW_PROMPT_COLUMN, namesNewPrompt } from './activePrompt';
import { dirtyColumnsOf, unsentColumnsOf } from './rowChanges';

export async function heldBackColumns(change: PendingChange, row: SqlRow): Promise<string[]> {
  const held = heldBackTravel(change, row);
  return (await namesNewPrompt(change.tableName, row)) ? [...held, NEW_PROMPT_COLUMN] : held;
}

/** A drive waits for the sessions to be pulled whole. Where the platform takes no changes, no waiting helps: it stays here. */
const isTravelHeld = (): boolean => brevanPushOrgIdIfEnabled() !== null && !assignmentsUseBrevanPush();

/** The way of a drive. Whether it may go out can change while the body of a change is built. */
export function heldBackTravel(change: PendingChange, row: SqlRow): string[] {
  const { tableName: table } = change;
  const travel = Object.keys(row).filter((column) => isAssignmentTravelColumn(table, column));
  if (travel.length === 0 || !isTravelHeld()) return [];
  const changed = unsentColumnsOf(change, row);
  return travel.filter((column) => changed?.has(column.toLowerCase()) ?? row[column] !== null);
}

/** Once it is submitted the server takes nothing more of it. */
export async function hasWaitingDrive(sessionId: string): Promise<boolean> {
  const [change] = await databaseService.executeSql<PendingChange>(
    "SELECT * FROM __pending_changes WHERE tableName = 'kvt_encounterassignment' AND recordId = ?",
    [sessionId],
  );
  const row = change && (await getRecordById(change.tableName, sessionId));
  return row ? heldBackTravel(change, row).length > 0 : false;
}

/** Sending the change would bring nothing of it to the server. */
export function isHeldBack({ tableName: table, operation, dirtyFields }: PendingChange): boolean {
  if (operation !== 'update') return false;
  const dirty = [...(dirtyColumnsOf(dirtyFields) ?? [])];
  const isTravel = dirty.length > 0 && dirty.every((column) => isAssignmentTravelColumn(table, column));
  return isTravel && isTravelHeld();
}

/** As the request carries it, and as the server then holds a row that is new there. */
export const withoutColumns = (row: SqlRow, columns: readonly string[]): SqlRow =>
  Object.fromEntries(Object.entries(row).filter(([column]) => !columns.includes(column)));

export const withEmptyColumns = (row: SqlRow, columns: readonly string[]): SqlRow => ({
  ...row,
  ...Object.fromEntries(columns.map((column) => [column, null])),
});

/** To be called before the change that left them out is settled. Gives the row as the server has it by now. */
export async function oweColumns(
  { tableName: table, recordId }: PendingChange,
  row: SqlRow,
  columns: readonly string[],
): Promise<SqlRow> {
  if (columns.length === 0) return row;
  const before = await databaseService.getConflictBase(table, recordId);
  await databaseService.enqueueChange(table, recordId, 'update', columns);
  return { ...row, ...Object.fromEntries(columns.map((column) => [column, before?.[column] ?? null])) };
}
