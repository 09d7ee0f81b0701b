// The note text of an observation carries lines for machines beside the clinician's note: whether the note goes into
// the session narrative, who excluded the data point and when, who has read the note. This module knows their form.
// Other devices and the server read the same lines; nothing here throws or loses note text.

import { idsEqual } from '../ids/idsEqual';

/** The column of `msemr_observation` that holds the text. */
export const VALUE_TEXT_COLUMN = 'kvtemr_valuetext';

export const INCLUDE_IN_NARRATIVE_MARKER = '[include-in-narrative]';

export const EXCLUDED_OBSERVATION_STATUS = 'entered-in-error';
export const RESTORED_OBSERVATION_STATUS = 'final';

const EXCLUDED_MARKER = '[Excluded from analysis]';
const RESTORED_MARKER = '[Restored to analysis]';
export const EXCLUSION_AUDIT_MARKERS: readonly string[] = [EXCLUDED_MARKER, RESTORED_MARKER];

const UNKNOWN_ACTOR = 'Unknown user';
const INCLUDE_LINE = `${INCLUDE_IN_NARRATIVE_MARKER}\n`;
const SEEN_BY_START = '[seen-by:';

// Greedy groups: the last separator before the name counts, and the last " on " before the time.
const EXCLUDED_LINE = /^\[Excluded from analysis\] (.*) — (.+) on (\S+)$/s;
const RESTORED_LINE = /^\[Restored to analysis\] — (.+) on (\S+)$/s;
const RATIO_SUFFIX = /\{ratio:([^{}]*)\}$/;
const SEEN_BY_LINE = /^\[seen-by:([^:\]]+)(?::([^:\]]*))?\]$/;
const TRAILING_LINE_BREAKS = /(?:\r?\n)+$/;

export interface ExclusionEvent {
  kind: 'excluded' | 'restored';
  /** Empty for a restored data point. */
  reason: string;
  actorName: string;
  /** The time as stored. */
  occurredAt: string;
  /** The score that the data point had when it was excluded. */
  ratio?: string;
}

/** From each reader to the session in which they read the note; null for a reading outside a session. */
export type SeenByMarkers = Map<string, string | null>;

export interface ParsedObservationNote {
  /** The note without any annotation. */
  text: string;
  includeInNarrative: boolean;
  events: ExclusionEvent[];
  seenBy: SeenByMarkers;
}

export function parseObservationNote(storedText: unknown): ParsedObservationNote {
  const { text: unmarked, seenBy } = parseSeenByMarkers(storedText);
  const { originalText, events } = parseExclusionEvents(unmarked);
  const includeInNarrative = originalText.startsWith(INCLUDE_LINE);
  const text = includeInNarrative ? originalText.slice(INCLUDE_LINE.length) : originalText;
  return { text, includeInNarrative, events, seenBy };
}

export function observationNoteText(storedText: unknown): string {
  return parseObservationNote(storedText).text;
}

/**
 * A new note keeps the include flag and the trail; nobody has read it yet, so the readers' marks go. The same note once more
 * is no new one.
 */
export function replaceObservationNoteText(storedText: unknown, newText: string): string {
  const { text, includeInNarrative, events } = parseObservationNote(storedText);
  const note = typedNoteText(newText);
  if (note === text) return asText(storedText);
  return appendExclusionEvents(applyIncludeInNarrative(note, includeInNarrative), events);
}

/** What a person typed, as it may be stored. */
export const typedNoteText = (typed: string): string => withoutMachineLines(typed.trim());

/**
 * A typed line that reads like one for machines, such as one copied from another program, gets a space ahead: it stays the
 * person's own text, and excludes or marks nothing.
 */
export function withoutMachineLines(text: string): string {
  const readsLikeMachineLine = (line: string, index: number) =>
    parseAuditLine(withoutCarriageReturn(line)) !== null ||
    SEEN_BY_LINE.test(line) ||
    (index === 0 && line === INCLUDE_IN_NARRATIVE_MARKER);
  return text
    .split('\n')
    .map((line, index) => (readsLikeMachineLine(line, index) ? ` ${line}` : line))
    .join('\n');
}

export function applyIncludeInNarrative(text: string, include: boolean): string {
  return include && text.trim() !== '' ? INCLUDE_LINE + text : text;
}

/** The stored text begins with a note or a trail. One that was emptied holds only who has read it. */
export const holdsNoteSqlTest = (column: string): string =>
  `(COALESCE(${column}, '') <> '' AND substr(${column}, 1, ${SEEN_BY_START.length}) <> '${SEEN_BY_START}')`;

/** The SQL condition that a stored text begins with the include marker on a line of its own. */
export function includeInNarrativeSqlTest(column: string): string {
  return `substr(${column}, 1, ${INCLUDE_LINE.length}) = '${INCLUDE_IN_NARRATIVE_MARKER}' || char(10)`;
}

// --- Exclusion trail ----------------------------------------------------------------------------

export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** Lines after the first audit line that are none themselves belong to neither the note nor the trail. */
export function parseExclusionEvents(text: unknown): { originalText: string; events: ExclusionEvent[] } {
  const noteLines: string[] = [];
  const events: ExclusionEvent[] = [];
  for (const line of asText(text).split('\n').map(withoutCarriageReturn)) {
    const event = parseAuditLine(line);
    if (event) events.push(event);
    else if (events.length === 0) noteLines.push(line);
  }
  return { originalText: noteLines.join('\n').trimEnd(), events };
}

/** Adds the event's line at the end; a line that is there already is not repeated. */
export function appendExclusionEvent(text: unknown, event: ExclusionEvent): string {
  const body = asText(text).replace(TRAILING_LINE_BREAKS, '');
  const line = auditLine(event);
  if (body.split('\n').map(withoutCarriageReturn).includes(line)) return body;
  return body === '' ? line : `${body}\n${line}`;
}

export function appendExclusionEvents(text: string, events: readonly ExclusionEvent[]): string {
  return events.reduce<string>(appendExclusionEvent, text);
}

/** For callers outside this program. */
export function lastExclusionEvent(events: readonly ExclusionEvent[]): ExclusionEvent | null {
  return events.findLast((event) => event.kind === 'excluded') ?? null;
}

export function dedupeExclusionAuditLines(text: string): string {
  const seen = new Set<string>();
  const isFirst = (line: string) => {
    if (seen.has(line)) return false;
    seen.add(line);
    return true;
  };
  return text
    .split('\n')
    .filter((line) => parseAuditLine(line) === null || isFirst(line))
    .join('\n');
}

function parseAuditLine(line: string): ExclusionEvent | null {
  const excluded = EXCLUDED_LINE.exec(line);
  if (excluded) {
    const [, described = '', actor = '', occurredAt = ''] = excluded;
    const ratio = RATIO_SUFFIX.exec(described);
    const reason = ratio ? described.slice(0, ratio.index) : described;
    const event: ExclusionEvent = {
      kind: 'excluded',
      reason: reason.trim(),
      actorName: actor.trim(),
      occurredAt,
    };
    const score = ratio?.[1]?.trim();
    return score ? { ...event, ratio: score } : event;
  }
  const restored = RESTORED_LINE.exec(line);
  if (!restored) return null;
  const [, actor = '', occurredAt = ''] = restored;
  return { kind: 'restored', reason: '', actorName: actor.trim(), occurredAt };
}

function auditLine(event: ExclusionEvent): string {
  const signature = ` — ${collapseWhitespace(event.actorName) || UNKNOWN_ACTOR} on ${event.occurredAt}`;
  if (event.kind === 'restored') return RESTORED_MARKER + signature;
  const reason = collapseWhitespace(event.reason);
  const ratio = collapseWhitespace(event.ratio ?? '');
  // A reason that itself ends like a ratio gets an empty one behind it, so that it reads back whole.
  const score = ratio !== '' || RATIO_SUFFIX.test(reason) ? ` {ratio:${ratio}}` : '';
  return `${EXCLUDED_MARKER} ${reason}${score}${signature}`;
}

// --- Who has read the note ------------------------------------------------------------------------

export function parseSeenByMarkers(text: unknown): { text: string; seenBy: SeenByMarkers } {
  const stored = asText(text);
  const seenBy: SeenByMarkers = new Map();
  if (!stored.includes(SEEN_BY_START)) return { text: stored, seenBy };
  const rest = stored.split('\n').filter((line) => {
    const [, user, session] = SEEN_BY_LINE.exec(line) ?? [];
    if (user !== undefined) seenBy.set(user, session || null);
    return user === undefined;
  });
  return { text: rest.join('\n').trimEnd(), seenBy };
}

export function withSeenByMarkers(text: string, markers: SeenByMarkers): string {
  if (markers.size === 0) return text;
  const lines = [...markers].map(
    ([user, session]) => `${SEEN_BY_START}${user}${session ? `:${session}` : ''}]`,
  );
  const body = text.replace(/\n+$/, '');
  return (body === '' ? lines : [body, ...lines]).join('\n');
}

/** The reader as the marks spell the id: devices and sign-ins write it in other letters. */
export function readerKey(seenBy: SeenByMarkers, user: string): string {
  return [...seenBy.keys()].find((reader) => idsEqual(reader, user)) ?? user;
}

/** The text with the reader's mark, or null when it carries that very mark already. */
export function markSeenBy(
  storedText: unknown,
  user: string | null | undefined,
  value?: string | null,
): string | null {
  if (!user) return null;
  const { text, seenBy } = parseSeenByMarkers(storedText);
  const reader = readerKey(seenBy, user);
  const session = value || null;
  if (hasMark(seenBy, reader, session)) return null;
  return withSeenByMarkers(text, new Map(seenBy).set(reader, session));
}

/** False once the user has read the note anywhere but in this session. */
export function isSeenCurrentForSession(
  seenBy: SeenByMarkers,
  user: string,
  session: string | null | undefined,
): boolean {
  const reader = readerKey(seenBy, user);
  return !session || !seenBy.has(reader) || seenBy.get(reader) === session;
}

/**
 * Carries the readers' marks of a local change onto the server's current text. Null when the local change edited the
 * note itself. Marks made on an older note do not follow onto a note that the server has changed since.
 */
export function mergeSeenByText(
  serverText: string | null,
  localText: string | null,
  baseText: string | null,
): { text: string | null } | null {
  const base = parseSeenByMarkers(baseText);
  const local = parseSeenByMarkers(localText);
  if (local.text.trimEnd() !== base.text.trimEnd()) return null;
  const server = parseSeenByMarkers(serverText);
  if (server.text.trimEnd() !== base.text.trimEnd()) return { text: serverText };
  const added = [...local.seenBy].filter(([user, session]) => !hasMark(base.seenBy, user, session));
  if (added.every(([user, session]) => hasMark(server.seenBy, user, session))) return { text: serverText };
  return { text: withSeenByMarkers(server.text, new Map([...server.seenBy, ...added])) };
}

function hasMark(markers: SeenByMarkers, user: string, session: string | null): boolean {
  return markers.has(user) && markers.get(user) === session;
}

function asText(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

function withoutCarriageReturn(line: string): string {
  return line.endsWith('\r') ? line.slice(0, -1) : line;
}
