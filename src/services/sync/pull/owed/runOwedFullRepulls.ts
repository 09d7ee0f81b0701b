// Works off the tables that are owed a full re-pull, once in each sync cycle: pulls each whole and alone, and removes
// the local rows that the server no longer returns. A table stays owed until it came with everything it awaits.

import type { OwedRepull } from '../../../../database/base/owedRepulls';
import { SYNCED_TABLES } from '../../../../database/tables/syncedTables';
import { errorText } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { isForbiddenStatus, isUnknownPullEntitiesError } from '../../../http/requestErrors';
import { clearBuildSkippedTable } from '../../initial/buildSkippedTables';
import {
  isConfigRepairSwitchedOff,
  repairsStrandedConfig,
  takeConfigRepairFailure,
} from '../../repair/strandedConfigRepair';
import { throwIfSyncCancelled } from '../../status/cancellation';
import { reportPullFailures } from '../../status/reportPullFailures';
import { PULL_WATERMARK_FLOOR } from '../requests/globalWatermark';
import { isTableEnabled } from '../requests/isTableEnabled';
import { syncMonthsFor } from '../requests/pullScope';
import { runIncrementalPull } from '../runIncrementalPull';
import { pruneUndelivered, snapshotForPrune } from '../writes/prune';
import { clearOwedRepull, isRepullDue, owedRepullStatusText, owedRepulls } from './owedRepulls';
import { missingFromRepull } from './repullJudgement';
import { REQUIRED_SCOPE_REVISIONS } from './scopeRevisions';

const log = logger.child('Sync');

/**
 * Tries each due table once and goes on to the next when one fails. Only a cancellation or a
 * refusal of access ends the loop early.
 */
export async function runOwedFullRepulls(signal: AbortSignal): Promise<void> {
  // The owed set and the back-off are read below from the copy in memory, which has to be loaded
  // first.
  await preferencesStorage.init();
  const startedAt = Date.now();
  // The list is parsed anew for this call, so clearing an entry inside the loop doesn't disturb
  // the iteration.
  for (const entry of owedRepulls()) {
    const { table } = entry;
    if (!SYNCED_TABLES.includes(table.toLowerCase())) {
      log.info(`[sync] full re-pull: ${table} is no longer a pull table, dropping`);
      await clearOwedRepull(table);
      continue;
    }
    if (!isTableEnabled(table)) continue;
    if (isConfigRepairSwitchedOff(entry)) {
      log.note(
        `[sync] full re-pull of ${table} skipped: its configuration repair is switched off; still owed`,
      );
      continue;
    }
    if (!isRepullDue(table, startedAt)) continue;
    try {
      throwIfSyncCancelled(signal);
      await repull(entry, signal);
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      // A cancelled request may fail with some other error; the signal decides, so that it isn't
      // logged as a failure of the table.
      throwIfSyncCancelled(signal);
      if (isForbiddenStatus(error)) {
        log.note(`[sync] full re-pull of ${table} refused by the membership gate; all still owed`);
        return;
      }
      // Only a server that doesn't know the table counts as an attempt here. The third attempt
      // brings a wait of 30 minutes, the fourth 60, the fifth and later 120. Other errors, such as
      // a broken connection, leave the table due in the next cycle.
      const outcome = isUnknownPullEntitiesError(error)
        ? await owedRepullStatusText(table)
        : 'still owed, retrying next cycle';
      log.note(`[sync] full re-pull of ${table} failed (${errorText(error)}); ${outcome}`);
    }
  }
}

async function repull(owed: OwedRepull, signal: AbortSignal): Promise<void> {
  const { table, awaitedColumn } = owed;
  // The result is dropped on purpose: a failure left from an earlier pull must not be taken for
  // this one's further down.
  takeConfigRepairFailure(table);
  const snapshot = await snapshotForPrune(table);
  // Other tables are pulled without a snapshot and merely not pruned. One with a required scope
  // revision waits instead, or it would be cleared while its old rows were still here.
  if (!snapshot && table in REQUIRED_SCOPE_REVISIONS) {
    log.note(
      `[sync] full re-pull of ${table} skipped: its local rows could not be read for the prune; still owed`,
    );
    return;
  }
  const result = await runIncrementalPull({
    modifiedSince: PULL_WATERMARK_FLOOR,
    monthsOfData: syncMonthsFor(null),
    signal,
    tables: [table],
    repairStrandedConfig: repairsStrandedConfig(owed),
    ...(snapshot && { collectIdsOf: [table] }),
  });
  const { failures, serverFailed, allComplete, unserved, completed, rows, deliveredIds } = result;
  reportPullFailures(log, failures, 1, false, completed);
  if (serverFailed?.has(table)) {
    log.note(
      `[sync] full re-pull of ${table} failed on the server (${failures.get(table)}); ${await owedRepullStatusText(table)}`,
    );
    return;
  }
  // An unfinished or unserved table stays owed without counting an attempt.
  if (!allComplete || unserved.has(table)) return;

  await clearBuildSkippedTable(table);
  // The rows arrived, but not all that was awaited. This counts as an attempt, since a server that
  // stays as it is would give the same answer in every cycle.
  const missing = missingFromRepull(result, table, awaitedColumn);
  if (missing !== null) {
    log.note(
      `[sync] full re-pull of ${table} completed without ${missing}; ${await owedRepullStatusText(table)}`,
    );
    return;
  }
  if (takeConfigRepairFailure(table)) {
    log.note(
      `[sync] full re-pull of ${table} completed but its configuration repair did not run; still owed`,
    );
    return;
  }
  if (snapshot) {
    // Last chance to stop before local rows are deleted.
    throwIfSyncCancelled(signal);
    await pruneUndelivered(snapshot, deliveredIds?.get(table));
  }
  // Comes after the prune, so that a prune that throws leaves the table owed. It drops the
  // back-off too.
  await clearOwedRepull(table);
  log.note(`[sync] full re-pull of ${table} complete (${rows.get(table) ?? 0} rows)`);
}
