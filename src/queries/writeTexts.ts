// Names and other texts that several people can change. Each is only written over the one that its writer was shown.
import type { SqlRow } from '../database/base/types';
import type { SentTableName } from '../database/tables/schema/TABLES';
import { mergeEditedText } from '../shared/edits/mergeEdit';
import { type QueuedWriter, updateRow } from './queuedWrites';

export interface EditedText {
  readonly column: string;
  /** Its name in the form, which a `ChangedMeanwhileError` carries. */
  readonly field: string;
  readonly text: string;
  /** Undefined replaces whatever is stored. */
  readonly shown: string | undefined;
}

/**
 * An emptied text is stored as null, and nothing is written for one that is as it was. False when there is no such row.
 * Rejects with `ChangedMeanwhileError` when somebody else has changed a text since.
 */
export async function writeTexts(
  tx: QueuedWriter,
  table: SentTableName,
  id: string,
  texts: readonly EditedText[],
  now?: string,
): Promise<boolean> {
  const [stored] = await tx.executeSql<SqlRow>(`SELECT * FROM ${table} WHERE id = ?`, [id]);
  if (!stored) return false;
  const merged = texts.map(({ column, field, text, shown }): [column: string, text: string | null] => [
    column,
    (shown === undefined ? text : mergeEditedText(shown, text, stored[column] as string | null, field)) ||
      null,
  ]);
  const fields = merged.filter(([column, text]) => text !== (stored[column] || null));
  return fields.length === 0 || updateRow(tx, table, id, Object.fromEntries(fields), now);
}
