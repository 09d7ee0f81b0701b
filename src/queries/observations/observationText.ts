// Changes of an observation's note text that leave the note itself alone, and their merge with the server's copy.
import type { SqlRow } from '../../database/base/types';
import {
  appendExclusionEvents,
  applyIncludeInNarrative,
  markSeenBy,
  mergeSeenByText,
  parseObservationNote,
  VALUE_TEXT_COLUMN,
  withSeenByMarkers,
} from '../../shared/observations/observationNotes';
import { changeObservation } from '../changeObservation';
import { signedInUserId } from '../signedInUser';

/** Whether the note goes into the session narrative. */
export async function setObservationIncludeInNarrative(
  observationId: string,
  include: boolean,
): Promise<void> {
  await changeObservation(observationId, (stored) => {
    const { text, events, seenBy } = parseObservationNote(stored[VALUE_TEXT_COLUMN]);
    const note = appendExclusionEvents(applyIncludeInNarrative(text, include), events);
    return { [VALUE_TEXT_COLUMN]: withSeenByMarkers(note, seenBy) || null };
  });
}

/**
 * What is stored once the text has replaced the stored one. Devices with an earlier version keep a note that comes back as
 * null, and the next of them to mark it as read would bring it back here: an emptied one leaves the read mark of who
 * emptied it.
 */
export function replacingValueText(text: string, stored: unknown): string | null {
  return text === '' && stored ? markSeenBy(null, signedInUserId()) : text || null;
}

export function isValueTextOnlyObservationChange(
  table: string,
  dirtyFields: Iterable<string> | null | undefined,
): boolean {
  const names = [...(dirtyFields ?? [])];
  return table === 'msemr_observation' && names.length === 1 && isValueText(names[0]);
}

/** The column as the row spells it. */
export function findValueTextKey(row: Readonly<Record<string, unknown>>): string | undefined {
  return Object.keys(row).find(isValueText);
}

/** Null when the change is of another kind, has no base, or edited the note itself. */
export function mergeValueTextConflict(
  change: {
    tableName: string;
    dirtyFields: Iterable<string> | null | undefined;
    base: SqlRow | null | undefined;
  },
  localRow: Readonly<Record<string, unknown>>,
  serverRow: Readonly<Record<string, unknown>>,
): { text: string | null } | null {
  if (!change.base || !isValueTextOnlyObservationChange(change.tableName, change.dirtyFields)) return null;
  const textOf = (row: Readonly<Record<string, unknown>>) => {
    const key = findValueTextKey(row);
    return key === undefined ? undefined : ((row[key] ?? null) as string | null);
  };
  const [server, local, base] = [textOf(serverRow), textOf(localRow), textOf(change.base)];
  if (server === undefined || local === undefined || base === undefined) return null;
  return mergeSeenByText(server, local, base);
}

const isValueText = (column: string | undefined): boolean => column?.toLowerCase() === VALUE_TEXT_COLUMN;
