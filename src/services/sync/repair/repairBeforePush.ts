// Mends queued rows that the server would refuse for a fault of this device, right before they are pushed. Only a
// cancellation ends the push.

import { isConnectionGenerationStale } from '../../../database/base/connectionGeneration';
import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlCommand } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { optionColumnsOf } from '../../../database/tables/optionSetMaps';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { sqlQuote } from '../../../shared/text/sqlText';
import { getColumnMap } from '../pull/writes/columnMaps';
import type { BeforeWriteCheck } from '../syncParts';
import { stampBlankPerformer } from './stampBlankPerformer';

/**
 * Takes one parameter, the table name, which each statement using it has to bind.
 */
const IS_QUEUED = 'id IN (SELECT recordId FROM __pending_changes WHERE tableName = ?)';

const log = logger.child('Sync');

/** Without a connection generation the work belongs to whatever database is open. */
export async function repairBeforePush(generation: number | null = null): Promise<void> {
  const assertCurrent: BeforeWriteCheck = () => {
    if (isConnectionGenerationStale(generation)) throw new SyncCancelledError();
  };
  // Stands outside the `try`, so a stale connection ends the push before anything is read.
  assertCurrent();
  try {
    await labelNumericOptions(assertCurrent);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn('repairBeforePush failed (non-fatal):', error);
  }
  // Runs even if the labels could not be repaired; the two repairs don't depend on each other.
  await repairPerformers(assertCurrent);
}

/** All that a push of chosen changes needs. */
export async function repairPerformers(assertCurrent: BeforeWriteCheck): Promise<void> {
  assertCurrent();
  try {
    await stampBlankPerformer(undefined, assertCurrent);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.note('blank-performer repair failed (non-fatal):', error);
  }
}

/** Rows store the label of an option; a bare number is replaced by the label it stands for. */
async function labelNumericOptions(assertCurrent: BeforeWriteCheck): Promise<void> {
  // The queue table must exist before it is read below.
  await databaseService.ensurePendingChangesTable();
  const tables = await databaseService.executeSql<{ tableName: string }>(
    'SELECT DISTINCT tableName FROM __pending_changes',
  );
  const updates: SqlCommand[] = [];
  // All plans are made before the transaction opens, which then holds nothing but the updates.
  for (const { tableName } of tables) updates.push(...(await planUpdates(tableName)));
  if (updates.length === 0) return;
  await databaseService.transaction(async (tx) => {
    for (const [sql, params] of updates) {
      // Checked before each update and outside the inner `try`: a cancellation leaves the
      // transaction callback by throwing, while a failing update is only logged and the next
      // column still gets its turn.
      assertCurrent();
      try {
        await tx.executeSql(sql, params);
      } catch (error) {
        if (error instanceof SyncCancelledError) throw error;
        log.debug('sync', error);
      }
    }
  });
}

/**
 * Gives one update for each option column in which a queued row holds a number, and none for a
 * table without such columns.
 */
async function planUpdates(table: string): Promise<SqlCommand[]> {
  const columnMap = await getColumnMap(table);
  const optionColumns = optionColumnsOf(table);
  // Option columns that the table doesn't have are dropped here; naming one would make the whole
  // query fail.
  const columns = [...optionColumns.keys()].flatMap((name) => columnMap.get(name) ?? []);
  const numeric = await columnsWithNumbers(table, columns);
  return numeric.flatMap((column): SqlCommand[] => {
    // The option sets are keyed in lower case, whereas `column` is spelled as in the table.
    const options = optionColumns.get(column.toLowerCase());
    if (!options) return [];
    const value = quoteIdentifier(column);
    // Options `{ 1: 'Open', 2: 'Closed' }` give `WHEN 1 THEN 'Open' WHEN 2 THEN 'Closed'`. A
    // stored 2 becomes 'Closed'; a 7 has no label and keeps its value through the ELSE.
    const labels = Object.entries(options).map(([code, label]) => `WHEN ${code} THEN ${sqlQuote(label)}`);
    return [
      [
        `UPDATE ${quoteIdentifier(table)} SET ${value} = CASE ${value} ${labels.join(' ')} ELSE ${value} END
         WHERE ${isNumber(column)} AND ${IS_QUEUED}`,
        [table],
      ],
    ];
  });
}

/** Those that hold a bare number in some queued row. */
async function columnsWithNumbers(table: string, columns: readonly string[]): Promise<string[]> {
  if (columns.length === 0) return [];
  // The type test yields 1 or 0 for each row, so the maximum is 1 as soon as one queued row holds
  // a number. Without queued rows it is NULL, and the column is filtered out.
  const found = columns.map((column) => `MAX(${isNumber(column)}) AS ${quoteIdentifier(column)}`);
  try {
    const [row] = await databaseService.executeSql(
      `SELECT ${found.join(', ')} FROM ${quoteIdentifier(table)} WHERE ${IS_QUEUED}`,
      [table],
    );
    return columns.filter((column) => row?.[column]);
  } catch (error) {
    log.debug('sync', error);
    // A table that can't be read is skipped, and the others are still repaired.
    return [];
  }
}

/**
 * Judges the stored type, not the look: the text '3' doesn't count as a number and stays
 * untouched.
 */
const isNumber = (column: string): string => `TYPEOF(${quoteIdentifier(column)}) IN ('integer', 'real')`;
