// Changes to a list of task-analysis trials. The highest number comes first; every change gives a new list.

import { generateId } from '../../ground/ids/ids';
import { presentTime } from '../../ground/platform/serverClock';
import { taTrialStatusFromSteps } from '../../services/observations/scores';
import type { TargetListItem } from '../../services/observations/TargetListItem';
import type {
  TaskAnalysisStepAnswer,
  TaskAnalysisTrial,
} from '../../services/observations/TaskAnalysisTrial';
import { isAnswered } from '../../services/observations/taskAnalysisSteps';

type Trials = readonly TaskAnalysisTrial[];

/** Numbered after all others, with every step of the session open. */
export function createTrial(
  target: Pick<TargetListItem, 'id' | 'taskAnalysisSteps'> | null,
  trials: Trials,
  status: 'in-progress' | 'empty',
): TaskAnalysisTrial {
  return {
    id: generateId(),
    observationId: target?.id ?? '',
    trialNumber: Math.max(0, ...trials.map(({ trialNumber }) => trialNumber)) + 1,
    status,
    steps: (target?.taskAnalysisSteps ?? []).map((step) => ({
      id: generateId(),
      goalTargetId: step.id,
      stepNumber: step.stepNumber,
      description: step.description,
      result: 'notAttempted',
    })),
    timestamp: presentTime().toISOString(),
  };
}

/** The trial with other steps; they decide its status and score. */
export function withSteps(
  { score: _score, ...trial }: TaskAnalysisTrial,
  steps: readonly TaskAnalysisStepAnswer[],
): TaskAnalysisTrial {
  return { ...trial, steps, ...taTrialStatusFromSteps(steps, trial.status) };
}

export function replaceTrial(trials: Trials, changed: TaskAnalysisTrial): TaskAnalysisTrial[] {
  return trials.map((trial) => (trial.id === changed.id ? changed : trial));
}

/** Takes answers back. An empty trial that was begun after this one is no longer needed. */
export function reopenTaSteps(
  trials: Trials,
  trial: TaskAnalysisTrial,
  stepNumbers: ReadonlySet<number>,
): { trial: TaskAnalysisTrial; trials: TaskAnalysisTrial[] } {
  const steps = trial.steps.map((step): TaskAnalysisStepAnswer => {
    if (!stepNumbers.has(step.stepNumber)) return step;
    const { answeredAt, promptLevelId, promptLevelName, ...open } = step;
    // The answer's row may have reached the server: a new answer is another one.
    return { ...open, id: generateId(), result: 'notAttempted' };
  });
  const reopened = withSteps(trial, steps);
  const kept = trials.filter(
    (other) => other.id === trial.id || other.trialNumber < trial.trialNumber || other.steps.some(isAnswered),
  );
  return { trial: reopened, trials: replaceTrial(kept, reopened) };
}
