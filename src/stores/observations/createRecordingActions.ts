// The data points of the open target, one action for each form of measure.
import type { DataCollectionStore, RecordingActions } from './DataCollectionState';
import { recordDataPoint, undoDataPoint } from './dataPoints';
import { recordDuration } from './recordDuration';
import { guardDataCollectionWrite } from './writeGuard';

/**
 * Records and undoes data points on the open target. Each action first asks `isAdmitted`, which
 * passes the target's id to the write guard, and a refusal leaves the data as they are. The
 * duration and rate actions also return false then, so that their caller can keep what it
 * measured.
 */
export function createRecordingActions(store: DataCollectionStore): RecordingActions {
  const isAdmitted = (targetId: string) => guardDataCollectionWrite(store, { targetId });
  return {
    addCountObservation(targetId) {
      if (isAdmitted(targetId)) recordDataPoint(store, targetId, { value: 1 });
    },
    addDurationObservation: (targetId, durationMs) =>
      isAdmitted(targetId) && recordDuration(store, targetId, durationMs),
    addPromptObservation(targetId, promptLevelId, promptLevelName, isCorrect) {
      if (!isAdmitted(targetId)) return;
      // The last argument, which the interface calls `isIndependent`, is stored as `isCorrect`: an
      // independent answer counts as a correct one.
      recordDataPoint(store, targetId, { isCorrect, promptLevelId, promptLevelName });
    },
    addRateObservation: (targetId, value, durationMs) =>
      isAdmitted(targetId) && recordDataPoint(store, targetId, { value, durationMs }),
    addDttObservation(targetId, isCorrect) {
      if (isAdmitted(targetId)) recordDataPoint(store, targetId, { isCorrect });
    },
    undoLastObservation(targetId) {
      if (isAdmitted(targetId)) undoDataPoint(store, targetId);
    },
  };
}
