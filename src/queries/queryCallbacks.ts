// What the queries ask of services that are built on top of them. Each registers its part as its module loads.

export interface ScoredTarget {
  targetId: string;
  minimumTrials: number;
}

export interface PushUrgency {
  readonly atOnce?: boolean;
}

export interface QueryCallbacks {
  /** Sends queued changes soon; at once when somebody waits for them. */
  pushAfterMutation(options?: PushUrgency): void;
  /** Tells open screens that a data point reads differently now. */
  notifyDataPointChanged(observationId: string): void;

  /** Score the targets' summaries of a session anew, from the trials as they are stored. */
  updateDttObservationDetails(sessionId: string, targets: ScoredTarget[]): Promise<void>;
  updatePromptObservationDetails(sessionId: string, targets: ScoredTarget[]): Promise<void>;
  updateTaskAnalysisObservationDetails(sessionId: string, targets: ScoredTarget[]): Promise<void>;

  /** What the rule behind a step change asks for, in short; null for a rule that is gone. */
  describeStepRuleById(ruleId: string): Promise<string | null>;
}

const unregistered = async (): Promise<never> => {
  throw new Error('No scoring of observations is registered');
};

export const queryCallbacks: QueryCallbacks = {
  pushAfterMutation: () => undefined,
  notifyDataPointChanged: () => undefined,
  updateDttObservationDetails: unregistered,
  updatePromptObservationDetails: unregistered,
  updateTaskAnalysisObservationDetails: unregistered,
  describeStepRuleById: async () => null,
};

export function registerQueryCallbacks(callbacks: Partial<QueryCallbacks>): void {
  Object.assign(queryCallbacks, callbacks);
}
