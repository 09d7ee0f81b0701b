// Keeps the in-memory database across reloads: exports its image between two writes, seals it, and stores it in
// the environment's slot. The worker engine's file is durable by itself; there every call answers at once.
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { connectionGenerations } from '../base/connectionGeneration';
import type { WriteLock } from '../base/WriteLock';
import type { SealKeys } from '../files/SealKeys';
import { activePlainSlot } from '../files/slotKeys';
import { writeOwnedSlot } from '../files/slots';
import type { DatabaseConnection } from './DatabaseConnection';
import { notifyPersistFailure, notifyPersistRecovered } from './persistNotice';

const PERSIST_DELAY_MS = 200;
/** A run of this many failures is told to the user. */
const REPEATED_FAILURES = 3;

const log = logger.child('DatabaseService.web');

export class DatabasePersistence {
  private persistTimer: ReturnType<typeof setTimeout> | null = null;
  /** The persist whose export has not finished: later callers share it. */
  private pendingPersist: Promise<boolean> | null = null;
  /** Snapshot writes, in the order in which their images were exported. */
  private persistChain: Promise<unknown> = Promise.resolve();
  private consecutivePersistFailures = 0;

  constructor(
    private readonly connection: DatabaseConnection,
    private readonly lock: WriteLock,
    private readonly keys: SealKeys,
  ) {}

  /** Later writes do not push a scheduled persist back. A transaction schedules one after its COMMIT. */
  schedulePersist(): void {
    if (this.connection.workerDb || this.persistTimer || this.connection.inTransaction) return;
    this.persistTimer = setTimeout(() => void this.persistNow(), PERSIST_DELAY_MS);
  }

  /** Answers whether the current image is stored; never fails. */
  async persistNow(): Promise<boolean> {
    this.cancelScheduled();
    if (this.connection.workerDb) return true;
    if (!this.connection.db) return false;
    this.pendingPersist ??= this.exportAndStore();
    return this.pendingPersist;
  }

  /** For a connection that ended: whatever was under way belongs to it. */
  reset(): void {
    this.cancelScheduled();
    this.pendingPersist = null;
    this.persistChain = Promise.resolve();
    this.consecutivePersistFailures = 0;
  }

  private cancelScheduled(): void {
    if (this.persistTimer) clearTimeout(this.persistTimer);
    this.persistTimer = null;
  }

  private async exportAndStore(): Promise<boolean> {
    await this.persistChain;
    const image = await this.lock.withWriteLock(async () => {
      try {
        return this.connection.db?.export() ?? null;
      } catch (error) {
        this._recordPersistFailure(error);
        return null;
      } finally {
        this.pendingPersist = null;
      }
    });
    if (!image) return false;
    const write = this.storeSnapshot(image);
    this.persistChain = write;
    return write;
  }

  private async storeSnapshot(image: Uint8Array): Promise<boolean> {
    const generation = connectionGenerations.connectionGeneration;
    const slot = activePlainSlot();
    try {
      if (this.connection.openedFor !== getAccountKey()) {
        throw new Error("the open database is another account's: it has no place in the active one's slot");
      }
      const sealed = await this.keys._sealDbBytes(image);
      // A forced reset abandons the connection without waiting: its image must not land in the next one's slot.
      if (generation !== connectionGenerations.connectionGeneration) return false;
      await writeOwnedSlot(slot, sealed.payload);
      log.info('persisted sealed DB to IndexedDB', { bytes: image.length });
      this.consecutivePersistFailures = 0;
      notifyPersistRecovered();
      await this.keys.purgeOwedLegacySecrets(sealed);
      return true;
    } catch (error) {
      this._recordPersistFailure(error);
      return false;
    }
  }

  private _recordPersistFailure(error: unknown): void {
    this.consecutivePersistFailures += 1;
    const consecutiveFailures = this.consecutivePersistFailures;
    if (consecutiveFailures < REPEATED_FAILURES) {
      log.warn('failed to persist DB to IndexedDB', error);
      return;
    }
    log.error('DB persist to IndexedDB failing repeatedly — local changes are not being saved', error, {
      consecutiveFailures,
    });
    notifyPersistFailure(consecutiveFailures);
  }
}
