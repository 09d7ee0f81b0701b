/*
 * Runs the composed fragments in an in-memory SQLite database, so that the engine itself judges
 * quoting, matching and labels; `evaluate` binds one value as column `v` and returns the single
 * resulting cell.
 */
import Database from 'better-sqlite3-multiple-ciphers';
import { afterAll, expect, test } from 'vitest';
import { LOCATION_TYPE_CODES, SESSION_STATUS_CODES } from '../../config/optionSets';
import { sqlCaseMap, sqlLowerIn, sqlLowerNotIn, sqlQuote, withOptionSetCodes } from './sqlText';

const db = new Database(':memory:');
afterAll(() => db.close());

const evaluate = (expression: string, stored: unknown) =>
  db.prepare(`SELECT ${expression} FROM (SELECT ? AS v)`).pluck().get(stored);

test('any text stays inside its literal', () => {
  const text = "O'Brien'); DROP TABLE x; --";
  expect(evaluate(sqlQuote(text), null)).toBe(text);
  expect(evaluate(sqlLowerIn('v', [text]), text.toUpperCase())).toBe(1);
});

test('a column matches a wanted label in any of its stored forms', () => {
  const submitted = withOptionSetCodes(SESSION_STATUS_CODES, ['Submitted', 'Unknown']);
  expect(submitted).toEqual(['Submitted', 862590008, 'Unknown']);
  // The `n` suffix binds an SQL integer; better-sqlite3 binds a plain number as a real, whose text
  // would end in ".0".
  for (const stored of ['Submitted', 'submitted', '862590008', 862590008n]) {
    expect(evaluate(sqlLowerIn('v', submitted), stored)).toBe(1);
    expect(evaluate(sqlLowerNotIn('v', submitted), stored)).toBe(0);
  }
  // SQLite accepts an empty `IN ()` and takes it as false.
  expect(evaluate(sqlLowerIn('v', []), 'Submitted')).toBe(0);
});

test('stored codes are shown as labels and anything else as stored', () => {
  const labelled = sqlCaseMap('v', LOCATION_TYPE_CODES);
  // The plain number is bound as a real, so it takes the ".0" arm; null matches no arm and comes
  // back through ELSE.
  expect(['862590004', '862590004.0', 862590004, 'Telecare', null].map((v) => evaluate(labelled, v))).toEqual(
    ['Telecare', 'Telecare', 'Telecare', 'Telecare', null],
  );
});
