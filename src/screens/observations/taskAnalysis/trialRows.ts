// What the card of a task-analysis trial takes, and the rows that it lists.

import type { TaStepResult } from '../../../services/observations/scores';
import type { CollectionPromptLevel, TaskAnalysisStep } from '../../../services/observations/TargetListItem';
import type {
  TaskAnalysisStepAnswer,
  TaskAnalysisTrial,
} from '../../../services/observations/TaskAnalysisTrial';

type StepHandler = (trialId: string, stepNumber: number) => void;

export interface TaskAnalysisTrialCardProps {
  readonly trial: TaskAnalysisTrial;
  readonly isExpanded: boolean;
  readonly isEditMode: boolean;
  /** The session is being recorded now. */
  readonly isLiveMode: boolean;
  /** Answers can't be taken yet: the controls are shown, and do nothing. */
  readonly isWaiting?: boolean;
  readonly sdInstructions?: string | null;
  /** The step that an undo takes back. */
  readonly globalLastStepId?: string;
  readonly anyOrder?: boolean;
  /** Only when the trial holds fewer: the others are done with help. */
  readonly allSteps?: readonly TaskAnalysisStep[];
  /** Answers are given as prompt levels. */
  readonly promptLevels?: readonly CollectionPromptLevel[];
  readonly masteryScore?: number | null;
  readonly onToggle?: (trialId: string) => void;
  readonly onStepYes?: StepHandler;
  readonly onStepNo?: StepHandler;
  readonly onStepNa?: StepHandler;
  readonly onStepPrompt?: (trialId: string, stepNumber: number, level: CollectionPromptLevel) => void;
  readonly onStepUndo?: StepHandler;
  readonly onRemoveTrial?: (trialId: string) => void;
  readonly onSetEditStepResult?: (trialId: string, stepNumber: number, result: TaStepResult) => void;
}

/** A row of the card: a step of the task with its answer, or without one when it isn't taught. */
export interface TrialRow {
  readonly step: TaskAnalysisStep | TaskAnalysisStepAnswer;
  readonly answer: TaskAnalysisStepAnswer | null;
}

export function trialRows({ trial, allSteps }: TaskAnalysisTrialCardProps): TrialRow[] {
  if (!allSteps) return trial.steps.map((answer) => ({ step: answer, answer }));
  return allSteps.map((step) => ({
    step,
    answer: trial.steps.find(({ stepNumber }) => stepNumber === step.stepNumber) ?? null,
  }));
}
