// A trial of a task analysis: every step of the task with its answer.
import type { TaStepResult, TaTrialStatus } from './scores';

export interface TaskAnalysisStepAnswer {
  /** The answer's own row. */
  readonly id: string;
  /** The target's step that it answers. */
  readonly goalTargetId?: string;
  readonly stepNumber: number;
  readonly description: string;
  readonly result: TaStepResult;
  /** UTC, as stored: rows from the server name no zone. */
  readonly answeredAt?: string;
  readonly promptLevelId?: string;
  readonly promptLevelName?: string;
  /** The same step in an earlier trial, as a hint. */
  readonly previousResult?: TaStepResult;
}

export interface TaskAnalysisTrial {
  /** The trial's component; in the older form of storage its observation. */
  readonly id: string;
  /** The target's id. */
  readonly observationId: string;
  readonly trialNumber: number;
  readonly status: TaTrialStatus;
  readonly steps: readonly TaskAnalysisStepAnswer[];
  /** Only of a completed trial. */
  readonly score?: number;
  readonly timestamp: string;
}
