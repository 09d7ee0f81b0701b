// What a build went without is pulled by the syncs after it: whole tables, columns that the server did not send yet, and
// tables of which it serves more than it did when their rows were sent.

import { OWED_COLUMN_REPULLS } from '../../../database/connection/runSchemaMigrations';
import { SYNCED_TABLES } from '../../../database/tables/syncedTables';
import { logger } from '../../../ground/logger/logger';
import { errorReporter } from '../../../ground/reporting/errorReporter';
import { oweFullRepull, oweFullRepullIfNotOwed } from '../pull/owed/owedRepulls';
import { isAwaitedColumnMissing } from '../pull/owed/repullJudgement';
import { isBelowRequiredScopeRevision, storeScopeRevisions } from '../pull/owed/scopeRevisions';
import { storeBuildSkippedTables } from './buildSkippedTables';
import type { InitialLoad } from './InitialLoad';

const log = logger.child('clientInitialSync');

/** The skipped tables are those that the server failed and the build can do without. */
export async function recordBuildDebts(load: InitialLoad, skipped: readonly string[]): Promise<void> {
  const { completed, unserved, serverFailures } = load;
  const missing = SYNCED_TABLES.filter((table) => !completed.has(table));
  if (completed.size > 0) await oweFullRepullIfNotOwed(asWholeTables(missing));
  if (skipped.length > 0) {
    const reasons = skipped.map((table) => `${table} (${serverFailures.get(table)})`).join(', ');
    log.warn(
      `built without ${skipped.join(', ')}: the server refused ${reasons}. Owed a full re-pull; ` +
        'session notes show the Session Notes box alone until it lands.',
    );
  }
  await oweFullRepull(
    OWED_COLUMN_REPULLS.filter(
      ({ table, awaitedColumn }) =>
        unserved.has(table) ||
        skipped.includes(table) ||
        (awaitedColumn !== null && isAwaitedColumnMissing(load, table, awaitedColumn)),
    ),
  );
  await storeScopeRevisions(load);
  const outdated = [...completed].filter((table) => isBelowRequiredScopeRevision(load, table));
  await oweFullRepullIfNotOwed(asWholeTables(outdated));
  errorReporter.captureLog('info', 'sync.initial_build_columns_not_owed', {
    migration: 29,
    columns: 'msemr_observationcomponent.msemr_valuestring,msemr_observation.msemr_comment',
  });
  await storeBuildSkippedTables(skipped);
}

const asWholeTables = (tables: readonly string[]) => tables.map((table) => ({ table, awaitedColumn: null }));
