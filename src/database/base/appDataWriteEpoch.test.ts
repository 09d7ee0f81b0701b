/*
 * Pins which SQL statements move the two write counters, measured as differences because the
 * counts are module state that carries over between tests.
 */
import { expect, it } from 'vitest';
import { countIfAppDataWrite, getAppDataWriteEpoch, getWriteCount } from './appDataWriteEpoch';

// Deleting from the queue with a subquery on `contact` names two tables, so it counts; in the
// upsert, `UPDATE SET` yields the name `set`, which is filtered out.
it.each([
  ['UPDATE msemr_observation SET a = 1', true],
  ['CREATE TABLE t (a)', true],
  ['WITH x AS (SELECT 1) DELETE FROM contact', true],
  ['DELETE FROM __pending_changes WHERE recordId IN (SELECT id FROM contact)', true],
  ['  select * from contact', false],
  ['WITH x AS (SELECT 1) SELECT * FROM x', false],
  ["WITH x AS (SELECT replace('a', 'a', 'b')) SELECT * FROM x", false],
  ['UPDATE "__pending_changes" SET attempts = 0', false],
  ['INSERT INTO __pending_changes (id) VALUES (?) ON CONFLICT(id) DO UPDATE SET revision = 1', false],
  ['COMMIT', false],
  ['CREATE TABLE IF NOT EXISTS t (a)', false],
])('%s counts as a write of app data: %s', (sql, counts) => {
  const before = getAppDataWriteEpoch();
  countIfAppDataWrite(sql);
  expect(getAppDataWriteEpoch() - before).toBe(Number(counts));
});

it('tells a write of the queue to those who ask for every write', () => {
  const before = getWriteCount();
  countIfAppDataWrite('UPDATE __pending_changes SET attempts = 0');
  // Returns early as a read, so the difference stays 1.
  countIfAppDataWrite('SELECT 1');
  expect(getWriteCount() - before).toBe(1);
});
