/*
 * Checks that a database of an older schema version ends up like one built today, and that a run
 * which is deferred, refused or broken off leaves the history right for the next open. The
 * expected schema isn't spelled out: a second database is built with the current schema functions
 * and compared by `shape`. Every test shares the module's `db` and the `owed` list, in which an
 * in-memory `owedRepulls` keeps the re-pulls that migrations register. The first suite runs on
 * each engine, the rest in memory.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { databaseStandIns } from '../../../tests/support/database/databaseStandIns';
import {
  openTestDatabase,
  TEST_ENGINES,
  type TestDatabase,
} from '../../../tests/support/database/testDatabase';
import { connectDatabase } from '../base/databaseParts';
import type { OwedRepull, OwedRepulls } from '../base/owedRepulls';
import { DB_SCHEMA_VERSION } from '../migrations/MIGRATIONS';
import { ensureAppLocalSchema } from '../tables/appLocalSchema';
import {
  CLINICAL_INDEX_STATEMENTS,
  CLINICAL_TABLES,
  clinicalTableStatements,
  ensureClinicalSchema,
} from '../tables/clinicalSchema';
import {
  applyMigrations,
  isNoSuchTableError,
  migrationHistoryCommands,
  runSchemaMigrations,
} from './runSchemaMigrations';

/** What clinical tables of the fifth schema version did not have yet. */
const LATER_COLUMNS: Record<string, string[]> = {
  contact: ['gendercode', 'kvt_schoolname'],
  msemr_coverage: ['msemr_subscriberid'],
  msemr_careplanactivity: ['kvtemr_practitioner_id'],
  msemr_encounter: ['kvt_utcoffset'],
  kvt_insuranceplanbenefit: ['kvt_requiresassignment'],
  msemr_codeableconcept: ['kvt_sequence'],
  msemr_observationcomponent: ['msemr_valuestring'],
  msemr_observation: ['msemr_comment'],
  msemr_goal: ['kvt_activeprompt_id'],
};

const page = installBrowserGlobals();
/**
 * Each test has to put an open database here, by its suite's `beforeEach` or by itself, because
 * the one `afterEach` closes whatever it holds.
 */
let db: TestDatabase;
let owed: OwedRepull[];

beforeEach(() => {
  page.reset();
  owed = [];
  // `oweFullRepull` replaces what its tables owed, while `oweFullRepullIfNotOwed` keeps the older
  // entry. If contact already waits for column a and now b is owed, the first leaves only b and
  // the second only a.
  const withoutTablesOf = (entries: OwedRepull[]) =>
    owed.filter(({ table }) => !entries.some((entry) => entry.table === table));
  const owedRepulls: OwedRepulls = {
    oweFullRepull: async (entries) => {
      owed = [...withoutTablesOf(entries), ...entries];
    },
    oweFullRepullIfNotOwed: async (entries) => {
      owed.push(...entries.filter(({ table }) => !owed.some((entry) => entry.table === table)));
    },
    readOwedFullRepulls: async () => owed,
  };
  // `applyMigration` reaches the re-pulls through `databaseParts` and not by a parameter, so they
  // must be connected before a migration runs.
  connectDatabase(databaseStandIns({ owedRepulls }));
});
afterEach(() => db.close());

const versions = async () => {
  const rows = await db.executeSql<{ version: number }>('SELECT version FROM _migrations ORDER BY version');
  return rows.map((row) => row.version);
};

/** Every table with its columns, whatever their order. */
async function shape(of: TestDatabase): Promise<Record<string, string[]>> {
  const tables = await of.executeSql<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'");
  const entries = tables.map(async ({ name }) => {
    // `table_xinfo` also lists generated and hidden columns, which `table_info` leaves out.
    const columns = await of.executeSql<{ name: string; type: string }>(`PRAGMA table_xinfo(${name})`);
    // Sorted because ALTER TABLE appends its column at the end, so a migrated table has another
    // order than a fresh one. Only names and types are compared, not defaults, constraints or
    // indexes.
    return [name, columns.map((column) => `${column.name} ${column.type}`).sort()] as const;
  });
  return Object.fromEntries(await Promise.all(entries));
}

/**
 * Works backwards from today's tables by leaving out `LATER_COLUMNS`. A column that a new
 * migration adds to a clinical table must be listed there too, or this database has it from the
 * start and the migration isn't tested. No `_migrations` table is made, which is why the run takes
 * the version as 5.
 */
async function createFifthVersion(): Promise<void> {
  for (const { name, columns } of CLINICAL_TABLES) {
    const later = LATER_COLUMNS[name] ?? [];
    const kept = Object.entries(columns).flatMap(([column, { type }]) =>
      later.includes(column) ? [] : `${column} ${type}`,
    );
    await db.executeSql(
      `CREATE TABLE ${name} (id TEXT PRIMARY KEY, ${kept.join(',')}, version TEXT, CreatedAt DATETIME,
         UpdatedAt DATETIME, Deleted BOOLEAN, statecode TEXT)`,
    );
  }
  await db.executeSql('ALTER TABLE kvt_phasechangecriteria ADD COLUMN kvt_conditionname TEXT');
}

describe.each(TEST_ENGINES)('on the %s engine', (engine) => {
  beforeEach(async () => {
    db = await openTestDatabase(engine);
  });

  it('leaves a database without synced tables for a later open', async () => {
    expect(await runSchemaMigrations(db.migrationConnection)).toBeNull();
    expect(Object.keys(await shape(db))).toEqual(['_migrations']);
    // No baseline may be recorded here: `migrationHistoryCommands` fills the history only while it
    // is empty, so a lone 5 would make a later full build look old.
    expect(await versions()).toEqual([]);
  });

  it('brings the fifth version into the shape of a database that is built today', async () => {
    await createFifthVersion();
    await db.executeBatch([
      [
        "INSERT INTO msemr_goal (id, kvtemr_lifecyclestatus) VALUES ('g', '119650005.0'), ('h', 'Baseline')",
        [],
      ],
      [
        "INSERT INTO kvt_encounterassignment (id, statuscode, kvt_submittedon) VALUES ('s', '862590008', '2026-01-02 03:04:05'), ('t', 'Submitted', NULL)",
        [],
      ],
    ]);
    await db.queue.enqueueChange('kvt_encounterassignment', 't', 'update');
    await db.queue.enqueueChange('msemr_observation', 'o', 'insert');
    // Set high so that the zero expected further down can come only from a migration.
    await db.executeSql("UPDATE __pending_changes SET attempts = 12 WHERE recordId = 'o'");

    expect(await runSchemaMigrations(db.migrationConnection)).toEqual({ from: 5, to: DB_SCHEMA_VERSION });

    // These numbers have no migration, so an upgraded database never records them. The list starts
    // with the baseline: at a schema version of 50 it would be 5 to 50, 46 numbers, less these
    // six. A fresh database differs, since its history is filled with every number from 1.
    const retired = [10, 11, 12, 38, 42, 46];
    const expected = Array.from({ length: DB_SCHEMA_VERSION - 4 }, (_, index) => index + 5).filter(
      (n) => !retired.includes(n),
    );
    expect(await versions()).toEqual(expected);
    const fresh = await openTestDatabase(engine);
    await ensureClinicalSchema(fresh);
    await ensureAppLocalSchema(fresh.migrationConnection);
    await fresh.executeBatch(migrationHistoryCommands());
    // The queue above already gave `db` this table, so the fresh database needs it for the shapes
    // to match.
    await fresh.queue.ensurePendingChangesTable();
    expect(await shape(db)).toEqual(await shape(fresh));
    expect(await runSchemaMigrations(fresh.migrationConnection)).toBeNull();
    await fresh.close();

    // Both spellings of a status have to be converted: 'g' held a code with a trailing '.0', 'h' a
    // label.
    const statuses = await db.executeSql('SELECT kvtemr_lifecyclestatus AS s FROM msemr_goal ORDER BY id');
    expect(statuses).toEqual([{ s: 'Completed' }, { s: 'Accepted' }]);
    const confirmations = await db.executeSql(
      'SELECT * FROM session_submit_confirmation ORDER BY assignmentId',
    );
    // Both assignments count as submitted, one by code and one by label. 's' has a time, which is
    // rewritten as ISO in UTC, and is confirmed; 't' has no time and an update still in the queue,
    // and comes out unconfirmed.
    expect(confirmations).toMatchObject([
      { assignmentId: 's', submittedOn: '2026-01-02T03:04:05.000Z', confirmedAt: expect.any(String) },
      { assignmentId: 't', confirmedAt: null, lastCheckedAt: null, checks: 0 },
    ]);
    expect(await db.queue.getPendingChanges()).toContainEqual(
      expect.objectContaining({ recordId: 'o', attempts: 0 }),
    );
    expect(owed).toContainEqual({ table: 'msemr_encounter', awaitedColumn: 'kvt_utcoffset' });
    expect(owed).toContainEqual(expect.objectContaining({ table: 'contact' }));
  });

  it('gives a database its indexes whose build ended before them', async () => {
    // Tables and a full history without the index statements: the state a build leaves when it
    // stops just before its last step. The version is current, so no migration runs and only
    // `completeIndexes` can add them.
    await db.executeBatch([...clinicalTableStatements(), ...migrationHistoryCommands()]);
    expect(await runSchemaMigrations(db.migrationConnection)).toBeNull();
    // SQLite's automatic indexes for primary keys have a null `sql` and would spoil the count.
    const indexes = await db.executeSql(
      "SELECT 1 FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL",
    );
    expect(indexes).toHaveLength(CLINICAL_INDEX_STATEMENTS.length);
  });

  it('runs nothing on a database that a newer program made', async () => {
    await db.executeSql('CREATE TABLE msemr_encounter (id TEXT PRIMARY KEY, from_the_future TEXT)');
    // The history then holds 1 up to the current version plus 90, and the maximum decides. 90 has
    // to stay above `DB_SCHEMA_VERSION`: once the schema gets there, this insert hits an existing
    // key. The single clinical table shows at once if the schema step ran, because that would add
    // the others.
    await db.executeBatch([
      ...migrationHistoryCommands(),
      ["INSERT INTO _migrations VALUES (90, 'later')", []],
    ]);
    const before = await shape(db);
    expect(await runSchemaMigrations(db.migrationConnection)).toBeNull();
    expect(await shape(db)).toEqual(before);
  });
});

describe('a run that fails or began long ago', () => {
  beforeEach(async () => {
    db = await openTestDatabase('memory');
    await ensureClinicalSchema(db);
  });

  it('goes on at the first migration that is not recorded', async () => {
    // A view under this name makes a migration after 26 fail. Its number is written only after its
    // work, so 26 stays the last one recorded.
    await db.executeSql('CREATE VIEW kvt_sectionfield AS SELECT 1 AS id');
    await expect(runSchemaMigrations(db.migrationConnection)).rejects.toThrow();
    expect((await versions()).at(-1)).toBe(26);
    await db.executeSql('DROP VIEW kvt_sectionfield');
    // Starts from the recorded 26 and not from the baseline, so finished migrations aren't
    // repeated.
    expect(await runSchemaMigrations(db.migrationConnection)).toEqual({ from: 26, to: DB_SCHEMA_VERSION });
  });

  it('repairs rows from before the fifth version', async () => {
    await db.executeSql('ALTER TABLE kvt_phasechangecriteria ADD COLUMN createdon DATETIME');
    await db.executeBatch([
      [
        "INSERT INTO kvt_phasechangecriteria (id, kvt_conditionname, createdon) VALUES ('c', 'New room', '2020-01-01 10:00:00')",
        [],
      ],
      [
        "INSERT INTO msemr_observation (id, msemr_status, Deleted) VALUES ('x', 'EnteredInError', 0), ('y', 'Final', 1)",
        [],
      ],
    ]);
    await db.queue.enqueueChange('kvt_phasechangecriteria', 'c', 'insert');
    // `applyMigrations` is called directly, without `runSchemaMigrations`, which would have made
    // this table and baselined at 5. Starting from 1 lets the migrations from 2 to 5 run as well.
    await db.executeSql('CREATE TABLE _migrations (version INTEGER PRIMARY KEY, appliedAt TEXT NOT NULL)');
    await applyMigrations(db.migrationConnection, 1);

    const observations = await db.executeSql(
      'SELECT id, msemr_status AS status, kvtemr_valuetext AS text, msemr_effectivetypedatetime AS at FROM msemr_observation ORDER BY id',
    );
    // The criterion 'c' has become an observation, its condition name as the text and its
    // `createdon` as the time. 'x' gets the new spelling of its status, and 'y', marked as
    // deleted, is gone.
    expect(observations).toEqual([
      { id: 'c', status: 'final', text: 'New room', at: '2020-01-01 10:00:00' },
      { id: 'x', status: 'entered-in-error', text: null, at: null },
    ]);
    // The queued change has to follow the row to its new table; the match also fails if the old
    // entry is still there beside it.
    expect(await db.queue.getPendingChanges()).toMatchObject([
      { tableName: 'msemr_observation', recordId: 'c' },
    ]);
  });
});

it('knows a missing table from a missing column', async () => {
  db = await openTestDatabase('memory');
  // The first check takes a real error from the engine, the others pin the wording: case doesn't
  // matter, and a missing column must not pass, or readers would tolerate a broken schema as a
  // table not yet created.
  await expect(db.executeSql('SELECT * FROM not_there')).rejects.toSatisfy(isNoSuchTableError);
  expect(isNoSuchTableError(new Error('NO SUCH TABLE: x'))).toBe(true);
  expect(isNoSuchTableError(new Error('no such column: x'))).toBe(false);
});
