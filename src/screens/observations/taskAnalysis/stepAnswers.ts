// How the answers to the steps of a task analysis read, and the prompt levels that they carry.

import { INDEPENDENT_PROMPT_LEVEL_ID, NO_PROMPT_LEVEL_ID } from '../../../config/clinicalIds';
import type { ThemePalette } from '../../../ground/theme/themeTokens';
import type { TaStepResult } from '../../../services/observations/scores';
import type { CollectionPromptLevel } from '../../../services/observations/TargetListItem';
import type { TaskAnalysisStepAnswer } from '../../../services/observations/TaskAnalysisTrial';
import { idsEqual } from '../../../shared/ids/idsEqual';

export interface StepResultDisplay {
  readonly text: string;
  readonly color: keyof ThemePalette;
}

export interface AnsweredPromptLevel {
  readonly name: string;
  readonly isIndependent: boolean;
}

/** The strong tones of green and red: these colours carry small texts. */
export const ANSWER_COLORS = {
  independent: 'successTextOnTint',
  notCompleted: 'errorTextStrong',
  na: 'textSecondary',
} as const satisfies Partial<Record<TaStepResult, keyof ThemePalette>>;

export function stepResultDisplay(result: TaStepResult): StepResultDisplay {
  if (result === 'probeStopped') return { text: 'Probe stopped', color: ANSWER_COLORS.notCompleted };
  if (result === 'independent') return { text: 'Yes', color: ANSWER_COLORS.independent };
  return result === 'na'
    ? { text: 'N/A', color: ANSWER_COLORS.na }
    : { text: 'No', color: ANSWER_COLORS.notCompleted };
}

/** A level that the target no longer has keeps the name it was recorded with. */
export function stepPromptLevel(
  { promptLevelId, promptLevelName, result }: TaskAnalysisStepAnswer,
  levels: readonly CollectionPromptLevel[] | undefined,
): AnsweredPromptLevel | undefined {
  if (!levels || !promptLevelId) return undefined;
  const known = levels.find(({ id }) => id === promptLevelId);
  if (known || !promptLevelName) return known;
  return { name: promptLevelName, isIndependent: result === 'independent' };
}

/** Independence first, no answer last. */
export function orderTaPromptLevels(levels: readonly CollectionPromptLevel[]): CollectionPromptLevel[] {
  const placeOf = ({ id }: CollectionPromptLevel): number => {
    if (idsEqual(id, INDEPENDENT_PROMPT_LEVEL_ID)) return 0;
    return idsEqual(id, NO_PROMPT_LEVEL_ID) ? 2 : 1;
  };
  return levels.toSorted(
    (first, second) => placeOf(first) - placeOf(second) || first.sortOrder - second.sortOrder,
  );
}
