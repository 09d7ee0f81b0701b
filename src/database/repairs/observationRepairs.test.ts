/*
 * Runs the observation repairs against an in-memory database with the clinical tables and a queue
 * of pending changes. A fresh database is opened before each test and holds one observation, "o",
 * whose session "s" isn't stored until a test adds it. The tests look at both sides of a repair:
 * the rows it leaves behind and the change it queues, or must not queue for a submitted session.
 * The date repair is plain SQL and is run directly, under a fixed time zone.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import { clinicalTableStatements } from '../tables/clinicalSchema';
import {
  createSubmittedSessionObservationCheck,
  manualObservationDateRepairSql,
  repairDuplicatedExclusionTrails,
} from './observationRepairs';

installBrowserGlobals();
let db: TestDatabase;

beforeEach(async () => {
  db = await openTestDatabase('memory');
  await db.executeBatch(clinicalTableStatements());
  await db.queue.ensurePendingChangesTable();
  await insert('msemr_observation', { id: 'o', kvt_target_id: 't', kvt_encounterservice_id: 's' });
});
afterEach(() => db.close());

/**
 * Reads db at the time of the call, because beforeEach replaces the database for each test.
 */
const insert: TestDatabase['insert'] = (table, row) => db.insert(table, row);

// The status may be stored as its name, as its code or as the code written like a real number; all
// three must count. A session without a status doesn't.
it.each([
  ['Submitted', true],
  ['862590008', true],
  ['862590008.0', true],
  ['ReadytoSubmit', false],
  [null, false],
])('a session with the status %s counts as submitted: %s', async (statuscode, expected) => {
  await insert('kvt_encounterassignment', { id: 's', statuscode });
  const isSubmitted = await createSubmittedSessionObservationCheck(db.migrationConnection);
  expect(await isSubmitted('o')).toBe(expected);
});

it('removes doubled lines from exclusion trails, but not in submitted sessions', async () => {
  const line = '[Restored to analysis] — Ana Ruiz on 2026-03-02T10:00:00.000Z';
  const doubled = `Note\n${line}\n${line}`;
  await insert('kvt_encounterassignment', { id: 'final', statuscode: 'Submitted' });
  await insert('msemr_observation', { id: 'doubled', kvt_target_id: 't', kvtemr_valuetext: doubled });
  // Holds the marker and is therefore a candidate, but has nothing doubled. It must add neither to
  // the count nor to the queue.
  await insert('msemr_observation', { id: 'single', kvt_target_id: 't', kvtemr_valuetext: `Note\n${line}` });
  await insert('msemr_observation', {
    id: 'submitted',
    kvt_target_id: 't',
    kvt_encounterservice_id: 'final',
    kvtemr_valuetext: doubled,
  });

  // Three rows hold the marker, but only "doubled" is repaired: "single" comes out of the
  // deduplication unchanged and "submitted" is final.
  expect(await repairDuplicatedExclusionTrails(db.migrationConnection)).toBe(1);
  expect(
    await db.executeSql(
      "SELECT id, kvtemr_valuetext AS text FROM msemr_observation WHERE id IN ('doubled', 'submitted') ORDER BY id",
    ),
  ).toEqual([
    { id: 'doubled', text: `Note\n${line}` },
    { id: 'submitted', text: doubled },
  ]);
  expect(await db.queue.getPendingChanges()).toMatchObject([
    { recordId: 'doubled', operation: 'update', dirtyFields: '["kvtemr_valuetext"]' },
  ]);
});

describe('days of manual entries', () => {
  afterEach(() => vi.unstubAllEnvs());

  // On 5 November local midnight is 02:00 UTC. A value with a real time of day, such as 10:00, is
  // left alone. "2018-99-99" has the shape of a date but converts to null, so the COALESCE in the
  // statement keeps the stored text.
  it.each([
    ['2018-11-05', '2018-11-05 02:00:00'],
    ['2018-11-05T00:00:00.000Z', '2018-11-05 02:00:00'],
    // Clocks went from midnight to one o'clock.
    ['2018-11-04 00:00:00', '2018-11-04 03:00:00'],
    ['2018-11-05 10:00:00', '2018-11-05 10:00:00'],
    ['2018-99-99', '2018-99-99'],
    [null, null],
  ])('%s becomes %s', async (stored, expected) => {
    // The statement converts with SQLite's "utc" and "localtime", so the expected values hold only
    // in this zone, which was two hours behind UTC on that day.
    vi.stubEnv('TZ', 'America/Sao_Paulo');
    await insert('msemr_observation', { id: 'manual', msemr_effectivetypedatetime: stored });
    // Would qualify by its value and has no session, but its id isn't passed, so it must keep its
    // date.
    await insert('msemr_observation', { id: 'unnamed', msemr_effectivetypedatetime: '2018-11-05' });
    await db.executeSql(
      "UPDATE msemr_observation SET msemr_effectivetypedatetime = '2018-11-05' WHERE id = 'o'",
    );
    // The count sets the number of placeholders and has to match the number of ids given.
    await db.executeSql(manualObservationDateRepairSql(1), ['manual']);
    const dates = await db.executeSql<{ at: string | null }>(
      'SELECT msemr_effectivetypedatetime AS at FROM msemr_observation ORDER BY id',
    );
    // Sorted by id the rows are "manual", "o" and "unnamed"; only the first may differ from what
    // was stored.
    expect(dates.map(({ at }) => at)).toEqual([expected, '2018-11-05', '2018-11-05']);
  });
});
