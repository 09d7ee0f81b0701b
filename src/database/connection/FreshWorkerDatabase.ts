// Builds the encrypted file into which the initial sync loads a new account: the whole schema without its clinical
// indexes, every migration marked as applied, and journaling relaxed until the load is done. A file that lies there
// already and does not open is set aside, never overwritten, and only when it is proved free of unsynced work.

import { dbFilenameForEnv } from '../../ground/environment/accountStorageNames';
import { getAccountKey } from '../../ground/environment/environments';
import { errorText } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { awaitCommandSnapshot } from '../../ground/platform/commandGate';
import { databaseParts } from '../base/databaseParts';
import { isStorageFullError, NOT_INITIALIZED_MESSAGE, openFailure } from '../base/openFailures';
import { asRows } from '../base/resultSets';
import { noteRefusedFile } from '../base/storageWarnings';
import { UnsyncedWorkKeptError } from '../custody/custodyErrors';
import { assertNoUnsyncedWork } from '../custody/unsyncedWork';
import {
  DESKTOP_DB_MIN_BYTES,
  type DesktopDbConnection,
  openDesktopDb,
  type ParkOutcome,
  parkDesktopDb,
  probeDesktopDbFile,
} from '../files/desktopDb';
import { forgetWorkerFileDeleteOutcome } from '../files/workerFileOutcomes';
import { ensureAppLocalSchema } from '../tables/appLocalSchema';
import { clinicalIndexStatements, clinicalTableStatements } from '../tables/clinicalSchema';
import { createLocalVariableTable } from '../tables/localVariables';
import type { DatabaseConnection } from './DatabaseConnection';
import { migrationHistoryCommands } from './runSchemaMigrations';

const PARK_SITE = 'desktop client-sync park';

const BULK_LOAD_PRAGMAS = [
  'PRAGMA journal_mode = WAL',
  'PRAGMA synchronous = OFF',
  'PRAGMA cache_size = -20000',
  'PRAGMA temp_store = MEMORY',
  'PRAGMA mmap_size = 268435456',
];
const DURABLE_PRAGMAS = ['PRAGMA journal_mode = WAL', 'PRAGMA synchronous = NORMAL'];

const log = logger.child('DatabaseService.web');

export class FreshWorkerDatabase {
  constructor(private readonly connection: DatabaseConnection) {}

  async initializeFreshForClientSync(): Promise<void> {
    if (this.connection.isReady()) {
      log.info('[DB] already open — skipping fresh client-sync init');
      return;
    }
    await awaitCommandSnapshot();
    const accountKey = getAccountKey();
    const name = dbFilenameForEnv(accountKey);
    const key = await databaseParts.databaseKeys.getOpenKeyOrThrow();
    await refuseOrphanedSidecar(name);

    const worker = await openOrSetAside(accountKey, name, key);
    forgetWorkerFileDeleteOutcome(name);
    try {
      await buildSchema(worker);
    } catch (error) {
      // Left open it would pass for a database, and a later build would never make its tables.
      await worker.close().catch(() => undefined);
      throw error;
    }
    await setPragmas(worker, BULK_LOAD_PRAGMAS, '[DB] bulk pragma failed:');
    await this.connection.adoptWorker(accountKey, worker);
    log.info(
      '[DB] initialized a fresh encrypted worker database for the client-side initial sync (bulk load)',
    );
  }

  /** Builds the clinical indexes in one go and restores the durable settings. */
  async finalizeBulkLoad(): Promise<void> {
    const { workerDb } = this.connection;
    if (!workerDb) throw new Error(NOT_INITIALIZED_MESSAGE);
    const indexes = clinicalIndexStatements();
    const start = Date.now();
    await workerDb.sqlBatch(indexes);
    log.info(`[DB] built ${indexes.length} clinical indexes in ${Date.now() - start}ms`);
    await setPragmas(workerDb, DURABLE_PRAGMAS, '[DB] restore pragma failed:');
  }
}

/** A base built beside the write-ahead log or journal of a lost one could take over its pages; an emptied one drops the log. */
async function refuseOrphanedSidecar(name: string): Promise<void> {
  const file = await probeDesktopDbFile(name).catch(() => null);
  if (!file || file.sizeBytes > 0 || (file.walBytes === 0 && (file.exists || file.journalBytes === 0)))
    return;
  log.warn(
    '[DB] client-sync: a -wal or -journal with no base is on disk — not building a base beside it, files kept',
  );
  throw new UnsyncedWorkKeptError('client-sync orphaned sidecar');
}

async function openOrSetAside(accountKey: string, name: string, key: string): Promise<DesktopDbConnection> {
  try {
    return await openProved(name, key);
  } catch (error) {
    const message = errorText(error);
    if (isStorageFullError(error)) {
      throw openFailure('DATABASE_OPEN_TIMEOUT', noteRefusedFile('client-sync open', message));
    }
    await assertNoUnsyncedWork([accountKey], PARK_SITE);
    const { action } = await park(name);
    log.warn(`[DB] client-sync open failed (${message}) — ${action} the existing file, rebuilding`);
    return openProved(name, key);
  }
}

/** The worker opens a file with any key; the first read proves it. */
async function openProved(name: string, key: string): Promise<DesktopDbConnection> {
  const worker = await openDesktopDb(name, key);
  try {
    await worker.executeSql('SELECT 1 FROM sqlite_master LIMIT 1');
    return worker;
  } catch (error) {
    await worker.close().catch(() => undefined);
    throw error;
  }
}

async function park(name: string): Promise<ParkOutcome> {
  let outcome: ParkOutcome;
  try {
    outcome = await parkDesktopDb(name, DESKTOP_DB_MIN_BYTES);
  } catch (error) {
    if ((error as { code?: unknown }).code !== 'PARK_EXISTS') throw error;
    log.warn('[DB] client-sync: an earlier park is on disk — both kept, not rebuilding');
    throw new UnsyncedWorkKeptError(PARK_SITE, { detail: 'an earlier .pre-redownload.bak exists' });
  }
  if (outcome.action !== 'stopped') return outcome;
  const stranded = outcome.stranded.length > 0 ? ` (${outcome.stranded.join(', ')} left parked)` : '';
  log.warn(
    `[DB] client-sync: the park stopped at "${outcome.at}" — every file kept, not rebuilding${stranded}`,
  );
  throw new UnsyncedWorkKeptError(PARK_SITE, { detail: 'a part of the file could not be parked' });
}

async function buildSchema(worker: DesktopDbConnection): Promise<void> {
  await worker.sqlBatch(clinicalTableStatements());
  await createLocalVariableTable(asRows(worker));
  await ensureAppLocalSchema(worker);
  await worker.sqlBatch(migrationHistoryCommands());
}

async function setPragmas(worker: DesktopDbConnection, pragmas: string[], failure: string): Promise<void> {
  for (const pragma of pragmas) {
    try {
      await worker.executeSql(pragma);
    } catch (error) {
      log.warn(`${failure} ${pragma}`, error);
    }
  }
}
