// What earlier cycles owe, done before this one pushes and pulls: changes in old and moved databases, tables to be
// pulled whole, and the history of learners who are new on the user's roster.

import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { rememberCycleSubject } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { observeRoster } from '../pull/owed/observeRoster';
import { purgeOnSyncSchemaChange } from '../pull/owed/purgeOnSyncSchemaChange';
import { addPendingRosterRepairs, removePendingRosterRepair } from '../pull/owed/rosterRepairs';
import { runBackdatedPull } from '../pull/owed/runBackdatedPull';
import { runOwedFullRepulls } from '../pull/owed/runOwedFullRepulls';
import { PULL_WATERMARK_FLOOR, saveGlobalWatermark } from '../pull/requests/globalWatermark';
import { setRosterScope } from '../pull/requests/pullScope';
import { runPullPhase } from '../pull/runPullPhase';
import { runOldCopyPush } from '../push/oldCopy/runOldCopyPush';
import type { PushOutcome } from '../push/pushTypes';
import { runMovedDatabaseOwedPush } from '../repair/movedDatabase';
import { rethrowIfSyncEnded, throwIfSyncCancelled } from '../status/cancellation';
import { refuseForeignSlot } from './refuseForeignSlot';
import type { SyncCycleContext } from './SyncCycleContext';
import { emitSyncPhase } from './syncPhases';

/** How long changes wait for a download of everything, which the rest of the cycle goes on with. */
const DOWNLOAD_WAIT_MS = 90_000;

const log = logger.child('Sync');

/** Which learners, in which open database, the last repair was for; and what the next one need not ask for again. */
let startedRepair = '';
const repairedTables = new Set<string>();

/** How the push owed by a moved database went; null when none was owed. */
export type OwedPush = PushOutcome | 'failed' | null;

export async function runOwedWork(context: SyncCycleContext): Promise<OwedPush> {
  const { accountKey, signal } = context;
  const movedDatabase = { pushing: false };
  try {
    const isUpdated = await purgeOnSyncSchemaChange();
    await runOldCopyPush(signal);
    const owedPush = await runMovedDatabaseOwedPush(accountKey, signal, movedDatabase);
    if (movedDatabase.pushing) emitSyncPhase('pulling');
    else if (isUpdated) await pullEverything(context);
    await runOwedFullRepulls(signal);
    await repairRoster(signal);
    return owedPush;
  } catch (error) {
    if (error instanceof SlotIdentityMismatchError) refuseForeignSlot(error, 'aborting');
    else if (!(error instanceof SyncCancelledError)) emitSyncPhase('error');
    else if (movedDatabase.pushing) emitSyncPhase('idle');
    throw error;
  }
}

/**
 * Else the next change of a row would take along to the server what this device has wrongly kept of others' work. Only in the
 * first cycle after an update: no change waits for good.
 */
async function pullEverything({ signal, slot }: SyncCycleContext): Promise<void> {
  emitSyncPhase('pulling');
  const timeout = AbortSignal.timeout(DOWNLOAD_WAIT_MS);
  const either = AbortSignal.any([signal, timeout]);
  if (slot) rememberCycleSubject(either, slot);
  try {
    const watermark = await runPullPhase(PULL_WATERMARK_FLOOR, either);
    throwIfSyncCancelled(signal);
    if (watermark !== null) await saveGlobalWatermark(watermark);
  } catch (error) {
    throwIfSyncCancelled(signal);
    if (!timeout.aborted) rethrowIfSyncEnded(error);
    log.note('[sync] not everything came before the push; changes are sent all the same', error);
  }
}

async function repairRoster(signal: AbortSignal): Promise<void> {
  const isObserved = featureFlagService.isEnabled('enableSyncRosterObservation');
  setRosterScope(isObserved);
  if (!isObserved) return;
  const roster = await observeRoster(signal);
  const pending = await addPendingRosterRepairs(roster?.addedIds ?? []);
  if (pending.length === 0) return;
  throwIfSyncCancelled(signal);
  const repair = `${databaseService.connectionGeneration} ${pending.join(' ')}`;
  if (repair !== startedRepair) {
    startedRepair = repair;
    repairedTables.clear();
  }
  try {
    // The history of all learners comes in one answer.
    const { failures } = await runBackdatedPull(PULL_WATERMARK_FLOOR, {}, signal, undefined, {
      skipTables: repairedTables,
      onTableComplete: (table) => void repairedTables.add(table),
    });
    for (const { table } of failures) repairedTables.delete(table);
    if (failures.length > 0) throw new Error(`${failures.length} table(s) failed`);
    startedRepair = '';
    for (const episodeId of pending) await removePendingRosterRepair(episodeId);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.note('[sync] roster repair failed; still owed, retrying next cycle', error);
  }
}
