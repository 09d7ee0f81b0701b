// What a task analysis shows of its trials in the session: only completed ones count.
import { summarizeTaTrials } from '../scores';
import type { SessionSummary, TargetListItem } from '../TargetListItem';
import type { TaskAnalysisTrial } from '../TaskAnalysisTrial';
import { meetsMinimumTrials } from '../targetRules';
import { isAnswered, lastTaResponse } from '../taskAnalysisSteps';

/** The highest number comes first. */
export function totalsFromTrials(
  { minTrials }: Pick<TargetListItem, 'minTrials'>,
  trials: readonly TaskAnalysisTrial[],
): SessionSummary {
  const { completedTrials, correct, score } = summarizeTaTrials(trials);
  return {
    totalTrials: completedTrials,
    correctTrials: correct,
    score,
    lastResponse: lastTaResponse(trials),
    hasObservations: trials.some(({ steps }) => steps.some(isAnswered)),
    isMinimumTrialsMet: meetsMinimumTrials(minTrials, completedTrials),
  };
}
