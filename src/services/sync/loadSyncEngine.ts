// The scheduler is there from the start; what it runs isn't needed before somebody is let in, and the first screen needn't
// wait for it.
export type SyncEngine = typeof import('./syncEngine');

let engine: SyncEngine | null = null;

/** Null until it was loaded once. */
export const loadedSyncEngine = (): SyncEngine | null => engine;

/** Rejects when the bundle can't be read; the next call tries again. */
export async function loadSyncEngine(): Promise<SyncEngine> {
  engine ??= await import('./syncEngine');
  return engine;
}
