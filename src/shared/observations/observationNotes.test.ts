/*
 * Checks the line format of a stored note in both directions: texts are parsed into note, include
 * flag, exclusion trail and reader marks, and built again from those parts. The tests share fixed
 * events and their written lines, which none of them changes. Typed text must not turn into
 * machine lines, and audit lines and reader marks must not pile up when they are added again or
 * merged.
 */
import { expect, test } from 'vitest';
import { randomNumbers } from '../../../tests/syncDevices/randomNumbers';
import {
  appendExclusionEvent,
  appendExclusionEvents,
  applyIncludeInNarrative,
  dedupeExclusionAuditLines,
  type ExclusionEvent,
  INCLUDE_IN_NARRATIVE_MARKER,
  isSeenCurrentForSession,
  lastExclusionEvent,
  markSeenBy,
  mergeSeenByText,
  observationNoteText,
  parseExclusionEvents,
  parseObservationNote,
  parseSeenByMarkers,
  replaceObservationNoteText,
  typedNoteText,
  withSeenByMarkers,
} from './observationNotes';

const AT = '2026-03-02T10:00:00.000Z';
const excluded: ExclusionEvent = {
  kind: 'excluded',
  reason: 'fire drill',
  actorName: 'Ana Ruiz',
  occurredAt: AT,
  ratio: '3/4 x4',
};
const restored: ExclusionEvent = { kind: 'restored', reason: '', actorName: 'Bo on Duty', occurredAt: AT };
const EXCLUDED_LINE = `[Excluded from analysis] fire drill {ratio:3/4 x4} — Ana Ruiz on ${AT}`;
const RESTORED_LINE = `[Restored to analysis] — Bo on Duty on ${AT}`;

test('a whole stored text is taken apart and put together again', () => {
  const stored = `[include-in-narrative]\nGood day\n\nCalm\n${EXCLUDED_LINE}\n${RESTORED_LINE}\n[seen-by:u1:s1]\n[seen-by:u2]`;
  const note = parseObservationNote(stored);
  expect(note).toEqual({
    text: 'Good day\n\nCalm',
    includeInNarrative: true,
    events: [excluded, restored],
    seenBy: new Map([
      ['u1', 's1'],
      ['u2', null],
    ]),
  });
  // Flag first, then trail, then marks: the include marker counts only at the very start of the
  // note, and the marks stand last in the stored text.
  const composed = appendExclusionEvents(applyIncludeInNarrative(note.text, true), note.events);
  expect(withSeenByMarkers(composed, note.seenBy)).toBe(stored);
  expect(replaceObservationNoteText(stored, ' New ')).toBe(
    `[include-in-narrative]\nNew\n${EXCLUDED_LINE}\n${RESTORED_LINE}`,
  );
  // A blank note also loses the include marker, since applyIncludeInNarrative adds it only to text
  // that is not blank; the trail stays.
  expect(replaceObservationNoteText(stored, '  ')).toBe(`${EXCLUDED_LINE}\n${RESTORED_LINE}`);
});

test.each([
  ['the marker without a line feed', '[include-in-narrative]'],
  ['the marker with text behind it', '[include-in-narrative] x\ny'],
  ['the marker after a blank', ' [include-in-narrative]\nx'],
  ['a reader without a name', 'x\n[seen-by:]'],
  ['a mark with two sessions', 'x\n[seen-by:u:s:t]'],
  ['a mark with a carriage return', 'x\n[seen-by:u]\r\ny'],
  ['an audit line without a time', '[Excluded from analysis] x — Ana'],
])('%s is note text', (_case, stored) => {
  const { text, includeInNarrative, events, seenBy } = parseObservationNote(stored);
  // Marks are matched before carriage returns are stripped, so a mark line that ends in one is no
  // mark. The trail parser then drops the return, which is the only change to the text.
  expect(text).toBe(stored.replace('\r', ''));
  expect([includeInNarrative, events.length, seenBy.size]).toEqual([false, 0, 0]);
});

// An empty reason leaves two spaces before the dash, and the pattern of the line needs both to
// match. With `a — b` the greedy group runs up to the second dash, so Ana Ruiz is still the name.
test.each<[string, Partial<ExclusionEvent>, string]>([
  ['white space and no name', { reason: '  a \n b ', actorName: ' ' }, 'a b — Unknown user'],
  ['a dash in the reason', { reason: 'a — b' }, 'a — b — Ana Ruiz'],
  ['a reason that ends like a ratio', { reason: 'a {ratio:1/2}' }, 'a {ratio:1/2} {ratio:} — Ana Ruiz'],
  ['an empty reason', { reason: '' }, ' — Ana Ruiz'],
])('an event with %s reads back whole', (_case, fields, line) => {
  const { ratio: _ratio, ...event } = { ...excluded, ...fields };
  const written = appendExclusionEvent('note\r\n\n', event);
  expect(written).toBe(`note\n[Excluded from analysis] ${line} on ${AT}`);
  const reason = event.reason.trim().replace(/\s+/g, ' ');
  const actorName = event.actorName.trim() || 'Unknown user';
  expect(parseExclusionEvents(written)).toEqual({
    originalText: 'note',
    events: [{ ...event, reason, actorName }],
  });
});

test('typed lines stay the person’s own, whatever they read like', () => {
  const ownLines = [
    'Good day',
    '',
    EXCLUDED_LINE,
    `${RESTORED_LINE}\r`,
    '[seen-by:u1:s1]',
    INCLUDE_IN_NARRATIVE_MARKER,
  ];
  for (let seed = 0; seed < 200; seed += 1) {
    const random = randomNumbers(seed);
    const typed = Array.from({ length: 5 }, () => random.pick(ownLines)).join('\n');
    const before = random.pick([null, 'old', `[include-in-narrative]\nold\n${EXCLUDED_LINE}`]);
    const { includeInNarrative, events } = parseObservationNote(before);
    const stored = replaceObservationNoteText(before, typed);
    const note = parseObservationNote(stored);
    // Words are compared, not strings: the round trip trims the ends, drops carriage returns and
    // puts a space ahead of lines that read like machine ones.
    const words = (text: string) => text.split(/\s+/).filter(Boolean);
    expect(words(note.text)).toEqual(words(typed));
    const isIncluded = includeInNarrative && typed.trim() !== '';
    expect(note).toMatchObject({ includeInNarrative: isIncluded, events, seenBy: new Map() });
    // A second edit of it changes nothing more.
    expect(observationNoteText(replaceObservationNoteText(stored, note.text))).toBe(note.text);
  }
  expect(typedNoteText(' a\n b ')).toBe('a\n b');
});

test('a trail holds each line once, whatever its line ends', () => {
  const once = appendExclusionEvent(null, excluded);
  // The trailing line break is cut before the search for the same line, so nothing is added.
  expect(appendExclusionEvent(`${once}\r\n`, excluded)).toBe(once);
  expect(parseExclusionEvents(`a\r\n${EXCLUDED_LINE}\r\nlost\n${RESTORED_LINE}`)).toEqual({
    originalText: 'a',
    events: [excluded, restored],
  });
  expect(lastExclusionEvent([excluded, restored])).toBe(excluded);
  const lines = ['a', 'a', EXCLUDED_LINE, RESTORED_LINE];
  // Both `a` lines stay, as only audit lines are checked for repeats.
  expect(dedupeExclusionAuditLines([...lines, EXCLUDED_LINE, RESTORED_LINE].join('\n'))).toBe(
    lines.join('\n'),
  );
});

test('a reading is marked once per reader and session', () => {
  expect(markSeenBy(null, 'u1', 's1')).toBe('[seen-by:u1:s1]');
  // An empty session reads as null and is written without its colon. The mark of u1 keeps its
  // place because setting an existing Map key does not move it.
  expect(markSeenBy('x\n[seen-by:u1:s1]\n[seen-by:u2:]', 'u1', 's2')).toBe(
    'x\n[seen-by:u1:s2]\n[seen-by:u2]',
  );
  // Null says that there is nothing to store: the mark is there already, an empty session equals
  // none, or no reader is known.
  expect(markSeenBy('x\n[seen-by:u1:s1]', 'u1', 's1')).toBeNull();
  expect(markSeenBy('x\n[seen-by:u1]', 'u1', '')).toBeNull();
  expect(markSeenBy('x', null)).toBeNull();
  // Another sign-in may write the id in capitals.
  expect(markSeenBy('x\n[seen-by:u1:s1]', 'U1', 's2')).toBe('x\n[seen-by:u1:s2]');

  const { seenBy } = parseSeenByMarkers('[seen-by:u1:s1]\n[seen-by:u2]');
  const isCurrent = (user: string, session: string | null) => isSeenCurrentForSession(seenBy, user, session);
  expect([isCurrent('u1', 's1'), isCurrent('u3', 's1'), isCurrent('u2', null)]).toEqual([true, true, true]);
  // U2 finds the mark of u2, whose null session is not s1; a reader without a mark would have
  // given true, as u3 does above.
  expect([isCurrent('u1', 's2'), isCurrent('U2', 's1')]).toEqual([false, false]);
});

test.each([
  [
    'joins the marks of both sides',
    'x\n[seen-by:b]',
    'x\n[seen-by:a:s]',
    'x',
    'x\n[seen-by:b]\n[seen-by:a:s]',
  ],
  ['leaves a note alone that the server changed', 'y', 'x\n[seen-by:a]', 'x', 'y'],
  [
    'changes nothing when the server has the mark',
    'x\n\n[seen-by:a]',
    'x\n[seen-by:a]',
    'x',
    'x\n\n[seen-by:a]',
  ],
  ['keeps an absent text absent', null, null, null, null],
])('a merge %s', (_case, server, local, base, text) => {
  // A wrapped null is a merged text that is absent, while a bare null would mean that no merge was
  // made. The server's blank line survives because its text is returned untouched when no mark is
  // missing.
  expect(mergeSeenByText(server, local, base)).toEqual({ text });
});

test('a local change of the note itself is not merged', () => {
  expect(mergeSeenByText('x', 'z\n[seen-by:a]', 'x')).toBeNull();
});
