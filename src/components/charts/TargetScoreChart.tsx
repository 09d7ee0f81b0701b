// The graph of a target's data over time: a point for each day with data, the changes of the target between them, and for task
// analyses a line for single steps. The range belongs to the owner, who draws the chart again with the one asked for.
import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import type { HistoryItem } from '../../queries/targets/historyItem';
import { baseFormOfMeasure } from '../../shared/measures/MEASURES';
import { type AnyDurationType, isTotalDurationType } from '../../shared/time/durations';
import { Icon } from '../icons/Icon';
import { useContentWidth } from '../page/layoutHooks';
import { AXIS_TITLE_GAP, AXIS_TITLE_WIDTH, TICK_COLUMN_WIDTH } from './chartConstants';
import { reportRangeOf } from './chartWindow';
import { computeScoreChartLayout } from './computeScoreChartLayout';
import { chartCardStyle, ScoreChartCard } from './ScoreChartCard';
import type { TaskAnalysisGraphData } from './stepSeries';
import { useTaskAnalysisLines } from './useTaskAnalysisLines';

export interface TargetScoreChartProps {
  /** Newest first. */
  readonly historyItems: readonly HistoryItem[];
  /** Without it there is no criterion to draw. */
  readonly masteryPercent?: number | null;
  readonly formOfMeasure?: string;
  readonly durationType?: AnyDurationType;
  /** A row of `CHART_RANGE_LABELS`. */
  readonly rangeIdx: number;
  readonly onRangeChange: (rangeIdx: number) => void;
  readonly theme: ThemePalette;
  readonly minTrials?: number | null;
  readonly isPromptingWorkflowConfigured?: boolean;
  /** 1 is per hour, anything else per minute. */
  readonly ratePeriod?: number | null;
  /** Draws the card flush with its surroundings. */
  readonly hideCardChrome?: boolean;
  /** Both together fix the chart to the report's days. */
  readonly reportStartDate?: string;
  readonly reportEndDate?: string;
  /** Null shows nothing at all when there is nothing to draw. */
  readonly noDataMessage?: string | null;
  /** By observation. */
  readonly stepsTaughtByItemId?: ReadonlyMap<string, number>;
  readonly taGraph?: TaskAnalysisGraphData;
}

/** What the card and its axes take of the width, until the real width is known. */
const SURROUNDINGS_WIDTH = 4 * spacing.md + AXIS_TITLE_WIDTH + AXIS_TITLE_GAP + TICK_COLUMN_WIDTH;

export function TargetScoreChart(props: TargetScoreChartProps) {
  const { historyItems, rangeIdx, theme, taGraph, noDataMessage = null, hideCardChrome = false } = props;
  const { minTrials = null, isPromptingWorkflowConfigured = false, reportStartDate, reportEndDate } = props;
  const { ratePeriod = null } = props;
  const measure = baseFormOfMeasure(props.formOfMeasure ?? '');
  const isTotalDuration = isTotalDurationType(props.durationType);
  const isTaskAnalysis = taGraph !== undefined;
  const [measuredWidth, setMeasuredWidth] = useState<number | null>(null);
  const estimatedWidth = Math.max(useContentWidth() - SURROUNDINGS_WIDTH, 1);
  const viewportWidth = measuredWidth ?? estimatedWidth;
  const taskAnalysis = useTaskAnalysisLines(taGraph, theme);
  const layout = useMemo(
    () =>
      computeScoreChartLayout({
        historyItems,
        measure,
        isTotalDuration,
        ratePeriod,
        rangeIdx,
        viewportWidth,
        minTrials,
        isPromptingWorkflowConfigured,
        reportRange: reportRangeOf(reportStartDate, reportEndDate),
        isTaskAnalysis,
        palette: theme,
      }),
    [
      historyItems,
      measure,
      isTotalDuration,
      ratePeriod,
      rangeIdx,
      viewportWidth,
      minTrials,
      isPromptingWorkflowConfigured,
      reportStartDate,
      reportEndDate,
      isTaskAnalysis,
      theme,
    ],
  );
  if (layout.scoredPoints.length > 0 || layout.changeMarkers.length > 0) {
    return (
      <ScoreChartCard
        layout={layout}
        measure={measure}
        isTotalDuration={isTotalDuration}
        ratePeriod={ratePeriod}
        masteryPercent={props.masteryPercent ?? null}
        rangeIdx={rangeIdx}
        onRangeChange={props.onRangeChange}
        viewportWidth={viewportWidth}
        isMeasured={measuredWidth !== null}
        onMeasured={setMeasuredWidth}
        stepsTaughtByItemId={props.stepsTaughtByItemId}
        taskAnalysis={taskAnalysis}
        hideCardChrome={hideCardChrome}
        palette={theme}
      />
    );
  }
  if (noDataMessage === null) return null;
  return (
    <View
      testID="score-chart-empty"
      accessible
      role="img"
      accessibilityLabel={noDataMessage}
      style={[chartCardStyle(theme, hideCardChrome), styles.empty]}
    >
      <Icon name="analytics-outline" size={28} color={theme.textTertiary} />
      <Text style={[styles.message, { color: theme.textSecondary }]}>{noDataMessage}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  empty: { alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.lg },
  message: { ...typography.footnote, textAlign: 'center' },
});
