/*
 * Draws the score chart over the whole history of a loaded target and keeps the chosen range as
 * its own state. Because of memo, a parent's draw reaches it only with another target object, so
 * the parent should hand on the loaded object itself and not a fresh copy.
 */
import { memo, useMemo, useState } from 'react';
import {
  INITIAL_CHART_RANGE_INDEX,
  SCORE_CHART_EMPTY_MESSAGE,
} from '../../../../components/charts/chartConstants';
import { TargetScoreChart } from '../../../../components/charts/TargetScoreChart';
import { usePalette } from '../../../../components/hooks/usePalette';
import { chartDetailsOf } from '../history/chartDetails';
import type { LoadedTarget } from './useTarget';

/** The scores of a target, above its configuration. Not drawn anew while that is edited. */
export const TargetChart = memo(function TargetChart({ target }: { readonly target: LoadedTarget }) {
  const palette = usePalette();
  const [rangeIdx, setRangeIdx] = useState(INITIAL_CHART_RANGE_INDEX);
  // Changing the range draws the chart again but reuses these details.
  const details = useMemo(() => chartDetailsOf(target, target.historyItems), [target]);
  return (
    <TargetScoreChart
      {...details}
      rangeIdx={rangeIdx}
      onRangeChange={setRangeIdx}
      noDataMessage={SCORE_CHART_EMPTY_MESSAGE}
      theme={palette}
    />
  );
});
