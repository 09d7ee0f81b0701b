// Writes what was decided about a conflict into the local row. What the user saved since the push read the row is left
// as it is.

import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { PendingChange, SqlRow } from '../../../database/base/types';
import { inTransaction } from '../../../queries/queuedWrites';
import { VALUE_TEXT_COLUMN } from '../../../shared/observations/observationNotes';
import { parseJsonFields } from '../../../shared/text/parseJson';
import { noteWrittenRows } from '../cycle/pullCounters';
import { isPushHoldActive } from '../push/order/pushHolds';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { changedColumns, readRow, writeConflictBase } from './localForm';
import { mergeObservationState } from './mergeObservationState';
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
export function writeMergedRow(
  { change, context, hold }: RowAttempt,
  values: SqlRow,
  { readRowBefore, server }: { readRowBefore: SqlRow; server: SqlRow },
): Promise<MergedWrite> {
  const { id, tableName: table, recordId } = change;
  return inTransaction(async (tx) => {
    context.beforeWrite();
    const [queued] = await tx.executeSql<Pick<PendingChange, 'baseValues'>>(
      'SELECT baseValues FROM __pending_changes WHERE id = ?',
      [id],
    );
    if (!queued) return { outcome: 'settledMeanwhile' };
    const current = await readRow(tx, table, recordId);
    if (!current) return { outcome: 'notWritten' };
    if (!isPushHoldActive(hold)) return { outcome: 'rowTaken' };

    const saved = changedColumns(readRowBefore, current);
    const isSaved = (column: string) => saved.has(column.toLowerCase());
    const columns = Object.keys(values).filter((column) => !isSaved(column));
    const savedMeanwhile = Object.fromEntries(Object.entries(values).filter(([column]) => isSaved(column)));
    // A text holds what several people added to it, exclusions from analysis among it: what was saved since is one more part.
    const state =
      VALUE_TEXT_COLUMN in savedMeanwhile
        ? mergeObservationState(table, { local: current, server: values, base: readRowBefore })
        : {};
    const changes: SqlRow = {
      ...Object.fromEntries(columns.map((column) => [column, values[column] ?? null])),
      ...state,
    };
    const names = Object.keys(changes);
    if (names.length > 0) {
      await tx.executeSql(
        `UPDATE ${quoteIdentifier(table)} SET ${names.map((column) => `${quoteIdentifier(column)} = ?`).join(', ')}
         WHERE id = ?`,
        [...Object.values(changes), recordId],
      );
    }
    const base = parseJsonFields(queued.baseValues);
    if (base && 'id' in base) {
      await writeConflictBase(tx, table, recordId, { ...base, ...takenValues(server, changes) });
    }
    await keepOwnNarrative(tx, table, current, editOf(change));
    const stored = await readRow(tx, table, recordId);
    // Mostly the server has nothing new, and screens need not look again.
    if (stored && changedColumns(current, stored).size > 0) noteWrittenRows(1);
    const written = Object.fromEntries(columns.map((column) => [column, stored?.[column] ?? null]));
    return { outcome: 'written', written, savedMeanwhile };
  });
}

/**
 * The server's values that the local row has taken over: the queued change builds on them from now on, as after a pull. A
 * merged text holds that of the server.
 */
const takenValues = (server: SqlRow, written: SqlRow): SqlRow =>
  Object.fromEntries(
    Object.entries(server).filter(
      ([column, value]) => column in written && (written[column] === value || column === VALUE_TEXT_COLUMN),
    ),
  );
