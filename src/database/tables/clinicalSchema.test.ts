/*
 * Applies the clinical schema to a new in-memory database per test and compares the result with
 * the lists that the statements are built from.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import {
  CLINICAL_INDEX_STATEMENTS,
  CLINICAL_TABLES,
  clinicalTableStatements,
  ensureClinicalSchema,
} from './clinicalSchema';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase('memory');
});
afterEach(() => db.close());

/**
 * SQLite's automatic indexes behind the TEXT primary keys have a null `sql`; counting them would
 * add one index per table.
 */
const schema = () =>
  db.executeSql<{ type: string; name: string; sql: string }>(
    'SELECT type, name, sql FROM sqlite_master WHERE sql IS NOT NULL ORDER BY name',
  );

it('creates every table and index, and changes nothing when it runs again', async () => {
  await ensureClinicalSchema(db);
  const created = await schema();
  expect(created.filter((entry) => entry.type === 'table')).toHaveLength(CLINICAL_TABLES.length);
  expect(created.filter((entry) => entry.type === 'index')).toHaveLength(CLINICAL_INDEX_STATEMENTS.length);

  await ensureClinicalSchema(db);
  expect(await schema()).toEqual(created);

  const columns = await db.executeSql<{ name: string; type: string }>(
    'PRAGMA table_info(kvt_goallifecycleactivity)',
  );
  // Order matters here: `id`, the table's own columns, the bookkeeping ones, then `lastColumns`,
  // which puts `kvt_stepstaught` last.
  expect(columns.map(({ name, type }) => `${name} ${type}`)).toEqual([
    'id TEXT',
    'kvt_goal_id TEXT',
    'kvt_phasechangecriteria_id TEXT',
    'kvt_changedby_id TEXT',
    'kvt_changedon DATETIME',
    'kvt_lifecyclestatus TEXT',
    'kvt_achievementstatus_id TEXT',
    'version TEXT',
    'CreatedAt DATETIME',
    'UpdatedAt DATETIME',
    'Deleted BOOLEAN',
    'statecode TEXT',
    'kvt_stepstaught INTEGER',
  ]);
  // A row with nothing but an id must fit every table, so no other column may demand a value.
  for (const { name } of CLINICAL_TABLES) await db.executeSql(`INSERT INTO ${name} (id) VALUES ('1')`);
});

it('stops at an index over a column that an older table lacks', async () => {
  // IF NOT EXISTS keeps this one-column table, so the first index on a missing column fails and
  // the error names it.
  await db.executeSql('CREATE TABLE msemr_goal (id TEXT PRIMARY KEY)');
  await expect(ensureClinicalSchema(db)).rejects.toThrow('kvt');
});

it('hands out a fresh list each time', () => {
  // Emptying one returned array must not shorten the next, since each call maps the statements
  // anew.
  clinicalTableStatements().length = 0;
  expect(clinicalTableStatements()).toHaveLength(CLINICAL_TABLES.length);
});
