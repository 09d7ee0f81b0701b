// Session notes that were written here and gave way to another one: of two devices that save a note for one session, the
// server keeps the first. The words stay on the device until the session is submitted from it.
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { generateId } from '../../ground/ids/ids';

const entriesOf = (sessionId: string) => `ReplacedSessionNote:${sessionId.toLowerCase()}:`;

/**
 * To be called in the transaction that puts the other note in its place. The same words are kept once: several screens may
 * find them at the same time.
 */
export async function keepReplacedNote(db: SqlRunner, sessionId: string, text: string): Promise<void> {
  const entries = entriesOf(sessionId);
  await db.executeSql(
    `INSERT INTO AppLocalVariable (variable_name, variable_value) SELECT ?, ? WHERE NOT EXISTS (
       SELECT 1 FROM AppLocalVariable
       WHERE CASE WHEN substr(variable_name, 1, ?) = ? THEN variable_value ->> 'text' END = ?)`,
    [entries + generateId(), JSON.stringify({ text }), entries.length, entries, text],
  );
}

/** The oldest first. */
export async function readReplacedNotes(sessionId: string): Promise<string[]> {
  const entries = entriesOf(sessionId);
  const rows = await databaseService.executeSql<{ text: string }>(
    `SELECT variable_value ->> 'text' AS text FROM AppLocalVariable
     WHERE substr(variable_name, 1, ?) = ? ORDER BY rowid`,
    [entries.length, entries],
  );
  return rows.map(({ text }) => text);
}

export async function dropReplacedNotes(sessionId: string): Promise<void> {
  const entries = entriesOf(sessionId);
  await databaseService.executeSql('DELETE FROM AppLocalVariable WHERE substr(variable_name, 1, ?) = ?', [
    entries.length,
    entries,
  ]);
}
