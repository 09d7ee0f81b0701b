// A session has one narrative: a text with its outline. When two devices have written one each, the one that reached the
// server first stays whole, and the other is kept for its author.

import { NOTE_CONCEPT_IDS } from '../../../config/sessionCodes';
import type { PendingChange, SqlRow, SqlRunner } from '../../../database/base/types';
import { combineGuids } from '../../../ground/ids/ids';
import { keepReplacedNote } from '../../../queries/notes/replacedNotes';
import {
  collapseWhitespace,
  observationNoteText,
  VALUE_TEXT_COLUMN,
} from '../../../shared/observations/observationNotes';
import { parseJsonFields } from '../../../shared/text/parseJson';
import { dirtyColumnsOf } from '../push/rows/rowChanges';
import { readRow } from './localForm';
import { fieldValue, keyOf } from './rowFields';

type Row = Readonly<Record<string, unknown>>;

const OUTLINE_COLUMN = 'kvt_valuejson';

const isNarrative = (table: string, row: Row): boolean =>
  table === 'msemr_observation' &&
  String(fieldValue(row, 'msemr_code_id')).toLowerCase() === NOTE_CONCEPT_IDS.SESSION_NARRATIVE;

/** The row that every device creates for the first note of a session. */
export function isFirstNarrative(table: string, row: Row): boolean {
  if (!isNarrative(table, row)) return false;
  const sessionId = String(fieldValue(row, 'kvt_encounterservice_id'));
  const id = combineGuids(NOTE_CONCEPT_IDS.SESSION_NARRATIVE, sessionId);
  return id.toLowerCase() === String(fieldValue(row, 'id')).toLowerCase();
}

/** The outline that belongs to the text that stays. */
export function outlineOf(
  text: string | null,
  { table, local, server }: { readonly table: string; readonly local: Row; readonly server: Row },
): SqlRow {
  if (!isNarrative(table, local) || keyOf(server, OUTLINE_COLUMN) === undefined) return {};
  const owner = [server, local].find((row) => noteOf(row) === observationNoteText(text));
  return owner ? { [OUTLINE_COLUMN]: (fieldValue(owner, OUTLINE_COLUMN) ?? null) as string | null } : {};
}

interface OwnEdit {
  /** The changed columns, in lower case; null when the whole row counts as changed. */
  readonly dirty: ReadonlySet<string> | null;
  readonly base: Row | null;
}

export const editOf = ({ dirtyFields, baseValues }: PendingChange): OwnEdit => ({
  dirty: dirtyColumnsOf(dirtyFields),
  base: parseJsonFields(baseValues),
});

/** To be called in the transaction that has written over the row, with the row from before. */
export async function keepOwnNarrative(
  tx: SqlRunner,
  table: string,
  before: SqlRow | null,
  { dirty, base }: OwnEdit,
): Promise<void> {
  if (!before || !isNarrative(table, before)) return;
  const text = noteOf(before);
  const hasBase = base !== null && keyOf(base, VALUE_TEXT_COLUMN) !== undefined;
  const isOwn = hasBase ? !isSameText(noteOf(base), text) : (dirty?.has(VALUE_TEXT_COLUMN) ?? true);
  const sessionId = before.kvt_encounterservice_id;
  if (!isOwn || isSameText(text, '') || !sessionId) return;
  const stored = await readRow(tx, table, String(before.id));
  if (stored && isSameText(noteOf(stored), text)) return;
  await keepReplacedNote(tx, String(sessionId), text);
}

const noteOf = (row: Row): string => observationNoteText(fieldValue(row, VALUE_TEXT_COLUMN));

/** The server may keep white space in another form. */
const isSameText = (one: string, other: string): boolean =>
  collapseWhitespace(one) === collapseWhitespace(other);
