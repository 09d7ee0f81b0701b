/*
 * Runs mergeNoteTexts over a table of edits made to one stored text on two sides. Comparing whole
 * strings checks the order of the lines as well as what was kept.
 */
import { expect, it } from 'vitest';
import { mergeNoteTexts } from './mergeNoteTexts';

const EXCLUDED = '[Excluded from analysis] Ill — Ana Reyes on 2030-01-02T10:00:00.000Z';
/**
 * A day before the exclusion, so by time the restore comes first in the merged trail.
 */
const RESTORED = '[Restored to analysis] — Ben Ito on 2030-01-01T10:00:00.000Z';
const INCLUDED = '[include-in-narrative]';
const [ANA, BEN] = ['[seen-by:ana]', '[seen-by:ben]'];

const lines = (...parts: string[]) => parts.join('\n');

it.each<
  [name: string, base: string | null | undefined, local: string | null, server: string, merged: string]
>([
  ['a comment and an exclusion', null, 'Calm', EXCLUDED, lines('Calm', EXCLUDED)],
  ['an exclusion and a comment', null, EXCLUDED, 'Calm', lines('Calm', EXCLUDED)],
  ['two comments', 'Calm', 'Tired', 'Awake', 'Awake'],
  ['an emptied comment and an exclusion', 'Calm', null, lines('Calm', EXCLUDED), EXCLUDED],
  ['two trails, by their times', null, EXCLUDED, RESTORED, lines(RESTORED, EXCLUDED)],
  [
    'the mark for the session note and a comment',
    'Calm',
    lines(INCLUDED, 'Calm'),
    'Tired',
    lines(INCLUDED, 'Tired'),
  ],
  ['two readers', 'Calm', lines('Calm', ANA), lines('Calm', BEN), lines('Calm', BEN, ANA)],
  ['a reader and a new comment', 'Calm', lines('Calm', ANA), 'Tired', 'Tired'],
  ['a new comment and a reader', 'Calm', 'Tired', lines('Calm', BEN), 'Tired'],
  ['a comment whose former text nobody knows', undefined, 'Calm', EXCLUDED, lines('Calm', EXCLUDED)],
])('keeps the parts of both: %s', (_, base, local, server, merged) => {
  // The table reads base, local, server, but the function takes the server's text first; swapping
  // those two would turn the row of two comments from Awake to Tired.
  expect(mergeNoteTexts(server, local, base)).toBe(merged);
});
