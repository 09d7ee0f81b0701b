// The notice about sessions that can't be shown yet: counts them, tries to bring what is missing, and tells whether a
// completed sync helped. While the notice is off, loads still repair what they miss.

import { logger } from '../../ground/logger/logger';
import { readHiddenAssignmentIds } from '../../services/sessions/patientChain/readHiddenAssignmentIds';
import {
  isUnrepairable,
  repairPatientChains,
  waitForRunningRepair,
} from '../../services/sessions/patientChain/repairPatientChains';
import { landedPullCount } from '../../services/sync/cycle/pullCounters';
import { isRunningStatus } from '../../services/sync/scheduler/SyncStatus';
import { type SyncStatus, syncService } from '../../services/sync/syncService';
import { useAuthStore } from '../auth/useAuthStore';
import { type AccountGuard, takeAccountGuard } from './accountGuard';
import { isNoticeOn, type ReadDropped } from './droppedSessions';
import type { SessionsStore } from './SessionsState';
import { isLoadDue, sessionsMemory } from './sessionsMemory';

/** The load that asks for a count. */
export interface CountingLoad {
  readonly userId: string;
  readonly guard: AccountGuard;
  isLatest(): boolean;
}

/**
 * With these statuses followSyncStatus takes back the claim that a sync did not help, but leaves
 * the count as it is.
 */
const CLEARING_STATUSES: readonly SyncStatus[] = ['error', 'pendingRetry', 'offline'];

const log = logger.child('SessionsStore');

const isStatusInFlight = () => isRunningStatus(syncService.getStatus());
/**
 * Wider than the status alone: syncInFlight can hold while the status is not a running one.
 */
const isSyncRunning = () => isStatusInFlight() || syncService.syncInFlight;
const mustRepairStop = () => isStatusInFlight() || !syncService.getIsOnline();

/** After a load has shown its list. Never rejects. */
export async function followLoad(
  store: SessionsStore,
  load: CountingLoad,
  readDropped: ReadDropped,
): Promise<void> {
  try {
    const report = await readDropped?.();
    const droppedIds = report?.ids ?? [];
    if (isNoticeOn()) {
      await recountHiddenSessions(store, load, droppedIds);
    } else if (!useAuthStore.getState().needsInitialSync && syncService.getIsOnline()) {
      const joined = await repairPatientChains(droppedIds, mustRepairStop);
      // The new load comes through here again, so loads repeat until a repair joins nothing.
      if (joined > 0) void store.getState().loadSessions();
    }
    report?.writeLog();
  } catch (error) {
    log.note('loadSessions: reporting the dropped sessions failed', error);
  }
}

/**
 * Repairs first and counts afterwards, so the notice gives only what a repair could not bring.
 * Others can act during each await, so whether this load is still the latest, and the account
 * still the same, is asked again before anything is written.
 */
async function recountHiddenSessions(
  store: SessionsStore,
  { userId, guard, isLatest }: CountingLoad,
  droppedIds: readonly string[],
): Promise<void> {
  const mayWrite = () => guard.holds() && isLatest();
  const owe = () => {
    if (!mayWrite()) return;
    // followSyncStatus pays this debt when the sync is over. Without a sync there is nothing to
    // wait for, and the count goes to 0.
    if (isSyncRunning()) sessionsMemory.isRecountOwed = true;
    else store.setState({ unsyncedSessionCount: 0 });
  };
  // When the account guard no longer holds, dropped sessions are still repaired, but mayWrite then
  // keeps the count from being written.
  if (!isLatest() || !(guard.holds() || droppedIds.length > 0)) return;
  if (!canCount()) return owe();
  let hiddenIds = await readHiddenAssignmentIds(userId);
  if (!isLatest()) return;

  const missingIds = [...new Set([...droppedIds, ...hiddenIds])];
  if (missingIds.length > 0) {
    // With a, b dropped and b, c hidden, the repair gets a, b, c, and only c counts as off screen.
    const offScreenIds = new Set(hiddenIds.filter((id) => !droppedIds.includes(id)));
    const joined = syncService.getIsOnline()
      ? await repairPatientChains(missingIds, mustRepairStop, offScreenIds)
      : 0;
    if (joined > 0) {
      if (isLatest()) void store.getState().loadSessions();
      // No count is written here: the load just started makes its own.
      return;
    }
    await waitForRunningRepair();
    if (!mayWrite()) return;
    // Asked a second time, since a sync may have begun during the repair or the wait.
    if (!canCount()) return owe();
    hiddenIds = await readHiddenAssignmentIds(userId);
  }
  // Sessions known to be beyond repair are left out: five hidden, two of them unrepairable, give
  // 3.
  if (mayWrite()) writeCount(store, hiddenIds.filter((id) => !isUnrepairable(id)).length);
}

function writeCount(store: SessionsStore, count: number): void {
  const { unsyncedStillHidden, unsyncedSessionCount } = store.getState();
  // Has to be read before the flag is cleared below. If 3 were counted, a sync completed and 2
  // remain, the sync counts as no help; if the count was 0 before, it says nothing about the sync.
  const didSyncNotHelp = sessionsMemory.hasUncountedSync && unsyncedSessionCount > 0;
  sessionsMemory.isRecountOwed = false;
  sessionsMemory.hasUncountedSync = false;
  store.setState({
    unsyncedSessionCount: count,
    unsyncedStillHidden: count > 0 && syncService.getIsOnline() && (unsyncedStillHidden || didSyncNotHelp),
  });
}

/** Not while the first download or a sync may still bring the missing rows, nor offline before any sync. */
function canCount(): boolean {
  const hasSynced = syncService.getIsOnline() || syncService.getLastSyncTimestamp() !== null;
  return !useAuthStore.getState().needsInitialSync && !isSyncRunning() && hasSynced;
}

/** Follows every status of the sync. */
export function followSyncStatus(store: SessionsStore, status: SyncStatus): void {
  if (!isNoticeOn()) return;
  const isInFlight = isRunningStatus(status);
  // 'completed' sets the mark, the 'idle' after it keeps it, and any other status drops it.
  sessionsMemory.hasUncountedSync =
    status === 'completed' || (status === 'idle' && sessionsMemory.hasUncountedSync);
  if ((isInFlight || CLEARING_STATUSES.includes(status)) && store.getState().unsyncedStillHidden) {
    store.setState({ unsyncedStillHidden: false });
  }
  // While a sync is still in flight, new pulls and an owed recount wait for a later status.
  if (syncService.syncInFlight) return;
  if (status === 'idle' && landedPullCount() !== sessionsMemory.pullsSeenByLoad) {
    // Noted even when no load is due, so the same pull isn't taken for a new one at the next
    // 'idle'.
    sessionsMemory.pullsSeenByLoad = landedPullCount();
    if (isLoadDue(store)) void store.getState().loadSessions();
  }
  const { userId } = useAuthStore.getState();
  if (sessionsMemory.isRecountOwed && !isInFlight && userId) {
    // Lowered before the recount starts, because the recount may raise it again when another sync
    // has begun.
    sessionsMemory.isRecountOwed = false;
    void recountOwed(store, userId);
  }
}

async function recountOwed(store: SessionsStore, userId: string): Promise<void> {
  const generation = sessionsMemory.loadGeneration;
  // A load that starts later raises the generation, and this recount then gives way to it.
  const isLatest = () => sessionsMemory.loadGeneration === generation;
  try {
    await recountHiddenSessions(store, { userId, guard: takeAccountGuard(), isLatest }, []);
  } catch (error) {
    log.note('loadSessions: recounting the hidden sessions failed', error);
  }
}

/**
 * Gives each notice one sync of its own. One that is in flight already uses up that chance;
 * offline or unreachable, the chance is kept for a later call.
 */
export function autoSyncUnsyncedNotice(store: SessionsStore): void {
  if (store.getState().unsyncedAutoSyncSpent) return;
  if (syncService.syncInFlight) {
    store.setState({ unsyncedAutoSyncSpent: true });
  } else if (syncService.getIsOnline() && syncService.getIsReachable()) {
    void syncForNotice(store);
    // syncForNotice runs up to its first await before this line, so the flag tells whether the
    // sync really started.
    if (syncService.syncInFlight) store.setState({ unsyncedAutoSyncSpent: true });
  }
}

async function syncForNotice(store: SessionsStore): Promise<void> {
  try {
    await syncService.sync('unsynced-notice');
    // A sync that ended offline gives the chance back; one that rejects leaves it as it was.
    if (syncService.getStatus() === 'offline') store.setState({ unsyncedAutoSyncSpent: false });
  } catch (error) {
    log.note("the hidden sessions notice's sync failed", error);
  }
}
