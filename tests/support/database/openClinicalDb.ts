// The practice server's synthetic data in a local database of the running interface: the rows as a pull delivers
// them, over the worker engine, with `databaseService` open on them.
// Import this module before those under test: it brings the page's storage, which some read as they load.
import '../installedBrowserGlobals';
import { practiceUsers } from '../../../practice-server/identity/users';
import { loadSeed, type SeedName, type SeedSize } from '../../../practice-server/seed/loadSeed';
import { Organisation, wireValue } from '../../../practice-server/store/Organisation';
import { PracticeClock } from '../../../practice-server/store/PracticeClock';
import { PULLED_TABLES, tableNamed, wireColumnsOf } from '../../../practice-server/store/tables';
import { settings } from '../../../src/config/settings';
import { connectDatabase } from '../../../src/database/base/databaseParts';
import type { PendingChange, SqlRow, SqlValue } from '../../../src/database/base/types';
import { databaseService } from '../../../src/database/databaseService';
import { onWorkerLost } from '../../../src/database/files/workerPort';
import { buildColumnCoercers } from '../../../src/database/tables/columnCoercers';
import { setActiveAccount } from '../../../src/ground/environment/environments';
import {
  connectQueries as connectAllQueries,
  type QueryParts,
  queryParts,
} from '../../../src/queries/queryParts';
import { connectSync } from '../../../src/services/sync/syncParts';
import { syncStandIns } from '../syncStandIns';
import { databaseStandIns } from './databaseStandIns';
import { queryStandIns } from './queryStandIns';
import { installWorkerDb } from './workerDb';

export interface ClinicalDbOptions {
  seed?: SeedName;
  size?: SeedSize;
}

export interface ClinicalDb {
  /** The id of a synthetic row by its name in the practice server's seed: "mia", "mia-count", "session-ready". */
  id(name: string): string;
  /** The practitioner who counts as signed in, by name; null for nobody. "clinician" from the start. */
  signIn(name: string | null): void;
  /** Replaces what the queries get from services. */
  connectQueries(parts: Partial<QueryParts>): void;
  rows<Row = SqlRow>(sql: string, ...params: SqlValue[]): Promise<Row[]>;
  /** Writes a row as a pull would: nothing is queued. */
  put(table: string, row: Record<string, SqlValue> & { id: string }): Promise<void>;
  /** The queued changes in their order, as "operation table". */
  queued(): Promise<string[]>;
  queuedChanges(): Promise<PendingChange[]>;
  clearQueue(): Promise<void>;
  /** The steps in which the database runs a query. */
  plan(sql: string, ...params: SqlValue[]): Promise<string[]>;
  /** Back to the synthetic data, with an empty queue. */
  reset(): Promise<void>;
  close(): Promise<void>;
}

export async function openClinicalDb({
  seed = 'default',
  size = 'normal',
}: ClinicalDbOptions = {}): Promise<ClinicalDb> {
  const worker = installWorkerDb();
  setActiveAccount('production', 'production~clinician');
  connectDatabase(databaseStandIns());
  connectAllQueries(queryStandIns);
  connectSync(syncStandIns);
  await databaseService.initializeFreshForClientSync();
  await databaseService.finalizeBulkLoad();

  const clock = new PracticeClock();
  const profile = { key: 'north', name: 'North Practice', environmentUrl: 'https://north.practice.example' };
  const organisation = new Organisation(profile, clock);
  const users = practiceUsers(settings.staffEmailDomain);
  const { codeSystemDomain } = settings;
  const ids = loadSeed(organisation, { codeSystemDomain, clock, users }, seed, size);
  await writeRows(organisation);

  const id = (name: string) => {
    const found = ids[name];
    if (!found) throw new Error(`The synthetic data have no row "${name}"`);
    return found;
  };
  const connectQueries = (parts: Partial<QueryParts>) => connectAllQueries({ ...queryParts, ...parts });
  const signIn = (name: string | null) => connectQueries({ signedInUserId: () => name && id(name) });
  signIn('clinician');

  return {
    id,
    signIn,
    connectQueries,
    rows: (sql, ...params) => databaseService.executeSql(sql, params),
    put: (table, row) => databaseService.writeColumnarRows(table, Object.keys(row), [Object.values(row)]),
    queued: async () =>
      (await databaseService.getPendingChanges()).map(
        ({ operation, tableName }) => `${operation} ${tableName}`,
      ),
    queuedChanges: () => databaseService.getPendingChanges(),
    clearQueue: async () => void (await databaseService.executeSql('DELETE FROM __pending_changes')),
    plan: async (sql, ...params) =>
      (await databaseService.executeSql<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, params)).map(
        ({ detail }) => detail,
      ),
    async reset() {
      const tables = [...PULLED_TABLES, '__pending_changes'];
      await databaseService.ensurePendingChangesTable();
      await databaseService.executeBatch(tables.map((table) => [`DELETE FROM ${table}`, []]));
      await writeRows(organisation);
      signIn('clinician');
    },
    async close() {
      await databaseService.close();
      // Only who hears of the end looks for another worker: the next database of this process needs one.
      const lost = new Promise<void>((settle) => onWorkerLost(settle));
      worker.crash();
      await lost;
      worker.dispose();
    },
  };
}

async function writeRows(organisation: Organisation): Promise<void> {
  for (const table of PULLED_TABLES) {
    const info = await databaseService.executeSql<{ name: string; type: string }>(
      `PRAGMA table_info(${table})`,
    );
    const types = new Map(info.map(({ name, type }) => [name, type.toUpperCase()]));
    const localNames = new Map(info.map(({ name }) => [name.toLowerCase(), name]));
    const wireColumns = wireColumnsOf(tableNamed(table)).filter((column) => localNames.has(column));
    const columns = wireColumns.map((column) => localNames.get(column) ?? column);
    const coercers = buildColumnCoercers(table, columns, types);
    const rows = organisation
      .live(table)
      .map((row) => wireColumns.map((column, index) => coercers[index]?.(wireValue(row, column)) ?? null));
    await databaseService.writeColumnarRows(table, columns, rows);
  }
}
