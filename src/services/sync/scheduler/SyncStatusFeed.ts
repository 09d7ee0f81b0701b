// Turns the engine's phases into the status that screens show, and remembers when data last came in completely.

import { SYNC_STALE_THRESHOLD_MS } from '../../../config/constants';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { SyncPhase } from '../cycle/syncPhases';
import { sendOwedOldCopy } from '../push/oldCopy/oldCopySend';
import { ListenerList } from './ListenerList';
import type { SyncStatus, SyncStatusListener } from './SyncStatus';

const COMPLETED_SHOWN_MS = 2_000;
const ERROR_SHOWN_MS = 5_000;

type ResetTimer = ReturnType<typeof setTimeout> | undefined;

const log = logger.child('SyncService');
const lastSyncKey = (): string => envKey(STORAGE_KEYS.LAST_SYNC_TIMESTAMP);

export class SyncStatusFeed {
  status: SyncStatus = 'idle';
  /** The phase the engine is in, or "starting"; null before the first one. */
  phase: SyncPhase | 'starting' | null = null;
  phaseStartedAt = 0;
  /** Milliseconds; 0 before the first completed sync of the run. */
  lastCompletedAt = 0;

  private readonly listeners = new ListenerList<Parameters<SyncStatusListener>>();
  private readonly staleListeners = new ListenerList<[isStale: boolean]>();
  private completedTimer: ResetTimer;
  private errorTimer: ResetTimer;

  readonly onStatusChange = (listener: SyncStatusListener): (() => void) => this.listeners.add(listener);

  readonly onStaleChange = (listener: (isStale: boolean) => void): (() => void) =>
    this.staleListeners.add(listener);

  /** Tells the listeners also when the status stays the same: the progress may not. */
  set(status: SyncStatus, progress?: number): void {
    this.status = status;
    this.listeners.call(status, progress);
  }

  /** Something else than the status has changed that its listeners read. */
  repeat(): void {
    this.listeners.call(this.status, undefined);
  }

  /** Not every phase before it was ended: that of a push after a local write never is. */
  beginRun(): void {
    this.phase = 'starting';
    this.phaseStartedAt = Date.now();
  }

  private beginPhase(phase: SyncPhase): void {
    if (phase === this.phase) return;
    if (this.phaseStartedAt > 0 && (this.phase === 'pushing' || this.phase === 'pulling')) {
      const seconds = Math.round((Date.now() - this.phaseStartedAt) / 1000);
      log.info(`[sync] phase '${this.phase}' took ${seconds}s`);
    }
    this.phase = phase;
    this.phaseStartedAt = Date.now();
  }

  readonly followPhase = (phase: SyncPhase, fraction?: number): void => {
    this.beginPhase(phase);
    switch (phase) {
      case 'pulling':
        this.set('pullingChanges', fraction);
        break;
      case 'pushing':
        this.set('pushingChanges', fraction);
        break;
      case 'done':
        this.complete();
        break;
      case 'error':
        this.set('error');
        clearTimeout(this.errorTimer);
        this.errorTimer = this.idleAfter(ERROR_SHOWN_MS, 'error');
        break;
      case 'pendingRetry':
        this.set('pendingRetry');
        break;
      case 'idle':
        this.set('idle');
    }
  };

  // --- Age of the data ----------------------------------------------------------------------------

  getLastSyncTimestamp(): string | null {
    return preferencesStorage.getString(lastSyncKey()) ?? null;
  }

  isDataStale(): boolean {
    const lastSync = this.getLastSyncTimestamp();
    return !lastSync || !(Date.now() - Date.parse(lastSync) <= SYNC_STALE_THRESHOLD_MS);
  }

  checkStale(): void {
    this.staleListeners.call(this.isDataStale());
  }

  // --- Ending ---------------------------------------------------------------------------------------

  clearTimers(): void {
    clearTimeout(this.completedTimer);
    clearTimeout(this.errorTimer);
  }

  /** For the next account. Listeners of the status stay and aren't told. */
  reset(): void {
    this.clearTimers();
    this.staleListeners.clear();
    this.status = 'idle';
    this.lastCompletedAt = 0;
  }

  private complete(): void {
    this.lastCompletedAt = Date.now();
    // Whoever hears of the completed sync reads its time.
    preferencesStorage.setString(lastSyncKey(), new Date(this.lastCompletedAt).toISOString());
    this.set('completed');
    this.checkStale();
    void sendOwedOldCopy().catch((error) => log.warn('sending an owed old copy failed', error));
    clearTimeout(this.completedTimer);
    this.completedTimer = this.idleAfter(COMPLETED_SHOWN_MS, 'completed');
  }

  private idleAfter(ms: number, shown: SyncStatus): ResetTimer {
    return setTimeout(() => {
      if (this.status === shown) this.set('idle');
    }, ms);
  }
}
