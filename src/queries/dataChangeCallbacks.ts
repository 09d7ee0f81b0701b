// What follows a change of collected data and belongs to services above the queries. Each registers its part as its
// module loads.

export interface ScoredTarget {
  targetId: string;
  minimumTrials: number;
}

export interface DataChangeCallbacks {
  /** Sends queued changes soon. */
  pushAfterMutation(): void;
  /** Tells open screens that a data point reads differently now. */
  notifyDataPointChanged(observationId: string): void;

  /** Score the targets' summaries of a session anew, from the trials as they are stored. */
  updateDttObservationDetails(sessionId: string, targets: ScoredTarget[]): Promise<void>;
  updatePromptObservationDetails(sessionId: string, targets: ScoredTarget[]): Promise<void>;
  updateTaskAnalysisObservationDetails(sessionId: string, targets: ScoredTarget[]): Promise<void>;
}

const unregistered = async (): Promise<never> => {
  throw new Error('No scoring of observations is registered');
};

export const dataChangeCallbacks: DataChangeCallbacks = {
  pushAfterMutation: () => undefined,
  notifyDataPointChanged: () => undefined,
  updateDttObservationDetails: unregistered,
  updatePromptObservationDetails: unregistered,
  updateTaskAnalysisObservationDetails: unregistered,
};

export function registerDataChangeCallbacks(callbacks: Partial<DataChangeCallbacks>): void {
  Object.assign(dataChangeCallbacks, callbacks);
}
