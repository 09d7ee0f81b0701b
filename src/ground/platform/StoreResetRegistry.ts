// Stores and caches that hold data of the open account register one named reset here, so that nothing of the old
// account stays in memory for the next one.
import { logger } from '../logger/logger';

const log = logger.child('StoreResetRegistry');

/** In the order in which the names were first registered. */
const resets = new Map<string, () => void>();

/** A name registered again replaces the earlier reset and keeps its place. */
export function registerStoreReset(name: string, reset: () => void): void {
  resets.set(name, reset);
}

export function resetAllStores(): void {
  for (const [name, reset] of resets) {
    try {
      reset();
    } catch (error) {
      log.warn(`reset failed for ${name}:`, error);
    }
  }
}
