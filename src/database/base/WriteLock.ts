// The one write lock of the database: granted in the order of the requests, not re-entrant, and worthless once
// the connection that its holder started on is closing.
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';
import { connectionGenerations } from './connectionGeneration';

interface LockHolder {
  readonly generation: number;
}

export class WriteLock {
  /** The end of the line: resolves when the last holder so far has released. */
  private writeLock: Promise<void> = Promise.resolve();
  private writeLockHolder: LockHolder | null = null;

  async acquireWriteLock(): Promise<() => void> {
    const turn = this.writeLock;
    let grantNext: () => void = () => undefined;
    this.writeLock = new Promise((resolve) => {
      grantNext = resolve;
    });
    await turn;
    const holder = { generation: connectionGenerations.connectionGeneration };
    this.writeLockHolder = holder;
    return () => {
      if (this.writeLockHolder === holder) this.writeLockHolder = null;
      grantNext();
    };
  }

  /** For holders, before each write: fails once their connection has been released by a close. */
  assertLockConnection(): void {
    if (this.writeLockHolder && !connectionGenerations.admitsLockHolder(this.writeLockHolder.generation)) {
      throw new SyncCancelledError();
    }
  }

  async withWriteLock<T>(work: () => Promise<T>): Promise<T> {
    const release = await this.acquireWriteLock();
    try {
      return await work();
    } finally {
      release();
    }
  }

  /** Fails when the connection that is open now closes before the lock is granted: nothing lands in the next one. */
  withCurrentConnection<T>(work: () => Promise<T>): Promise<T> {
    const generation = connectionGenerations.connectionGeneration;
    return this.withWriteLock(async () => {
      if (!connectionGenerations.admitsLockHolder(generation)) throw new SyncCancelledError();
      return work();
    });
  }
}
