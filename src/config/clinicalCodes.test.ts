/*
 * Checks how stored clinical codes are read: chaining, step answers, prompting and session status.
 * Plain functions are called directly, while the SQL conditions run in an in-memory SQLite
 * database, since their handling of case, NULL and number types shows only when SQLite evaluates
 * them.
 */
import Database from 'better-sqlite3-multiple-ciphers';
import { expect, test } from 'vitest';
import { GOALTARGET_MEASURE_PROMPT_FADING, promptFadingConfiguredSql } from './measures';
import { encounterNotCancelledSql } from './sessionCodes';
import {
  TA_CHAINING_ANY_ORDER,
  TA_CHAINING_BACKWARD,
  TA_CHAINING_FORWARD,
  TA_YES_ID,
  taStepAnswerFromConceptId,
  taTaughtSteps,
} from './taskAnalysis';

// Part of a step does not count, so 2.7 teaches two, yet a forward count of 0 still teaches the
// first. Backward takes its steps from the end.
test.each([
  [TA_CHAINING_FORWARD, 2.7, 'ab'],
  [TA_CHAINING_FORWARD, 0, 'a'],
  [TA_CHAINING_FORWARD, 5, 'abcde'],
  [TA_CHAINING_BACKWARD, 2, 'de'],
  [TA_CHAINING_BACKWARD, null, 'abcde'],
  [TA_CHAINING_ANY_ORDER, 2, 'abcde'],
])('chaining %s with count %s teaches "%s"', (chaining, count, taught) => {
  expect(taTaughtSteps([...'abcde'], chaining, count).join('')).toBe(taught);
});

test('a step answer is recognised by its exact id', () => {
  expect(taStepAnswerFromConceptId(TA_YES_ID)).toBe('independent');
  expect(taStepAnswerFromConceptId(TA_YES_ID.toUpperCase())).toBe('notCompleted');
});

test('prompting is configured only by a detail code that exists', () => {
  const db = new Database(':memory:');
  db.exec(`
    CREATE TABLE msemr_codeableconcept (id TEXT);
    CREATE TABLE kvtemr_goaltarget (id TEXT, kvtemr_measure_id TEXT, kvtemr_detailcode_id TEXT);
    INSERT INTO msemr_codeableconcept VALUES ('mode');
    INSERT INTO kvtemr_goaltarget VALUES
      ('configured', '${GOALTARGET_MEASURE_PROMPT_FADING}', 'mode'),
      ('in capitals', '${GOALTARGET_MEASURE_PROMPT_FADING.toUpperCase()}', 'mode'),
      ('dangling', '${GOALTARGET_MEASURE_PROMPT_FADING}', 'gone'),
      ('empty', '${GOALTARGET_MEASURE_PROMPT_FADING}', NULL),
      ('other', 'other', 'mode');
  `);
  const sql = `SELECT id FROM kvtemr_goaltarget gt WHERE ${promptFadingConfiguredSql('gt')}`;
  expect(db.prepare(sql).pluck().all()).toEqual(['configured', 'in capitals']);
  db.close();
});

test('a canceled session is recognised by label, code text and code number', () => {
  const db = new Database(':memory:');
  const sql = `SELECT ${encounterNotCancelledSql('e')} FROM (SELECT ? AS statuscode) e`;
  const isKept = (status: unknown) => db.prepare(sql).pluck().get(status) === 1;
  // The code number is a bigint so that it binds as an integer; a plain number would bind as REAL
  // and be cast to '862590010.0', which is not in the list.
  expect(['Canceled', '862590010', 862590010n].map(isKept)).toEqual([false, false, false]);
  // Without the IS NULL branch, NOT IN would yield NULL for a null status, not 1.
  expect([null, 'Submitted', 862590008n].map(isKept)).toEqual([true, true, true]);
  db.close();
});
