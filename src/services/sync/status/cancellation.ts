// The one sync that can be cancelled from outside: the cycle or history pull that started last.

import { logger } from '../../../ground/logger/logger';
import { CommandAdmissionClosedError } from '../../../ground/platform/CommandAdmissionClosedError';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';

const log = logger.child('Sync');
let activeController: AbortController | null = null;

export function setActiveSyncController(controller: AbortController): void {
  activeController = controller;
}

/** A controller that another one has replaced meanwhile changes nothing. */
export function clearActiveSyncController(controller: AbortController): void {
  if (activeController === controller) activeController = null;
}

export function cancelInFlightSync(): void {
  if (!activeController) return;
  log.info('cancelling in-flight sync…');
  activeController.abort();
  activeController = null;
}

/** The account may close, or be frozen, under a sync: its database then takes no more rows, and the sync is over. */
export function rethrowIfSyncEnded(error: unknown): void {
  if (error instanceof SyncCancelledError) throw error;
  if (error instanceof CommandAdmissionClosedError) throw new SyncCancelledError();
}

export function throwIfSyncCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new SyncCancelledError();
}
