// What the head of a task-analysis trial tells, and which of its steps take an answer next.

import { countStepResults, type TaTrialStatus } from '../../../services/observations/scores';
import type {
  TaskAnalysisStepAnswer,
  TaskAnalysisTrial,
} from '../../../services/observations/TaskAnalysisTrial';
import { isAnswered, latestAnsweredStep } from '../../../services/observations/taskAnalysisSteps';
import { percentScore } from '../../../shared/measures/entries';

export interface TrialSummary {
  readonly answered: number;
  readonly total: number;
  /** Every step is answered. */
  readonly isComplete: boolean;
  /** Null for an incomplete trial, and when no step counts. */
  readonly score: number | null;
  readonly state: TaTrialStatus;
}

export function summarizeTrial({ steps, status }: TaskAnalysisTrial): TrialSummary {
  const answered = steps.filter(isAnswered).length;
  const isComplete = steps.length > 0 && answered === steps.length;
  const { correct, scored } = countStepResults(steps);
  const begun = answered > 0 ? 'in-progress' : 'empty';
  return {
    answered,
    total: steps.length,
    isComplete,
    score: isComplete ? percentScore(correct, scored) : null,
    state: status === 'incomplete' ? status : isComplete ? 'completed' : begun,
  };
}

/** Ids of the steps that can be answered now. */
export function activeStepIds(
  { steps, status }: TaskAnalysisTrial,
  isAnyOrder: boolean,
): ReadonlySet<string> {
  const open = status === 'incomplete' ? [] : steps.filter((step) => !isAnswered(step));
  return new Set((isAnyOrder ? open : open.slice(0, 1)).map(({ id }) => id));
}

export interface LastAnswer {
  readonly trialId: string;
  readonly step: TaskAnalysisStepAnswer;
}

/** The answer that an undo takes back. Steps that a probe stopped go with the answer that stopped them. */
export function lastAnswerOf(trials: readonly TaskAnalysisTrial[]): LastAnswer | null {
  const newest = trials
    .filter(({ status, steps }) => status !== 'incomplete' && steps.some(isAnswered))
    .reduce<TaskAnalysisTrial | null>(
      (latest, trial) => (latest && latest.trialNumber >= trial.trialNumber ? latest : trial),
      null,
    );
  const step = newest && latestAnsweredStep(newest.steps.filter(({ result }) => result !== 'probeStopped'));
  return newest && step ? { trialId: newest.id, step } : null;
}
