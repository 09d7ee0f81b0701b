// What hangs on every sync, however it went. Nobody waits for it, and no failure of it is the sync's.

import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { clearParkedPendingCount } from '../../accounts/records/parkedPendingCounts';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { kickSyncConflictUploads } from '../conflictReports/syncConflictUploads';
import { syncParts } from '../syncParts';
import type { SchedulerState } from './SchedulerState';

/**
 * Starts the chores without awaiting them, so the caller goes on at once.
 */
export function runAfterSyncChores({ feed, isPaused, lastError }: SchedulerState): void {
  if (feed.status === 'completed') {
    ignoreFailure(databaseService.runPostSyncPlannerMaintenance());
    ignoreFailure(clearParkedPendingCount(getAccountKey()));
  }
  // Both conditions are needed: lastError may be left from an earlier run, and counts here while
  // the status is 'error'. A slot with another identity holds back the polling and uploads below.
  const hasForeignSlot = feed.status === 'error' && lastError instanceof SlotIdentityMismatchError;
  if (isPaused || hasForeignSlot) return;
  ignoreFailure(syncParts.pollDeviceJobs());
  syncParts.kickSignatureUploads();
  kickSyncConflictUploads();
}

/**
 * Takes undefined too, for a part that returns no promise. The empty catch keeps a rejection from
 * becoming an unhandled one.
 */
function ignoreFailure(work: Promise<unknown> | undefined): void {
  work?.catch(() => undefined);
}
