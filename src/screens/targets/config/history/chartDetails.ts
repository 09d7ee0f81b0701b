/*
 * Gathers from a loaded target and its history what its chart needs. The step graph is optional:
 * without it the items pass through unchanged and the step data stay undefined.
 */
import type { HistoryItem } from '../../../../queries/targets/historyItem';
import { fieldVisibilityForMeasureType } from '../../../../shared/targets/measureFields';
import type { LoadedTarget } from '../target/useTarget';
import { stepsTaughtByItem, withMarkerLabels } from './taskAnalysisGraph';

/** What the chart of a target asks about it. */
export function chartDetailsOf(target: LoadedTarget, items: readonly HistoryItem[]) {
  const { form, graph } = target;
  // The form stores null for no measure; the lookup below and the chart are given undefined. The
  // threshold is passed on as a percentage only if the measure shows percent correct.
  const formOfMeasure = form.formOfMeasure ?? undefined;
  return {
    historyItems: graph ? withMarkerLabels(items, graph) : items,
    formOfMeasure,
    durationType: form.durationType,
    ratePeriod: form.ratePeriod,
    masteryPercent: fieldVisibilityForMeasureType(formOfMeasure).showPercentCorrect
      ? form.masteryThreshold
      : null,
    minTrials: form.minimumTrials,
    isPromptingWorkflowConfigured: form.isPrompting,
    taGraph: graph ?? undefined,
    stepsTaughtByItemId: graph ? stepsTaughtByItem(graph) : undefined,
  };
}
