/*
 * Checks how records of the server become upserts, and what the tables hold after these have run.
 * Most tests go through `write`, which reads the columns of the real table, builds one upsert,
 * runs it and returns the stored row. The tests of many rows look at the batches themselves: how
 * rows are split by the limit of bound values and grouped by their columns. Each test has a
 * database of its own, so they can all use the same ids.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import { ensureAppLocalSchema } from './appLocalSchema';
import { clinicalTableStatements } from './clinicalSchema';
import { buildColumnCoercers } from './columnCoercers';
import {
  buildColumnarUpsertBatches,
  buildServerRowUpsert,
  buildServerRowUpsertBatches,
  type ColumnMap,
  type ServerRecord,
} from './serverRowWriter';

let db: TestDatabase;
// The guard test queues a change, so the table of pending changes must exist besides the clinical
// ones.
beforeEach(async () => {
  db = await openTestDatabase('memory');
  await db.executeBatch(clinicalTableStatements());
  await ensureAppLocalSchema(db.migrationConnection);
  await db.queue.ensurePendingChangesTable();
});
afterEach(() => db.close());

/**
 * Takes names and types from the database itself, so the tests follow the schema. The map leads
 * from the lower-case name to the declared one, while the types are keyed by the declared name.
 * `table_info` leaves out generated columns, so these are missing from both.
 */
async function columnsOf(table: string): Promise<{ map: ColumnMap; types: Map<string, string> }> {
  const columns = await db.executeSql<{ name: string; type: string }>(`PRAGMA table_info(${table})`);
  return {
    map: new Map(columns.map(({ name }) => [name.toLowerCase(), name])),
    types: new Map(columns.map(({ name, type }) => [name, type.toUpperCase()])),
  };
}

/**
 * Without `guardId` the upsert overwrites whatever is there. A record that gives no upsert runs
 * nothing, and the row is read all the same.
 */
async function write(table: string, record: ServerRecord, guardId?: string) {
  const { map, types } = await columnsOf(table);
  const guard = guardId === undefined ? undefined : { table, id: guardId };
  const upsert = buildServerRowUpsert(table, record, map, types, guard);
  if (upsert) await db.executeSql(upsert.sql, upsert.values);
  return db.getRecordById(table, String(record.id ?? record.Id));
}

// The meaning of a code depends on table and column: 862590000 as `kvt_servicetype` becomes
// Assignment in one table and InitialAssessment in another, and stays a string of digits where no
// label is known. Times are stored in UTC without fractions: 09:45:10 at -04:00 becomes 13:45:10,
// and a time without an offset counts as UTC. A bare date stays as it is, and so does a time in a
// text column.
it.each<[table: string, column: string, sent: unknown, stored: unknown]>([
  ['kvt_encounterassignment', 'statuscode', 862590008, 'Submitted'],
  ['kvt_encounterassignment', 'statuscode', '862590008.0', 'Submitted'],
  ['kvt_encounterassignment', 'statuscode', 'submitted', 'Submitted'],
  ['msemr_observation', 'msemr_status', 'EnteredInError', 'entered-in-error'],
  ['msemr_observation', 'msemr_status', 935000002, 'final'],
  ['msemr_observation', 'msemr_valuetypequantityvalue', 3, 3],
  ['msemr_location', 'kvt_locationtype', 862590000, '862590000'],
  ['kvt_encounterassignment', 'kvt_servicetype', 862590000, 'Assignment'],
  ['msemr_healthcareservice', 'kvt_servicetype', 862590000, 'InitialAssessment'],
  ['kvt_templateservicetype', 'kvt_servicetype', 862590000, '862590000'],
  ['msemr_goal', 'statecode', 1, 'Inactive'],
  ['msemr_goal', 'Deleted', false, 0],
  ['msemr_goal', 'version', '12345', 'W/"JzEyMzQ1Jw=="'],
  ['msemr_encounter', 'msemr_periodstart', '2024-05-01T09:45:10-04:00', '2024-05-01 13:45:10'],
  ['msemr_encounter', 'msemr_periodstart', '2024-05-01T13:45:10.5', '2024-05-01 13:45:10'],
  ['msemr_encounter', 'msemr_periodstart', '2024-05-01', '2024-05-01'],
  ['msemr_observation', 'kvtemr_valuetext', '2024-05-01T13:45:10Z', '2024-05-01T13:45:10Z'],
  ['kvt_clientfieldvalue', 'kvt_items', [{ text: 'Peanuts' }], '[{"text":"Peanuts"}]'],
])('stores %s.%s %j as %j', async (table, column, sent, stored) => {
  expect(await write(table, { id: '1', [column]: sent })).toMatchObject({ [column]: stored });
});

it('matches keys in any case, takes the version of the ETag, and drops what has no column', async () => {
  const sent = { '@odata.etag': 'W/"new"', Id: '1', MSEMR_Name: 'Greets', version: 'W/"old"', unknown: 1 };
  // The ETag wins although `version` comes later in the record.
  expect(await write('msemr_goal', sent)).toMatchObject({
    id: '1',
    msemr_name: 'Greets',
    version: 'W/"new"',
  });
  expect(
    buildServerRowUpsert('msemr_goal', { '@id': 1, unknown: 2 }, (await columnsOf('msemr_goal')).map),
  ).toBeNull();
});

it('empties what the server sends as null, but neither what it leaves out nor what the caller keeps', async () => {
  const full = { id: '1', kvt_instructions: 'Wave', kvt_minimumtrials: 5, kvt_requiredmaterial: 'Cards' };
  await write('msemr_goal', full);
  const { map, types } = await columnsOf('msemr_goal');
  const kept = new Set(['kvt_minimumtrials']);
  const emptied = { id: '1', kvt_instructions: null, kvt_minimumtrials: null };
  // The single and the batched builder must agree on nulls, so both get the same record and the
  // same kept column.
  for (const upsert of [
    buildServerRowUpsert('msemr_goal', emptied, map, types, undefined, kept),
    buildServerRowUpsertBatches('msemr_goal', [emptied], map, 999, undefined, types, kept)[0],
  ]) {
    // The batched builder gives pairs of SQL and values, the single one an object.
    const [sql = '', values] = Array.isArray(upsert) ? upsert : [upsert?.sql, upsert?.values];
    await db.executeSql(sql, values);
    // Only the instructions are emptied: the minimum of 5 trials is kept by the caller, and the
    // material wasn't sent.
    expect(await db.getRecordById('msemr_goal', '1')).toMatchObject({ ...full, kvt_instructions: null });
    // Fills the row again, so that the second builder doesn't find it already emptied.
    await write('msemr_goal', full);
  }
  // With nothing kept, the same record empties the minimum of trials too.
  expect(await write('msemr_goal', emptied)).toMatchObject({ ...emptied, kvt_requiredmaterial: 'Cards' });
});

it('leaves a record alone that has a queued change', async () => {
  await write('msemr_goal', { id: '1', msemr_name: 'mine' });
  await db.queue.enqueueChange('msemr_goal', '1', 'update');
  // The guard makes the upsert pass over the row without an error; the local name stays.
  expect(await write('msemr_goal', { id: '1', msemr_name: 'theirs' }, '1')).toMatchObject({
    msemr_name: 'mine',
  });
  // A guard alone holds nothing back: this id has no queued change, so its row is written.
  expect(await write('msemr_goal', { id: '2', msemr_name: 'theirs' }, '2')).toMatchObject({
    msemr_name: 'theirs',
  });
});

describe('many rows', () => {
  const columns = Array.from({ length: 20 }, (_, index) => (index === 0 ? 'id' : `c${index}`));
  const map: ColumnMap = new Map(columns.map((column) => [column, column]));
  const record = (id: number) => Object.fromEntries(columns.map((column) => [column, id]));
  const records = Array.from({ length: 120 }, (_, id) => record(id));
  const rowCounts = (batches: [string, unknown[]][]) => batches.map(([, values]) => values.length / 20);

  // A row binds 20 values. A limit of 999 leaves room for 49 rows (980 values), so 120 rows split
  // into 49, 49 and 22. 32766 would allow 1638, but a batch ends at 50 rows. A limit of 7 is less
  // than one row needs, and each row still goes out in a batch of its own.
  it.each([
    [999, [49, 49, 22]],
    [32766, [50, 50, 20]],
    [7, Array(120).fill(1)],
  ])('keeps within a limit of %i bound values', (limit, expected) => {
    expect(rowCounts(buildServerRowUpsertBatches('t', records, map, limit))).toEqual(expected);
    // The values must stand in the order of `columns`, which holds because `record` adds its keys
    // in that order.
    const rows = records.map((row) => Object.values(row));
    const coercers = buildColumnCoercers('t', columns);
    expect(rowCounts(buildColumnarUpsertBatches('t', columns, coercers, rows, limit))).toEqual(expected);
  });

  // A statement has one list of columns. If `b` shared it with the others, its missing name would
  // have to be sent as null and would empty a stored one.
  it('writes records with different columns in groups of their own', async () => {
    const { map: goals, types } = await columnsOf('msemr_goal');
    const sent = [{ id: 'a', msemr_name: 'A' }, { id: 'b' }, { id: 'c', msemr_name: 'C' }];
    const batches = buildServerRowUpsertBatches('msemr_goal', sent, goals, 999, undefined, types);
    // Rows with the same columns are joined across others, so `c` comes before `b`: the order of
    // the records isn't kept.
    expect(batches.map(([, values]) => values)).toEqual([['a', 'A', 'c', 'C'], ['b']]);
    await db.executeBatch(batches);
    expect(await db.executeSql('SELECT id, msemr_name AS name FROM msemr_goal ORDER BY id')).toEqual([
      { id: 'a', name: 'A' },
      { id: 'b', name: null },
      { id: 'c', name: 'C' },
    ]);
  });
});
