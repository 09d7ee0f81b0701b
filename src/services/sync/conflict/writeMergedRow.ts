// Writes what was decided about a conflict into the local row. What the user saved since the push read the row is left
// as it is.

import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { PendingChange, SqlRow, SqlTransaction } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { VALUE_TEXT_COLUMN } from '../../../shared/observations/observationNotes';
import { parseJsonFields } from '../../../shared/text/parseJson';
import { noteWrittenRows } from '../cycle/pullCounters';
import { isPushHoldActive } from '../push/order/pushHolds';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { changedColumns, isQueueRowGone, readRow, writeConflictBase } from './localForm';
import { editOf, keepOwnNarrative } from './sessionNarrative';

export type MergedWrite =
  | {
      outcome: 'written';
      written: SqlRow;
      /** What was decided of the columns that the user has saved since: it goes out, and the newer values after it. */
      savedMeanwhile: SqlRow;
    }
  /** Another push has the row now. */
  | { outcome: 'rowTaken' }
  /** The local row is gone, or can't be written. */
  | { outcome: 'notWritten' }
  /** A later push has settled the change. */
  | { outcome: 'settledMeanwhile' };

/** `values` and the server's row are in the stored form; `readRowBefore` is the row as the push knows it. */
export async function writeMergedRow(
  { change, context, hold }: RowAttempt,
  values: SqlRow,
  { readRowBefore, server }: { readRowBefore: SqlRow; server: SqlRow },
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
      results.push({ outcome: 'notWritten' });
      return;
    }
    const saved = changedColumns(readRowBefore, current);
    const isSaved = (column: string) => saved.has(column.toLowerCase());
    const columns = Object.keys(values).filter((column) => !isSaved(column));
    const savedMeanwhile = Object.fromEntries(Object.entries(values).filter(([column]) => isSaved(column)));
    if (!isPushHoldActive(hold)) {
      results.push({ outcome: 'rowTaken' });
      return;
    }
    const changes = Object.fromEntries(columns.map((column) => [column, values[column] ?? null]));
    if (columns.length > 0) {
      await tx.executeSql(
        `UPDATE ${quoteIdentifier(table)} SET ${columns.map((column) => `${quoteIdentifier(column)} = ?`).join(', ')}
         WHERE id = ?`,
        [...Object.values(changes), recordId],
      );
    }
    await buildOnServer(tx, change, changes, server);
    await keepOwnNarrative(tx, table, current, editOf(change));
    const stored = await readRow(tx, table, recordId);
    // Mostly the server has nothing new, and screens need not look again.
    if (stored && changedColumns(current, stored).size > 0) noteWrittenRows(1);
    const written = Object.fromEntries(columns.map((column) => [column, stored?.[column] ?? null]));
    results.push({ outcome: 'written', written, savedMeanwhile });
  });
  return results[0] ?? { outcome: 'notWritten' };
}

/**
 * What is still to be sent has seen these values of the server. Against the row as it was before, the next push would take
 * them for changes of this device, and bring them back when somebody else has changed them again.
 */
async function buildOnServer(
  tx: SqlTransaction,
  { id, tableName: table, recordId }: PendingChange,
  written: SqlRow,
  server: SqlRow,
): Promise<void> {
  const [queued] = await tx.executeSql<Pick<PendingChange, 'baseValues'>>(
    'SELECT baseValues FROM __pending_changes WHERE id = ?',
    [id],
  );
  const base = parseJsonFields(queued?.baseValues);
  if (!base || !('id' in base)) return;
  const taken = Object.entries(server).filter(
    // A merged text holds that of the server.
    ([column, value]) => column in written && (written[column] === value || column === VALUE_TEXT_COLUMN),
  );
  await writeConflictBase(tx, table, recordId, { ...base, ...Object.fromEntries(taken) });
}
