// The one connection of this window, on one of two engines, and who wants to know when it opens and closes.
import { getAccountKey } from '../../ground/environment/environments';
import { errorText } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { bumpAppDataWriteEpoch } from '../base/appDataWriteEpoch';
import { DATABASE_UNREADABLE, NOT_INITIALIZED_MESSAGE, openFailure } from '../base/openFailures';
import type { DesktopDbConnection } from '../files/desktopDb';
import type { MemoryDatabase } from '../files/memoryEngine';

const WAIT_TIMEOUT_MS = 3000;
const POLL_INTERVAL_MS = 100;

const log = logger.child('DatabaseService');

export class DatabaseConnection {
  /** The account that the connection was opened for; kept after a close until the next open. */
  openedFor: string | null = null;
  /** True from BEGIN to the end of a transaction: writes inside it do not schedule a persist. */
  inTransaction = false;

  private memory: MemoryDatabase | null = null;
  private worker: DesktopDbConnection | null = null;
  private readonly readyListeners = new Set<() => void>();

  /** The in-memory engine's open database. */
  get db(): MemoryDatabase | null {
    return this.memory;
  }

  set db(database: MemoryDatabase | null) {
    this.change(() => {
      this.memory = database;
    });
  }

  /** The worker engine's open connection. */
  get workerDb(): DesktopDbConnection | null {
    return this.worker;
  }

  set workerDb(connection: DesktopDbConnection | null) {
    this.change(() => {
      this.worker = connection;
    });
  }

  isReady(): boolean {
    return this.memory !== null || this.worker !== null;
  }

  assertOpen(): void {
    if (!this.isReady()) throw new Error(NOT_INITIALIZED_MESSAGE);
  }

  /** Opening takes time. Whoever switched accounts meanwhile must not find the old one's database open. */
  assertStillWanted(accountKey: string): void {
    if (getAccountKey() === accountKey && !this.isReady()) return;
    throw openFailure('DATABASE_OPEN_FAILED: the account was switched while its database opened — kept', {
      brevanOpenFailure: DATABASE_UNREADABLE,
      brevanDataPreserved: true,
    });
  }

  /** The worker's connection becomes the open one, or is closed again. */
  async adoptWorker(accountKey: string, worker: DesktopDbConnection): Promise<void> {
    try {
      await assertAnswers(worker);
      this.assertStillWanted(accountKey);
    } catch (error) {
      await worker.close().catch(() => undefined);
      throw error;
    }
    this.openedFor = accountKey;
    this.workerDb = worker;
  }

  subscribeReady(listener: () => void): () => void {
    this.readyListeners.add(listener);
    return () => {
      this.readyListeners.delete(listener);
    };
  }

  async waitUntilReady(timeoutMs = WAIT_TIMEOUT_MS): Promise<boolean> {
    const deadline = Date.now() + timeoutMs;
    while (!this.isReady() && Date.now() < deadline) {
      await new Promise((resolve) => setTimeout(resolve, POLL_INTERVAL_MS));
    }
    return this.isReady();
  }

  private change(assign: () => void): void {
    const wasReady = this.isReady();
    assign();
    if (this.isReady() === wasReady) return;
    bumpAppDataWriteEpoch();
    for (const listener of [...this.readyListeners]) {
      try {
        listener();
      } catch (error) {
        log.warn('a ready listener threw', error);
      }
    }
  }
}

/** Whoever hears of a worker that ends opens the open database again: one that isn't open yet would stay lost. */
async function assertAnswers(worker: DesktopDbConnection): Promise<void> {
  try {
    await worker.executeSql('SELECT 1');
  } catch (error) {
    throw openFailure(`DATABASE_OPEN_FAILED: the database went away as it opened (${errorText(error)})`, {
      brevanOpenFailure: DATABASE_UNREADABLE,
      brevanDataPreserved: true,
    });
  }
}
