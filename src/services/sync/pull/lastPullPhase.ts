// What the sync cycle and the scheduler read of the last pull phase.

export interface PullTimings {
  tablesMs: number;
  reconcileMs: number;
  recordCount: number;
}

export const lastPullPhase = {
  /** Of the last phase that reached its reconcile. */
  timings: null as PullTimings | null,
  /** No table completed while some failed, or the answer was cut off. */
  isIncomplete: false,
  /** The app's suspension cut the answer off. */
  wasCutBySuspension: false,
};

/** Before each attempt of a cycle. */
export function clearPullPhaseFlags(): void {
  lastPullPhase.isIncomplete = false;
  lastPullPhase.wasCutBySuspension = false;
}
