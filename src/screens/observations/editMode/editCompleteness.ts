// Whether corrected data can be saved: every item and every step must have its value.

import type { ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../../services/observations/TaskAnalysisTrial';
import { isAnswered } from '../../../services/observations/taskAnalysisSteps';
import { hasPositiveDuration } from '../../../shared/measures/entries';
import { itemNoun } from '../cards/measureWords';

export function hasAllValues(
  { formOfMeasureDetail: detail }: TargetListItem,
  components: readonly ObservationComponent[],
  trials: readonly TaskAnalysisTrial[],
): boolean {
  switch (detail) {
    case 'dtt':
      return components.every(({ isCorrect }) => isCorrect !== undefined);
    case 'dtt_prompting':
      return components.every(({ promptLevelName }) => Boolean(promptLevelName));
    case 'duration_total':
    case 'duration_average':
    case 'rate_observation_period':
      return components.every(hasPositiveDuration);
    case 'task_analysis':
      return trials.every(({ steps }) => steps.every(isAnswered));
    default:
      return true;
  }
}

/** What still has to be done before the edits can be saved. */
export function completionHint(target: TargetListItem): string {
  const noun = itemNoun(target).toLowerCase();
  return target.formOfMeasureDetail === 'dtt'
    ? `Mark every ${noun} Yes or No to enable OK.`
    : `Complete every ${noun} to enable OK.`;
}
