// An observation's text and its status belong together: an exclusion from analysis is a line in the one and a value of the
// other. Both are put together from what the device and the server hold.

import type { SqlRow } from '../../../database/base/types';
import { isExcludedStatus } from '../../../queries/observations/exclusionStatus';
import { mergeNoteTexts } from '../../../shared/observations/mergeNoteTexts';
import {
  observationNoteText,
  parseExclusionEvents,
  VALUE_TEXT_COLUMN,
} from '../../../shared/observations/observationNotes';
import { fieldValue, keyOf } from './rowFields';
import { isFirstNarrative, outlineOf } from './sessionNarrative';

type Row = Readonly<Record<string, unknown>>;

const STATUS_COLUMN = 'msemr_status';

interface ObservationSides {
  local: Row;
  server: Row;
  /** The row that the local change was made from. */
  base: Row | null;
  /** What this device has sent without an answer, the newest last: the server may have it. */
  sent?: readonly Row[];
}

/** The columns that are decided here: none in another table, and the status only where the text tells whose counts. */
export function mergeObservationState(
  table: string,
  { local, server, base, sent = [] }: ObservationSides,
): SqlRow {
  if (table !== 'msemr_observation' || keyOf(server, VALUE_TEXT_COLUMN) === undefined) return {};
  const textOf = (row: Row) => (fieldValue(row, VALUE_TEXT_COLUMN) ?? null) as string | null;
  const [ours, theirs] = [textOf(local), textOf(server)];
  // Whoever begins the note of a session has seen none.
  const unseen = !base && isFirstNarrative(table, local) ? null : undefined;
  const holdsText = (row: Row) => keyOf(row, VALUE_TEXT_COLUMN) !== undefined;
  // A note that this device has sent is no change of somebody else, whatever the server's text has beside it.
  const own = sent.findLast(
    (row) => holdsText(row) && observationNoteText(textOf(row)) === observationNoteText(theirs),
  );
  const origin = own ?? (base && holdsText(base) ? base : null);
  const before = origin ? textOf(origin) : unseen;
  // What was sent with the same note, such as an exclusion or a reader's mark, may not have arrived.
  const isUnchanged = ours === before && !own;
  const isKnown =
    theirs === before || [base, ...sent].some((row) => row && holdsText(row) && textOf(row) === theirs);
  const text = isUnchanged ? theirs : isKnown ? ours : mergeNoteTexts(theirs, ours, before);

  const newest = parseExclusionEvents(text).events.at(-1);
  const statuses = [server, local].map((row) => fieldValue(row, STATUS_COLUMN) as SqlRow[string]);
  const fitting = statuses.filter((status) => isExcludedStatus(status) === (newest?.kind === 'excluded'));
  const state: SqlRow = { [VALUE_TEXT_COLUMN]: text, ...outlineOf(text, { table, local, server }) };
  if (newest && fitting.length === 1) state[STATUS_COLUMN] = fitting[0] ?? null;
  return state;
}
