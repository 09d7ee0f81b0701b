// Questions about the answers to the steps of a task analysis, and the rules of a baseline probe: it may stop at the
// first step that the learner doesn't manage, and the steps after it then share the time of that answer.
import type { TargetStep } from '../../queries/targets/targetDetails';
import { parseUtcMs } from '../../shared/time/dates';
import type { TaStepResult } from './scores';
import type { TargetListItem, TaskAnalysisStep } from './TargetListItem';
import type { TaskAnalysisStepAnswer, TaskAnalysisTrial } from './TaskAnalysisTrial';
import { OBSERVATION_CATEGORY_IDS } from './targetRules';

const SECOND_MS = 1_000;

/**
 * The steps of one target as trials answer them. Devices that each added a step before they had synced have given both the
 * same number: by it an answer would find only the first.
 */
export function numberedSteps(steps: readonly TargetStep[]): TaskAnalysisStep[] {
  const hasOwnNumbers = new Set(steps.map(({ sequence }) => sequence ?? 0)).size === steps.length;
  return steps.map(({ stepId, sequence, detailText }, index) => ({
    id: stepId,
    stepNumber: hasOwnNumbers ? (sequence ?? 0) : index + 1,
    description: detailText ?? '',
  }));
}

export function taStepResultLabel(result: TaStepResult): 'Yes' | 'No' | 'N/A' {
  if (result === 'independent') return 'Yes';
  return result === 'na' ? 'N/A' : 'No';
}

export const isAnswered = ({ result }: Pick<TaskAnalysisStepAnswer, 'result'>): boolean =>
  result !== 'notAttempted';

/** The screen starts the next trial by itself: without an answer it says nothing of the learner. */
export const hasBegun = ({ steps }: Pick<TaskAnalysisTrial, 'steps'>): boolean =>
  steps.length === 0 || steps.some(isAnswered);

/** It goes on with the steps with which it was begun. */
export const isBeingAnswered = ({ status, steps }: Pick<TaskAnalysisTrial, 'status' | 'steps'>): boolean =>
  status === 'in-progress' && steps.some(isAnswered);

/** Of answers given at the same time the one further down the list. */
export function latestAnsweredStep(
  steps: readonly TaskAnalysisStepAnswer[],
): TaskAnalysisStepAnswer | undefined {
  return steps
    .filter(isAnswered)
    .reduce<TaskAnalysisStepAnswer | undefined>(
      (latest, step) => (latest && answerTimeMs(latest) > answerTimeMs(step) ? latest : step),
      undefined,
    );
}

/** The last answer, as shown. The newest trial comes first. */
export function lastTaResponse(trials: readonly TaskAnalysisTrial[]): string | undefined {
  for (const { steps } of trials) {
    const latest = latestAnsweredStep(steps);
    if (latest) return taStepResultLabel(latest.result);
  }
  return undefined;
}

/** The target's step that an answer is stored against; none when the target has no such step any more. */
export function goalTargetIdOfStep(
  step: Pick<TaskAnalysisStepAnswer, 'goalTargetId' | 'stepNumber'>,
  targetSteps: readonly TaskAnalysisStep[] | undefined,
): string | undefined {
  return step.goalTargetId || targetSteps?.find(({ stepNumber }) => stepNumber === step.stepNumber)?.id;
}

export function stopsAtFirstIncorrect(
  target: Pick<TargetListItem, 'taStopAtFirstIncorrect' | 'observationCategoryId'>,
): boolean {
  return (
    target.taStopAtFirstIncorrect === true &&
    target.observationCategoryId === OBSERVATION_CATEGORY_IDS.Baseline
  );
}

/** The steps that this answer stopped. */
export function linkedProbeStoppedSteps(
  steps: readonly TaskAnalysisStepAnswer[],
  step: TaskAnalysisStepAnswer,
): TaskAnalysisStepAnswer[] {
  if (step.result !== 'notCompleted') return [];
  return steps.filter(
    (other) => other.result === 'probeStopped' && answerTimeMs(other) === answerTimeMs(step),
  );
}

/** A stopped step can be answered by itself once the answer that stopped it is gone. */
export function isStepNotCoveredByProbeStop(
  steps: readonly TaskAnalysisStepAnswer[],
  step: TaskAnalysisStepAnswer,
): boolean {
  return !steps.some((other) => linkedProbeStoppedSteps(steps, other).includes(step));
}

/** Whole seconds that rise with every answer of a trial, so that their order is stored with them. */
export function nextStepAnswerTime(steps: readonly TaskAnalysisStepAnswer[], now: Date): string {
  const answeredAt = steps.filter((step) => step.answeredAt).map(answerTimeMs);
  const earliest = answeredAt.length > 0 ? wholeSecond(Math.max(...answeredAt)) + SECOND_MS : 0;
  return new Date(Math.max(wholeSecond(now.getTime()), earliest)).toISOString();
}

/** The number in the label of an older trial. */
export function trialNumberFromLabel(text: string | null | undefined): number {
  return Number(/trial\s+(\d+)/i.exec(text ?? '')?.[1] ?? 1);
}

const answerTimeMs = ({ answeredAt }: TaskAnalysisStepAnswer): number => parseUtcMs(answeredAt);

const wholeSecond = (ms: number): number => Math.floor(ms / SECOND_MS) * SECOND_MS;
