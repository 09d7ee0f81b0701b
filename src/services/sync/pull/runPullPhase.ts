// The pull of one sync attempt: every synced table, less those that an earlier, unfinished pull caught up. It decides
// whether the watermark may move, and then fetches the rows that the pulled ones refer to.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { isStorageFullError } from '../../../database/base/openFailures';
import { notifyPersistFailure, notifyPersistRecovered } from '../../../database/connection/persistNotice';
import { SYNCED_TABLES } from '../../../database/tables/syncedTables';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { isAheadOfServer } from '../../../ground/platform/serverClock';
import { runChildSpan } from '../../../ground/reporting/tracing';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { steadyNow } from '../../../shared/time/steadyClock';
import { throwIfSyncCancelled } from '../status/cancellation';
import { isCutBySuspension } from '../status/pullCuts';
import { reportPullFailures } from '../status/reportPullFailures';
import { lastPullPhase } from './lastPullPhase';
import { oweUnservedTables } from './owed/repullJudgement';
import { noteScopeRevisions } from './owed/scopeRevisions';
import { PullPhase } from './PullPhase';
import type { PullResult } from './pullTypes';
import { PULL_WATERMARK_FLOOR, resetGlobalWatermark } from './requests/globalWatermark';
import { runReconcileSweep } from './runReconcileSweep';
import { oweAnnotationRepullIfDue } from './writes/prune';

const log = logger.child('Sync');
/**
 * Kept between phases, so that recovery is announced once, on the change from full to not full.
 */
let wasStorageFull = false;

/** Gives the new watermark, or null when the stored one must stay. */
export async function runPullPhase(
  since: string | null,
  signal: AbortSignal,
  span: Parameters<typeof runChildSpan>[0] = null,
): Promise<string | null> {
  // A steady clock, so that a device clock set during the pull does not distort the durations.
  const startedAt = steadyNow();
  const phase = new PullPhase(since, signal, startedAt);
  const result = await phase.pull();
  // What follows is noted for the open account.
  throwIfSyncCancelled(signal);
  if (isAheadOfServer(since)) {
    log.warn('[sync] the stored watermark lies ahead of the server’s clock — asking for everything');
    // Reset before pulling again: if the second pull fails or is cancelled, the next cycle still
    // starts from the floor. The first result is dropped without being judged, and the floor lies
    // in the past, so the phase restarts once.
    await resetGlobalWatermark();
    return runPullPhase(PULL_WATERMARK_FLOOR, signal, span);
  }
  // Stands before the early return below, so that debts and the incomplete count are stored for a
  // partial pull too.
  await oweWhatIsMissing(phase, result);
  storeIncompleteTableCount(result);

  const { completed, failures, cutBy, allComplete } = result;
  // A held line is a cause of its own, so it rules out suspension even when the last failure was
  // such a cut.
  const wasSuspended = isCutBySuspension(phase.lastFailure) && !phase.hasHeldLine;
  reportPullFailures(log, failures, completed.size + failures.size, wasSuspended && !allComplete, completed);
  tellOfFullStorage(failures);
  // A phase stops here if it brought nothing but failures, or was cut with tables left over. With
  // 49 tables completed and 1 failed without a cut it goes on to the sweep, and gives null only at
  // the end.
  if ((completed.size === 0 && failures.size > 0) || (cutBy && !allComplete)) {
    lastPullPhase.isIncomplete = true;
    lastPullPhase.wasCutBySuspension = wasSuspended;
    return null;
  }

  const tablesMs = steadyNow() - startedAt;
  // Comes after the pull because rows that it has just written may refer to others that are
  // absent.
  await runChildSpan(span, 'sync.reconcile', 'sync.reconcile', (child) =>
    runReconcileSweep(since, signal, child),
  );
  // If 5.0 s have passed since the start and the tables took 4.2 s, 0.8 s are left for the sweep.
  const reconcileMs = steadyNow() - startedAt - tablesMs;
  lastPullPhase.timings = { tablesMs, reconcileMs, recordCount: result.totalRows };
  log.note(
    `[sync] pull phase done: pull=${seconds(tablesMs)}s, reconcile=${seconds(reconcileMs)}s, ` +
      `records=${result.totalRows}, tables=${completed.size}/${SYNCED_TABLES.length}` +
      (allComplete ? '' : ' (partial — watermark held)'),
  );
  return allComplete ? phase.watermark : null;
}

async function oweWhatIsMissing(phase: PullPhase, result: PullResult): Promise<void> {
  await oweUnservedTables(result);
  // What an earlier pull caught up was judged then.
  await noteScopeRevisions({ ...result, completed: phase.newlyCompleted });
  // Unlike the revisions above, this looks at the whole completed set, with the tables caught up
  // earlier.
  await oweAnnotationRepullIfDue(result.completed, Date.now());
}

function storeIncompleteTableCount({ completed, unserved }: PullResult): void {
  const key = envKey(STORAGE_KEYS.LAST_PULL_INCOMPLETE_TABLES);
  // Of 50 synced tables, 47 completed and 1 unserved leave 2. The floor of 0 keeps a result that
  // names tables outside the list from giving a negative count.
  const count = Math.max(0, SYNCED_TABLES.length - completed.size - unserved.size);
  // Written only when it differs, which spares the storage a write after an unchanged phase.
  if (preferencesStorage.getNumber(key) !== count) preferencesStorage.setNumber(key, count);
}

const seconds = (ms: number): string => (ms / 1000).toFixed(1);

/** Only the user can make room. */
function tellOfFullStorage(failures: PullResult['failures']): void {
  // One table that failed for lack of room is enough.
  const isStorageFull = [...failures.values()].some(isStorageFullError);
  if (isStorageFull) notifyPersistFailure(1);
  else if (wasStorageFull) notifyPersistRecovered();
  // Updated last, since the branch above still needs the state of the phase before.
  wasStorageFull = isStorageFull;
}
