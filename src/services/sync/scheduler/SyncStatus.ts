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

export const isRunningStatus = (status: SyncStatus): boolean =>
  status === 'syncing' || status === 'pullingChanges' || status === 'pushingChanges';
