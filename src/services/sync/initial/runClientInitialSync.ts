// Builds a new account's local database on the device from one stream of the platform: the last month first, so that
// work can begin; earlier history follows in the background. One build at a time.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { tablesWhere } from '../../../database/tables/schema/TABLES';
import { SYNCED_TABLES } from '../../../database/tables/syncedTables';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { getBrevanPullOrgId } from '../../../ground/environment/brevanApi';
import { getAccountKey } from '../../../ground/environment/environments';
import { refreshServerFeatureFlags } from '../../../ground/flags/serverFeatureFlagService';
import { logger } from '../../../ground/logger/logger';
import { watermarkOfPull } from '../../../ground/platform/serverClock';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { steadyNow } from '../../../shared/time/steadyClock';
import { verifySlotForCycle } from '../../auth/identity/cycleSubject';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { emailClaimOf } from '../../auth/identity/tokenClaims';
import { auth0Service } from '../../auth/provider/auth0Service';
import {
  HISTORY_BACKFILL_MONTHS,
  INITIAL_SYNC_WINDOW_MONTHS,
  scheduleHistoryBackfill,
} from '../backfill/backfillCheckpoint';
import { CURRENT_SYNC_SCHEMA_VERSION } from '../pull/owed/purgeOnSyncSchemaChange';
import { clearColumnMapCache, getColumnMap, primeColumnMaps } from '../pull/writes/columnMaps';
import { maxBindParameters } from '../pull/writes/maxBindParameters';
import { repairAfterPull } from '../repair/repairAfterPull';
import { clearClientBuildUnfinished, setClientBuildUnfinished } from './clientBuildMark';
import { clientInitialSyncStageError } from './clientInitialSyncStage';
import { createBuildDatabase } from './createBuildDatabase';
import { InitialLoad } from './InitialLoad';
import { prepareForBuild } from './prepareForBuild';
import { hasCompletedInitialSyncForEnv } from './provisionedDatabase';
import { recordBuildDebts } from './recordBuildDebts';

export const FLAG_REFRESH_WAIT_MS = 5_000;

/** Only the templates of session notes: without them a note has its plain text box. */
const BUILD_SKIPPABLE_TABLES: ReadonlySet<string> = new Set(tablesWhere(({ pull }) => pull?.canFollow));

export interface InitialSyncProgress {
  /** From 0 to 1; absent while the database is prepared. */
  fraction?: number;
  message: 'Preparing local database…' | 'Syncing your data…' | 'Sync complete';
}

type ProgressListener = (progress: InitialSyncProgress) => void;

const log = logger.child('clientInitialSync');
let running: { build: Promise<void>; controller: AbortController } | null = null;

/** A call during a build shares it; its own listener is then not used. */
export function runClientInitialSync(onProgress: ProgressListener = () => undefined): Promise<void> {
  if (running) {
    log.info('client initial sync already in progress — joining the in-flight run');
    return running.build;
  }
  const controller = new AbortController();
  const build = buildDatabase(controller.signal, onProgress).finally(() => {
    running = null;
  });
  running = { build, controller };
  return build;
}

export const isClientInitialSyncRunning = (): boolean => running !== null;

/** Resolves once nothing of a build runs any more. */
export async function abortClientInitialSync(): Promise<void> {
  if (!running) return;
  running.controller.abort();
  await running.build.catch(() => undefined);
}

// --- The build ----------------------------------------------------------------------------------

async function buildDatabase(signal: AbortSignal, onProgress: ProgressListener): Promise<void> {
  const startedAt = performance.now();
  await verifySlotForCycle(signal);
  onProgress({ message: 'Preparing local database…' });
  const tokenRefresh = primeToken();
  // Before there is a file: an app that stops from here on must not take it for the account's data.
  if (!(await hasCompletedInitialSyncForEnv(getAccountKey()))) await setClientBuildUnfinished();
  await createBuildDatabase();
  if ((await prepareForBuild()) === 'keep') {
    await keepWhatIsThere();
    onProgress({ fraction: 1, message: 'Sync complete' });
    return;
  }
  // Every row comes from the server, also when a sync completes what an ended app has begun: none is stranded here.
  await preferencesStorage.setStringAsync(envKey(STORAGE_KEYS.STRANDED_CONFIG_REPAIR_ENROLLED), 'true');
  const assertCurrentDatabase = guardCurrentConnectionGeneration();
  clearColumnMapCache();
  await tokenRefresh;
  requireOrganization();
  await waitForServerFlags(signal);
  await requireWholeSchema();
  const schemaMs = performance.now() - startedAt;

  onProgress({ fraction: 0, message: 'Syncing your data…' });
  await Promise.all([maxBindParameters(), primeColumnMaps(SYNCED_TABLES)]);
  const firstRequestAt = steadyNow();
  const load = new InitialLoad(signal, assertCurrentDatabase, (fraction) =>
    onProgress({ fraction, message: 'Syncing your data…' }),
  );
  await load.run();
  const skipped = requireCompleteLoad(load, signal);
  const ingestMs = performance.now() - startedAt - schemaMs;

  await databaseService.finalizeBulkLoad();
  await databaseService.ensurePlannerStatistics('clientInitialSync');
  await requireSignedInUser();
  // What follows is noted for the open account.
  assertCurrentDatabase();
  await recordBuildDebts(load, skipped);
  // Before the account counts as built: nothing would ask for its history later.
  await scheduleHistoryBackfill(HISTORY_BACKFILL_MONTHS, {
    allTables: SYNCED_TABLES,
    windowedTables: [...load.windowed],
  });
  await markBuilt(watermarkOfPull(firstRequestAt));
  await repairAfterPull('client initial sync');
  onProgress({ fraction: 1, message: 'Sync complete' });
  logSummary(load, { startedAt, schemaMs, ingestMs });
}

async function primeToken(): Promise<void> {
  try {
    await auth0Service.getAccessToken({ forceRefresh: true, throwIfTransient: true });
  } catch (error) {
    log.note('token prime failed (continuing; pulls will retry token)', error);
  }
}

function requireOrganization(): void {
  if (getBrevanPullOrgId()) return;
  throw clientInitialSyncStageError(
    'buildFailed',
    'client initial sync: no target environment (X-Brevan-Org-Id is unset — the active env has no dataverseEnvUrl). ' +
      'Refusing to build against the server default.',
  );
}

/** Flags decide which tables are pulled; a slow answer must not hold up the build. */
async function waitForServerFlags(signal: AbortSignal): Promise<void> {
  if (signal.aborted) return;
  await new Promise<void>((resolve) => {
    const end = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      resolve();
    };
    const timer = setTimeout(end, FLAG_REFRESH_WAIT_MS);
    signal.addEventListener('abort', end);
    void refreshServerFeatureFlags().then(end);
  });
}

async function requireWholeSchema(): Promise<void> {
  const columnMaps = await Promise.all(SYNCED_TABLES.map(getColumnMap));
  const missing = SYNCED_TABLES.filter((_, index) => columnMaps[index]?.size === 0);
  if (missing.length === 0) return;
  throw clientInitialSyncStageError(
    'buildFailed',
    `client initial sync: ${missing.length} table(s) missing from the built schema: ${missing.join(', ')}`,
  );
}

/** Gives the tables that the build goes without. */
function requireCompleteLoad({ unfinished, serverFailures }: InitialLoad, signal: AbortSignal): string[] {
  if (signal.aborted) throw new Error('initial sync aborted');
  const isSkippable = (table: string) => BUILD_SKIPPABLE_TABLES.has(table) && serverFailures.has(table);
  const failed = unfinished.filter((table) => !isSkippable(table));
  if (failed.length > 0) {
    throw clientInitialSyncStageError(
      'buildFailed',
      `initial sync incomplete: ${failed.length}/${SYNCED_TABLES.length} table(s) failed: ${failed.join(', ')}`,
    );
  }
  return unfinished;
}

async function requireSignedInUser(): Promise<void> {
  const email = await secureStorage.get(STORAGE_KEYS.USER_EMAIL);
  if (!email) {
    log.info('no stored user email — skipping the contact-presence post-condition');
    return;
  }
  // The account may be filed under an earlier address; the server's rows have the present one.
  const session = await auth0Service.getSessionCredentials();
  const isOwners = normalizeEmail(session?.email) === normalizeEmail(email);
  const presentEmail = (isOwners && emailClaimOf(session?.idToken)) || email;
  const [found] = await databaseService.executeSql<{ n: number }>(
    'SELECT COUNT(*) AS n FROM contact WHERE LOWER(emailaddress1) IN (LOWER(?), LOWER(?))',
    [email, presentEmail],
  );
  if (found && found.n > 0) return;
  throw clientInitialSyncStageError(
    'noCareTeamData',
    'client initial sync: no contact row for the signed-in user — the pull returned an unusable dataset ' +
      '(check the care-team scope for this account)',
  );
}

/** What the server changed since the first request went out is for the next pull. */
async function markBuilt(watermark: string): Promise<void> {
  const store = (key: string, value: string) => preferencesStorage.setStringAsync(envKey(key), value);
  await store(STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP, watermark);
  await store(STORAGE_KEYS.LAST_SYNC_TIMESTAMP, new Date().toISOString());
  await store(STORAGE_KEYS.SYNC_SCHEMA_VERSION, String(CURRENT_SYNC_SCHEMA_VERSION));
  await clearClientBuildUnfinished();
  await store(STORAGE_KEYS.HAS_COMPLETED_INITIAL_SYNC, 'true');
}

/** The next sync sends its changes and pulls what it lacks: everything, when no pull ever completed. */
async function keepWhatIsThere(): Promise<void> {
  log.warn('the account already has a database worth keeping — not built again; a sync completes it');
  // It may come from an older version: this brings its schema up to date, as at any open.
  await databaseService.initializeFromDownload();
  await databaseService.finalizeBulkLoad();
  await clearClientBuildUnfinished();
  await preferencesStorage.setStringAsync(envKey(STORAGE_KEYS.HAS_COMPLETED_INITIAL_SYNC), 'true');
}

function logSummary(
  { rows }: InitialLoad,
  { startedAt, schemaMs, ingestMs }: { startedAt: number; schemaMs: number; ingestMs: number },
): void {
  const total = [...rows.values()].reduce((sum, count) => sum + count, 0);
  log.info(
    `client initial sync complete: ${total} rows across ${SYNCED_TABLES.length} tables ` +
      `(${INITIAL_SYNC_WINDOW_MONTHS}-month window; history backfill to ${HISTORY_BACKFILL_MONTHS} months ` +
      'runs in the background)',
  );
  const totalMs = performance.now() - startedAt;
  const [schema, ingest, rest] = [schemaMs, ingestMs, totalMs - schemaMs - ingestMs].map(Math.round);
  log.info(
    `[benchmark] total=${Math.round(totalMs)}ms schema=${schema}ms ingest=${ingest}ms index=${rest}ms`,
  );
}
