// What the sync cycle and the scheduler read of the last pull phase.

export interface PullTimings {
  tablesMs: number;
  reconcileMs: number;
  recordCount: number;
}

export const lastPullPhase = {
  /** Of the last phase that reached its reconcile. */
  timings: null as PullTimings | null,
  /** Rows that this cycle's pulls have written so far, also those whose answer was cut off. */
  writtenRows: 0,
  /** No table completed while some failed, or the answer was cut off. */
  isIncomplete: false,
  /** The app's suspension cut the answer off. */
  wasCutBySuspension: false,
};

/** Before the first attempt of a cycle. */
export function clearPullPhaseCounts(): void {
  lastPullPhase.timings = null;
  lastPullPhase.writtenRows = 0;
}

/** Before each attempt of a cycle. */
export function clearPullPhaseFlags(): void {
  lastPullPhase.isIncomplete = false;
  lastPullPhase.wasCutBySuspension = false;
}
