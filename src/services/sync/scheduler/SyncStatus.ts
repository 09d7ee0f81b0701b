/** What screens are told of the sync. */
export type SyncStatus =
  | 'idle'
  | 'syncing'
  | 'pullingChanges'
  | 'pushingChanges'
  | 'completed'
  | 'pendingRetry'
  | 'error'
  | 'offline';

/** The progress, from 0 to 1, comes only while changes are pulled or pushed. */
export type SyncStatusListener = (status: SyncStatus, progress?: number) => void;

/** A sync runs. */
export const IN_FLIGHT_SYNC_STATUSES: readonly SyncStatus[] = ['syncing', 'pushingChanges', 'pullingChanges'];

export const isRunningStatus = (status: SyncStatus): boolean => IN_FLIGHT_SYNC_STATUSES.includes(status);
