// The connection generation: a number that every closed connection leaves behind. Work that was started for
// one connection carries its generation and is cancelled before it can write into the next one.
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';

/** The counter of this window's one connection; the database service moves it. */
class ConnectionGenerations {
  connectionGenerationCount = 0;
  /** Set from the start of a close: guards of this generation fail. */
  closingGeneration: number | null = null;
  /** Set once the queued changes have drained: lock holders and transactions of this generation fail too. */
  releasedGeneration: number | null = null;

  get connectionGeneration(): number {
    return this.connectionGenerationCount;
  }

  get releasedConnectionGeneration(): number | null {
    return this.closingGeneration ?? this.releasedGeneration;
  }

  /** The next generation begins; whatever remembers the last one stays stale for good. */
  advance(): void {
    this.connectionGenerationCount += 1;
    this.releasedGeneration = null;
    this.closingGeneration = null;
  }

  /** Whether a holder of the write lock that started at this generation may still run statements. */
  admitsLockHolder(generation: number): boolean {
    return generation === this.connectionGenerationCount && generation !== this.releasedGeneration;
  }
}

export const connectionGenerations = new ConnectionGenerations();

export function isConnectionGenerationStale(generation: number | null): boolean {
  if (generation === null) return false;
  return (
    generation !== connectionGenerations.connectionGeneration ||
    generation === connectionGenerations.releasedConnectionGeneration
  );
}

/** A check to run right before each write: it throws once that generation's connection is closing or gone. */
export function makeConnectionGenerationGuard(generation: number): () => void {
  return () => {
    if (isConnectionGenerationStale(generation)) throw new SyncCancelledError();
  };
}

export function guardCurrentConnectionGeneration(): () => void {
  return makeConnectionGenerationGuard(connectionGenerations.connectionGeneration);
}
