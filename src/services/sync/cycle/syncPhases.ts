// What the engine is doing, as a stream of phases. The scheduler turns them into the status that screens show.

export type SyncPhase = 'pushing' | 'pulling' | 'done' | 'pendingRetry' | 'error' | 'idle';

/** The fraction, from 0 to 1, comes only with "pushing" and "pulling". */
export type SyncPhaseListener = (phase: SyncPhase, fraction?: number) => void;

const listeners = new Set<SyncPhaseListener>();

export function onSyncPhase(listener: SyncPhaseListener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function emitSyncPhase(phase: SyncPhase, fraction?: number): void {
  for (const listener of [...listeners]) listener(phase, fraction);
}
