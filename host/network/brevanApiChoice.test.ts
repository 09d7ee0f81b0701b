/*
 * Runs the file store in a fresh temporary directory for each test. Failures are made by replacing
 * single functions of the real fs with one that throws.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createBrevanApiChoiceFileStore } from './brevanApiChoice';

let dir: string;
let file: string;

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'choice-'));
  file = path.join(dir, 'choice.json');
});
afterEach(() => fs.rmSync(dir, { recursive: true }));

test('keeps the choice as one JSON word, and refuses everything else', () => {
  const store = createBrevanApiChoiceFileStore(file, fs);
  expect(store.get()).toBeNull();
  expect(store.set('production')).toBe(true);
  expect(fs.readFileSync(file, 'utf8')).toBe('"production"');
  for (const other of ['', null, 'Staging', 'development']) expect(store.set(other)).toBe(false);
  expect(store.get()).toBe('production');
  expect(fs.readdirSync(dir)).toEqual(['choice.json']);
});

// The last two aren't JSON, so parsing throws; the others parse but are neither of the two words.
test.each(['"Staging"', '{"choice":"staging"}', '1', 'staging', ''])(
  '%s in the file is no choice',
  (text) => {
    fs.writeFileSync(file, text);
    expect(createBrevanApiChoiceFileStore(file, fs).get()).toBeNull();
  },
);

const fail = () => {
  throw new Error('refused');
};

// After a failed rename the store writes the file directly, which leaves 'staging'; if that fails
// too, it removes the file. Even the successful direct write is told as a failure, because the
// first error is thrown on.
test.each([
  ['the rename fails', { renameSync: fail }, 'staging'],
  [
    'nothing can be written',
    { writeFileSync: fail, renameSync: fail },
    // Better no choice than the old one.
    null,
  ],
  ['the file is locked altogether', { writeFileSync: fail, renameSync: fail, rmSync: fail }, 'production'],
])('when %s, the failure is told and the file holds %s', (_name, broken, left) => {
  createBrevanApiChoiceFileStore(file, fs).set('production');
  // Reading stays intact, so get shows what is really left on disk.
  const store = createBrevanApiChoiceFileStore(file, { ...fs, ...broken });
  expect(store.set('staging')).toBe(false);
  expect(store.get()).toBe(left);
});
