// What decides how the open task analysis is taught and scored, worked out from the target.
import { BASELINE_DTT_OBSERVATION_CATEGORY_ID } from '../../../config/clinicalIds';
import { isTaChained } from '../../../config/taskAnalysis';
import { isTaPromptingStepRulesEnabled } from '../../../ground/flags/combinedFlags';
import type { CollectionPromptLevel, TargetListItem } from '../../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../../services/observations/TaskAnalysisTrial';
import { meetsMinimumTrials } from '../../../services/observations/targetRules';

/**
 * Also changes the help text of the score: a baseline target is not said to score only its taught
 * steps, even when it is chained.
 */
export const isBaselineTarget = ({ observationCategoryId }: TargetListItem): boolean =>
  observationCategoryId === BASELINE_DTT_OBSERVATION_CATEGORY_ID;

/**
 * Needs both the target's own setting and the feature flag. With the flag off, withinTrialLevels
 * and activeLevelForAnswers both give undefined.
 */
export const isTaPrompting = ({ taPrompting }: TargetListItem): boolean =>
  taPrompting === true && isTaPromptingStepRulesEnabled();

/** The levels that each step is answered with; none when a step is answered Yes or No. */
export function withinTrialLevels(target: TargetListItem): readonly CollectionPromptLevel[] | undefined {
  // Exclusive with activeLevelForAnswers: isPromptAcrossSessions sends a prompting target to one
  // of the two, so a step is not asked for a level that the session already fixes.
  return isTaPrompting(target) && !target.isPromptAcrossSessions ? target.promptLevels : undefined;
}

/** The level that every answer of the session carries. */
export function activeLevelForAnswers(target: TargetListItem): string | null | undefined {
  return isTaPrompting(target) && target.isPromptAcrossSessions ? target.activePromptLevelId : undefined;
}

export interface TrialProgress {
  readonly completed: number;
  /** 0 when none are expected. */
  readonly expected: number;
  /**
   * Stops useTaskAnalysisTrials from starting further trials. With 3 expected it turns true at the
   * third completed one; with 0 expected it stays false, so new trials keep coming.
   */
  readonly isExpectedReached: boolean;
  readonly isMinimumMet: boolean;
}

/**
 * An expectedTrials of 0 is kept: 0 with a minTrials of 5 gives 0, and only null or undefined
 * falls through to the minimum.
 */
export const expectedTaTrials = ({ expectedTrials, minTrials }: TargetListItem): number =>
  expectedTrials ?? minTrials ?? 0;

export function trialProgress(target: TargetListItem, trials: readonly TaskAnalysisTrial[]): TrialProgress {
  // Trials that are empty, in progress or incomplete don't count towards either goal.
  const completed = trials.filter(({ status }) => status === 'completed').length;
  const expected = expectedTaTrials(target);
  return {
    completed,
    expected,
    isExpectedReached: expected > 0 && completed >= expected,
    isMinimumMet: meetsMinimumTrials(target.minTrials, completed),
  };
}

export function scoreHelpText(target: TargetListItem): string {
  const onlyTaught = isTaChained(target.taChaining) && !isBaselineTarget(target);
  return [
    'Score = correct steps ÷ scored steps across all trials.',
    onlyTaught ? 'Only the steps being taught are scored.' : null,
    'N/A steps are left out.',
  ]
    .filter(Boolean)
    .join(' ');
}
