import type { HistoryItem } from '../../../../queries/targets/historyItem';
import type { LoadedTarget } from '../target/useTarget';
import { stepsTaughtByItem, withMarkerLabels } from './taskAnalysisGraph';

/** The mastery criterion is drawn where it is a percentage. */
const PERCENT_MEASURES: readonly string[] = ['DTT', 'TaskAnalysis'];

/** What the chart of a target asks about it. */
export function chartDetailsOf(target: LoadedTarget, items: readonly HistoryItem[]) {
  const { form, graph } = target;
  const formOfMeasure = form.formOfMeasure ?? undefined;
  return {
    historyItems: graph ? withMarkerLabels(items, graph) : items,
    formOfMeasure,
    durationType: form.durationType,
    ratePeriod: form.ratePeriod,
    masteryPercent: PERCENT_MEASURES.includes(formOfMeasure ?? '') ? form.masteryThreshold : null,
    minTrials: form.minimumTrials,
    isPromptingWorkflowConfigured: form.isPrompting,
    taGraph: graph ?? undefined,
    stepsTaughtByItemId: graph ? stepsTaughtByItem(graph) : undefined,
  };
}
