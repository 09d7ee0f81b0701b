// Puts together what two people did to the text of one observation: the note, the trail of exclusions and the marks of its
// readers stand in one column, and belong to different people.

import {
  appendExclusionEvents,
  applyIncludeInNarrative,
  type ExclusionEvent,
  parseObservationNote,
  type SeenByMarkers,
  withSeenByMarkers,
} from './observationNotes';

/**
 * The note is that of who changed it, or the server's when both did; every exclusion and restore stays. `baseText` is the
 * text that the local one was made from; undefined when nobody knows it.
 */
export function mergeNoteTexts(
  serverText: string | null,
  localText: string | null,
  baseText: string | null | undefined,
): string | null {
  const [theirs, ours] = [parseObservationNote(serverText), parseObservationNote(localText)];
  const before = baseText === undefined ? theirs : parseObservationNote(baseText);
  const isNoteTheirs = theirs.text !== before.text || ours.text === before.text;
  const missing = missingExclusionEvents(ours.events, theirs.events);
  const include = ours.includeInNarrative === before.includeInNarrative ? theirs : ours;
  const seenBy = isNoteTheirs ? readersOf(theirs, ours, before) : ours.seenBy;
  const hasNewReaders = [...seenBy].some(([user, session]) => theirs.seenBy.get(user) !== session);
  if (isNoteTheirs && include === theirs && missing.length === 0 && !hasNewReaders) return serverText;

  const note = (isNoteTheirs ? theirs : ours).text;
  const events = [...theirs.events, ...missing].sort((a, b) => timeOf(a) - timeOf(b));
  const text = appendExclusionEvents(applyIncludeInNarrative(note, include.includeInNarrative), events);
  return withSeenByMarkers(text, seenBy) || null;
}

/** The events of this device that the server's trail lacks. */
export const missingExclusionEvents = (
  local: readonly ExclusionEvent[],
  server: readonly ExclusionEvent[],
): ExclusionEvent[] => local.filter((event) => !server.some((other) => isSameEvent(event, other)));

const isSameEvent = (a: ExclusionEvent, b: ExclusionEvent): boolean =>
  a.kind === b.kind && a.occurredAt === b.occurredAt && a.actorName === b.actorName;

const timeOf = ({ occurredAt }: ExclusionEvent): number => Date.parse(occurredAt) || 0;

interface ReadNote {
  text: string;
  seenBy: SeenByMarkers;
}

/** Who has read an older note has not read the one that took its place. */
function readersOf(theirs: ReadNote, ours: ReadNote, before: ReadNote): SeenByMarkers {
  if (theirs.text !== before.text) return theirs.seenBy;
  const added = [...ours.seenBy].filter(
    ([user, session]) => !before.seenBy.has(user) || before.seenBy.get(user) !== session,
  );
  return new Map([...theirs.seenBy, ...added]);
}
