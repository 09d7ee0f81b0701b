// Writes what was decided about a conflict into the local row. What the user saved since the push read the row is left
// as it is.

import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isPushHoldActive } from '../push/order/pushHolds';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { changedColumns, isQueueRowGone, readRow } from './localForm';
import { editOf, keepOwnNarrative } from './sessionNarrative';

export type MergedWrite =
  | { outcome: 'written'; written: SqlRow; savedMeanwhile: string[] }
  /** Another push has the row now. */
  | { outcome: 'rowTaken' }
  /** The local row is gone. */
  | { outcome: 'rowGone' }
  /** A later push has settled the change. */
  | { outcome: 'settledMeanwhile' };

/** `values` are in the stored form; `readRowBefore` is the row as the push knows it. */
export async function writeMergedRow(
  { change, context, hold }: RowAttempt,
  values: SqlRow,
  readRowBefore: SqlRow,
): Promise<MergedWrite> {
  const { id, tableName: table, recordId } = change;
  const results: MergedWrite[] = [];
  await databaseService.transaction(async (tx) => {
    context.beforeWrite();
    if (await isQueueRowGone(tx, id)) {
      results.push({ outcome: 'settledMeanwhile' });
      return;
    }
    const current = await readRow(tx, table, recordId);
    if (!current) {
      results.push({ outcome: 'rowGone' });
      return;
    }
    const saved = changedColumns(readRowBefore, current);
    const savedMeanwhile = Object.keys(values).filter((column) => saved.has(column.toLowerCase()));
    const columns = Object.keys(values).filter((column) => !saved.has(column.toLowerCase()));
    if (!isPushHoldActive(hold)) {
      results.push({ outcome: 'rowTaken' });
      return;
    }
    if (columns.length > 0) {
      await tx.executeSql(
        `UPDATE ${quoteIdentifier(table)} SET ${columns.map((column) => `${quoteIdentifier(column)} = ?`).join(', ')}
         WHERE id = ?`,
        [...columns.map((column) => values[column]), recordId],
      );
    }
    await keepOwnNarrative(tx, table, current, editOf(change));
    const stored = await readRow(tx, table, recordId);
    const written = Object.fromEntries(columns.map((column) => [column, stored?.[column] ?? null]));
    results.push({ outcome: 'written', written, savedMeanwhile });
  });
  return results[0] ?? { outcome: 'rowGone' };
}
