/*
 * Draws the score chart of a target that is already loaded, with details and history both derived
 * from that target on each render. The chosen range is the only state.
 */
import { useState } from 'react';
import {
  INITIAL_CHART_RANGE_INDEX,
  SCORE_CHART_EMPTY_MESSAGE,
} from '../../../components/charts/chartConstants';
import { TargetScoreChart } from '../../../components/charts/TargetScoreChart';
import { usePalette } from '../../../components/hooks/usePalette';
import { chartDetailsOf } from '../history/chartDetails';
import type { LoadedTarget } from './useTarget';

/** The scores of a target, above its configuration. */
export function TargetChart({ target }: { readonly target: LoadedTarget }) {
  const palette = usePalette();
  // Lives in this component, so it survives edits to the form but starts at the initial range
  // again after a remount.
  const [rangeIdx, setRangeIdx] = useState(INITIAL_CHART_RANGE_INDEX);
  const { historyItems, ...details } = chartDetailsOf(target, target.historyItems);
  return (
    <TargetScoreChart
      {...details}
      historyItems={historyItems}
      rangeIdx={rangeIdx}
      onRangeChange={setRangeIdx}
      noDataMessage={SCORE_CHART_EMPTY_MESSAGE}
      theme={palette}
    />
  );
}
