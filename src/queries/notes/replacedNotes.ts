// Session notes that were written here and gave way to another one: of two devices that save a note for one session, the
// server keeps the first. The words stay on the device until their author has decided about them.
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { generateId } from '../../ground/ids/ids';

export interface NoteContent {
  readonly text: string;
  /** Of its configured sections, as it was stored with the text. */
  readonly outline: string | null;
}

export interface ReplacedNote extends NoteContent {
  /** Names the entry, not a record. */
  readonly id: string;
}

export interface UntoldNote {
  readonly id: string;
  /** Of the session. */
  readonly startsAt: string | null;
}

const PREFIX = 'ReplacedSessionNote:';
const entriesOf = (sessionId: string) => `${PREFIX}${sessionId.toLowerCase()}:`;

/**
 * To be called in the transaction that puts the other note in its place. The same words are kept once: several screens may
 * find them at the same time.
 */
export async function keepReplacedNote(db: SqlRunner, sessionId: string, note: NoteContent): Promise<void> {
  const entries = entriesOf(sessionId);
  await db.executeSql(
    `INSERT INTO AppLocalVariable (variable_name, variable_value) SELECT ?, ? WHERE NOT EXISTS (
       SELECT 1 FROM AppLocalVariable
       WHERE CASE WHEN substr(variable_name, 1, ?) = ? THEN variable_value ->> 'text' END = ?)`,
    [entries + generateId(), JSON.stringify(note), entries.length, entries, note.text],
  );
}

/** The oldest first. */
export async function readReplacedNotes(sessionId: string): Promise<ReplacedNote[]> {
  const rows = await databaseService.executeSql<{ id: string; note: string }>(
    `SELECT variable_name AS id, variable_value AS note FROM AppLocalVariable
     WHERE substr(variable_name, 1, ?) = ? ORDER BY rowid`,
    [entriesOf(sessionId).length, entriesOf(sessionId)],
  );
  return rows.map(({ id, note }) => {
    const { text, outline }: NoteContent = JSON.parse(note);
    return { id, text, outline };
  });
}

/** Of all sessions. */
export async function countReplacedNotes(): Promise<number> {
  const [row] = await databaseService.executeSql<{ n: number }>(
    'SELECT COUNT(*) AS n FROM AppLocalVariable WHERE substr(variable_name, 1, ?) = ?',
    [PREFIX.length, PREFIX],
  );
  return row?.n ?? 0;
}

export const dropReplacedNote = ({ id }: Pick<ReplacedNote, 'id'>): Promise<void> =>
  databaseService.deleteLocalVariable(id);

export function readUntoldReplacedNotes(): Promise<UntoldNote[]> {
  return databaseService.executeSql<UntoldNote>(
    `SELECT kept.variable_name AS id, ea.kvt_periodstart AS startsAt
     FROM AppLocalVariable kept LEFT JOIN kvt_encounterassignment ea
       ON lower(ea.id) = substr(kept.variable_name, ?, 36)
     WHERE substr(kept.variable_name, 1, ?) = ? AND kept.variable_value ->> 'isTold' IS NULL
     ORDER BY kept.rowid`,
    [PREFIX.length + 1, PREFIX.length, PREFIX],
  );
}

export async function markToldOfReplacedNotes(notes: readonly Pick<UntoldNote, 'id'>[]): Promise<void> {
  for (const { id } of notes) {
    await databaseService.executeSql(
      "UPDATE AppLocalVariable SET variable_value = json_set(variable_value, '$.isTold', 1) WHERE variable_name = ?",
      [id],
    );
  }
}
