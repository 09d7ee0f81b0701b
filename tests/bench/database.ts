// What the database service costs beside the same statements on the bare driver, on the practice's caseloads: opening
// to ready, one recorded data point (row, queue entry, commit), and bulk writes of pulled rows.

import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { openWritable } from '../../host/database/dbWritableOpen';
import { practiceUsers } from '../../practice-server/identity/users';
import { loadSeed, type SeedSize } from '../../practice-server/seed/loadSeed';
import { Organisation } from '../../practice-server/store/Organisation';
import { PracticeClock } from '../../practice-server/store/PracticeClock';
import type { SqlCommand, SqlRunner, SqlValue } from '../../src/database/base/types';
import { installBrowserGlobals } from '../support/browserGlobals';
import { databaseKey, databaseStandIns } from '../support/database/databaseStandIns';
import { installRemoteWorkerDb } from '../support/database/remoteWorkerDb';

export const name = 'Database service, against the bare driver';

const SIZES: SeedSize[] = ['normal', 'large'];
/**
 * Used for the service's database and for opening the copy, which has to match because the copy is
 * made from the service's file.
 */
const KEY = 'bench';
const OPENS = 5;
const DATA_POINTS = 500;
const PULLED_TABLE = 'msemr_observationcomponent';
/**
 * A quick run lowers this before toBatches and measure read it: 20,000 rows make 40 batches, a
 * quick run makes one.
 */
let pulledRows = 20_000;
/** Rows that one batch of a pull writes. */
const BATCH_ROWS = 500;
const MAX_VARIABLES = 32_766;
const DATA_POINT_GOAL_MS = 10;

type ServerRows = Record<string, SqlValue>[];

/** One way to the file: through the service, or straight through the driver. */
interface Subject {
  /**
   * Either kind of result is allowed because the measuring code awaits them alike.
   */
  open(): Promise<void> | void;
  record(id: string): Promise<void> | void;
  writeBatch(commands: SqlCommand[]): Promise<void> | void;
  close(): Promise<void> | void;
}

interface Measures {
  openMs: number;
  recordP95Ms: number;
  rowsPerSecond: number;
}

/**
 * For each size the service builds and closes a database, the file is copied, and both ways are
 * measured from the same content. A quick run takes the first size only.
 */
export async function run(isQuick = false) {
  if (isQuick) pulledRows = BATCH_ROWS;
  // Has to come before the dynamic imports below, which is why those modules are not imported at
  // the top.
  installBrowserGlobals();
  const worker = installRemoteWorkerDb('thread');
  // Some modules look for the page as they load.
  const { databaseService } = await import('../../src/database/databaseService');
  const { setActiveAccount } = await import('../../src/ground/environment/environments');
  await connectStandIns();
  const results: Record<string, string | number>[] = [];
  try {
    for (const size of isQuick ? SIZES.slice(0, 1) : SIZES) {
      setActiveAccount('production', `production~${size}`);
      const caseload = loadCaseload(size);
      await databaseService.initializeFreshForClientSync();
      const rows = await fill(caseload);
      await databaseService.finalizeBulkLoad();
      // The driver's way writes to the queue table by plain SQL and never creates it, so it must
      // be in the file before the copy is made.
      await databaseService.ensurePendingChangesTable();
      // Built while the database is open, since the column names are read from it. Both subjects
      // get the same statements.
      const pulled = await toBatches(databaseService, caseload.get(PULLED_TABLE) ?? []);
      // Closed before copying, so that the service does not hold the file open while it is
      // duplicated.
      await databaseService.close();

      const file = path.join(worker.dbDir, databaseService.workerDbName());
      const copy = `${file}.bare`;
      fs.copyFileSync(file, copy);
      const service = await measure(serviceSubject(databaseService), pulled);
      const driver = await measure(driverSubject(copy), pulled);
      results.push(...compare(`${rows} rows`, service, driver));
    }
  } finally {
    // Runs after a failed measurement as well.
    await worker.dispose();
  }
  return results;

  async function fill(caseload: Map<string, ServerRows>): Promise<number> {
    let count = 0;
    for (const [table, rows] of caseload) {
      const known = await localColumns(databaseService, table);
      const columns = [...known.values()];
      // A local column that the server row lacks is written as null, which keeps the values in
      // step with the columns.
      const values = rows.map((row) => columns.map((column) => row[column] ?? null));
      await databaseService.writeColumnarRows(table, columns, values);
      // A table without local columns adds nothing to the count shown in the results.
      count += known.size > 0 ? rows.length : 0;
    }
    return count;
  }
}

/**
 * The two goals use different measures: a difference in milliseconds for a data point, a ratio for
 * bulk writes. At 30,000 rows/s against 50,000 the share is 0.6, shown as met (60 %).
 */
function compare(caseload: string, service: Measures, driver: Measures) {
  const overhead = service.recordP95Ms - driver.recordP95Ms;
  const share = service.rowsPerSecond / driver.rowsPerSecond;
  const row = (work: string, ours: string, bare: string, goal: string) => ({
    caseload,
    work,
    service: ours,
    driver: bare,
    goal,
  });
  return [
    row('opening to ready', ms(service.openMs), ms(driver.openMs), ''),
    row(
      'one data point, p95',
      ms(service.recordP95Ms),
      ms(driver.recordP95Ms),
      `within ${DATA_POINT_GOAL_MS} ms over the driver: ${overhead <= DATA_POINT_GOAL_MS ? 'met' : 'MISSED'}`,
    ),
    row(
      'pulled rows/s',
      String(Math.round(service.rowsPerSecond)),
      String(Math.round(driver.rowsPerSecond)),
      `half the driver's speed: ${share >= 0.5 ? 'met' : 'MISSED'} (${Math.round(100 * share)} %)`,
    ),
  ];
}

const ms = (value: number) => `${value.toFixed(2)} ms`;

/**
 * Opens and closes repeatedly first, then does the data points and the batches on one connection.
 * Both subjects must go through the same order, because each step leaves rows behind for the next.
 */
async function measure(subject: Subject, pulled: SqlCommand[][]): Promise<Measures> {
  const opens: number[] = [];
  for (let i = 0; i < OPENS; i += 1) {
    opens.push(await timed(() => subject.open()));
    // Closing stays outside the timed part.
    await subject.close();
  }
  await subject.open();
  const records: number[] = [];
  // Each id is new to the table, so these are inserts rather than updates.
  for (let i = 0; i < DATA_POINTS; i += 1) records.push(await timed(() => subject.record(`bench-${i}`)));
  const writing = await timed(async () => {
    for (const commands of pulled) await subject.writeBatch(commands);
  });
  await subject.close();
  // The opening time is a median, so one slow open does not decide it. 20,000 rows in 4,000 ms
  // come to 5,000 rows/s.
  return {
    openMs: percentile(opens, 0.5),
    recordP95Ms: percentile(records, 0.95),
    rowsPerSecond: pulledRows / (writing / 1000),
  };
}

async function timed(work: () => Promise<void> | void): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Picks a measured value without interpolating: five values at 0.5 give index 2, 500 values at
 * 0.95 give index 475. The cap keeps a share of 1 inside the array, and an empty list gives 0.
 */
function percentile(values: number[], share: number): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))] ?? 0;
}

// --- The two ways to the file -------------------------------------------------------------------

const dataPoint = (id: string) => ({
  id,
  kvt_encounterservice_id: 'session',
  msemr_valuetypequantityvalue: 1,
  msemr_effectivetypedatetime: '2026-02-11 14:20:31',
  statecode: 'Active',
});

function serviceSubject(db: typeof import('../../src/database/databaseService').databaseService): Subject {
  return {
    open: () => db.initializeFromDownload(),
    record: (id) => db.upsertRecord('msemr_observation', id, dataPoint(id)),
    writeBatch: (commands) => db.executeBatch(commands),
    close: () => db.close(),
  };
}

/**
 * Does by hand what a data point needs, with statements prepared once per connection and reused by
 * their SQL text.
 */
function driverSubject(file: string): Subject {
  let database: Database.Database;
  const statements = new Map<string, Database.Statement>();
  const cached = (sql: string) => {
    const statement = statements.get(sql) ?? database.prepare(sql);
    statements.set(sql, statement);
    return statement;
  };
  return {
    open() {
      database = openWritable({ driver: Database, fs, sleep() {} }, file, KEY);
      // SQLite puts off reading the file until a statement needs it, so without this query the
      // opening would look cheaper than it is.
      database.prepare('SELECT 1 FROM sqlite_master LIMIT 1').get();
    },
    record(id) {
      const fields = dataPoint(id);
      const columns = Object.keys(fields);
      // The row and its queue entry share one transaction, so a data point costs a single commit.
      database.exec('BEGIN');
      cached(
        `INSERT OR REPLACE INTO msemr_observation (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      ).run(Object.values(fields));
      // The result is not used; the lookup is here for its cost.
      cached('SELECT id FROM __pending_changes WHERE tableName = ? AND recordId = ?').get(
        'msemr_observation',
        id,
      );
      cached(
        `INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt) VALUES (?, ?, ?, 'insert', ?)`,
      ).run(`pc-${id}`, 'msemr_observation', id, new Date().toISOString());
      database.exec('COMMIT');
    },
    // The wrapped function is called at once; a statement that throws rolls the whole batch back.
    writeBatch: (commands) =>
      database.transaction(() => {
        // The driver refuses to bind undefined, so it becomes null.
        for (const [sql, params] of commands) cached(sql).run(params.map((value) => value ?? null));
      })(),
    close() {
      // Prepared statements belong to their connection; one kept past the close would fail after
      // the next open.
      statements.clear();
      database.close();
    },
  };
}

// --- The caseload -------------------------------------------------------------------------------

/** The practice's rows as the server sends them, by table. */
function loadCaseload(size: SeedSize): Map<string, ServerRows> {
  const clock = new PracticeClock();
  const organisation = new Organisation(
    { key: 'north', name: 'Bench', environmentUrl: 'https://bench.example' },
    clock,
  );
  const users = practiceUsers('staff.example');
  loadSeed(organisation, { codeSystemDomain: 'codes.example', clock, users }, 'default', size);
  // The id is spread in first, so a value of the same name would replace it.
  return new Map(
    [...organisation.tables].map(([table, rows]) => [
      table,
      [...rows.values()].map(({ id, values }) => ({ id, ...values }) as Record<string, SqlValue>),
    ]),
  );
}

/** Local columns by their name in lower case; none for a table that the device does not mirror. */
async function localColumns(db: SqlRunner, table: string): Promise<Map<string, string>> {
  const columns = await db.executeSql<{ name: string }>(`PRAGMA table_info("${table}")`);
  return new Map(columns.map(({ name: column }) => [column.toLowerCase(), column]));
}

/** The statements by which a pull writes changed rows, batch by batch. */
async function toBatches(db: SqlRunner, rows: ServerRows): Promise<SqlCommand[][]> {
  const { buildServerRowUpsertBatches } = await import('../../src/database/tables/serverRowWriter');
  const columns = await localColumns(db, PULLED_TABLE);
  // Repeats the caseload's rows under new ids until there are enough: with three rows, pulled-4
  // copies the one at index 1. With no rows at all, each entry holds only its id.
  const pulled = Array.from({ length: pulledRows }, (_, index) => ({
    ...rows[index % rows.length],
    id: `pulled-${index}`,
  }));
  const batches: SqlCommand[][] = [];
  for (let start = 0; start < pulled.length; start += BATCH_ROWS) {
    const batch = pulled.slice(start, start + BATCH_ROWS);
    // One batch may become several statements, which writeBatch receives together.
    batches.push(buildServerRowUpsertBatches(PULLED_TABLE, batch, columns, MAX_VARIABLES));
  }
  return batches;
}

/**
 * Has to run before the database is first initialised.
 */
async function connectStandIns(): Promise<void> {
  const { connectDatabase } = await import('../../src/database/base/databaseParts');
  connectDatabase(databaseStandIns({ databaseKeys: databaseKey(KEY) }));
}
