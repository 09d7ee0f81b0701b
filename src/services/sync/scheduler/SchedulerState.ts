// What the parts of the scheduler share.

import { getDeadSessionMode } from '../../auth/identity/deadSessionMode';
import { SyncLock } from './SyncLock';
import { SyncStatusFeed } from './SyncStatusFeed';

export class SchedulerState {
  readonly feed = new SyncStatusFeed();
  readonly lock = new SyncLock(() => this.feed.repeat());
  /** No sync and no push may start. */
  isPaused = false;
  /** Of the last run or of the push before a sign-out. */
  lastError: unknown = null;

  get isBlocked(): boolean {
    return this.isPaused || getDeadSessionMode() !== null;
  }
}
