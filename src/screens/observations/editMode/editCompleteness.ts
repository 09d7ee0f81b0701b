// Whether corrected data can be saved: every item and every step must have its value.

import type { ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../../services/observations/TaskAnalysisTrial';
import { isAnswered } from '../../../services/observations/taskAnalysisSteps';
import { hasPositiveDuration } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import { itemNoun } from '../cards/measureWords';

export function hasAllValues(
  target: TargetListItem,
  components: readonly ObservationComponent[],
  trials: readonly TaskAnalysisTrial[],
  recordedTrials: readonly TaskAnalysisTrial[],
): boolean {
  switch (measureOf(target).entry) {
    case 'trial':
      return components.every(({ isCorrect }) => isCorrect !== undefined);
    case 'promptedTrial':
      // One from before prompting began has an answer alone.
      return components.every(
        ({ promptLevelName, isCorrect }) => Boolean(promptLevelName) || isCorrect !== undefined,
      );
    case 'episode':
    case 'period':
      return components.every(hasPositiveDuration);
    case 'steps':
      return trials.every(({ id, steps }) => {
        const recorded = recordedTrials.find((trial) => trial.id === id);
        // What was left out when a trial was broken off nobody knows any more.
        const wasOpen = (stepNumber: number) =>
          recorded?.steps.some((step) => step.stepNumber === stepNumber && !isAnswered(step)) === true;
        return steps.every((step) => isAnswered(step) || wasOpen(step.stepNumber));
      });
    case 'event':
    case 'choices':
      return true;
  }
}

/** What still has to be done before the edits can be saved. */
export function completionHint(target: TargetListItem): string {
  const noun = itemNoun(target).toLowerCase();
  return measureOf(target).entry === 'trial'
    ? `Mark every ${noun} Yes or No to enable OK.`
    : `Complete every ${noun} to enable OK.`;
}
