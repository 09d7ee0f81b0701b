// One target of an activity report: its phase, what happened to it, and its chart over the days of the report.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { SCORE_CHART_EMPTY_MESSAGE } from '../../../components/charts/chartConstants';
import { TargetScoreChart } from '../../../components/charts/TargetScoreChart';
import { Spinner } from '../../../components/display/Spinner';
import { UnreadCommentBadge, withUnreadCommentLabel } from '../../../components/headers/unreadComments';
import { usePalette } from '../../../components/hooks/usePalette';
import { goalStatusDisplay } from '../../../components/icons/goalStatusDisplay';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { HistoryItem } from '../../../queries/targets/historyItem';
import { targetSummary } from './activityReportTexts';
import type { ReportedTarget } from './reportSections';

export interface ActivityReportTargetRowProps {
  readonly target: ReportedTarget;
  readonly startDate: string | null;
  readonly endDate: string | null;
  readonly displayGraphs: boolean;
  /**
   * An empty list has two meanings: with isChartLoading it brings up the spinner, without it the
   * chart is drawn and given its message for no data.
   */
  readonly history: readonly HistoryItem[];
  readonly isChartLoading: boolean;
  /** The history could not be read: reads it again. */
  readonly onChartRetry: (() => Promise<void>) | undefined;
  readonly chartRangeIdx: number;
  /**
   * Takes the target's id, so one function can serve all rows instead of a new one for each, which
   * would defeat the memo below.
   */
  readonly onChartRangeChange: (targetId: string, rangeIdx: number) => void;
  readonly hasUnreadComment: boolean;
  readonly providerInViewName: string | null;
  /**
   * The last row of a goal leaves out the line that separates it from the next.
   */
  readonly isLast: boolean;
  readonly onViewTarget?: (target: ReportedTarget) => void;
}

const NO_CHART = 'The data of this chart could not be loaded.';
const TILE_SIZE = 28;
const TILE_ALPHA = 0.12;

/**
 * Memo compares the props one by one by identity. A row is skipped when another section is folded
 * only if its target, history and handlers are still the same objects, so a list or function made
 * afresh by the parent would render it each time.
 */
export const ActivityReportTargetRow = memo((props: ActivityReportTargetRowProps) => {
  const { target, displayGraphs, onViewTarget } = props;
  // The badge lies inside an element with a label of its own, which is read in place of its
  // contents; the unread comment therefore has to be part of the label.
  const label = withUnreadCommentLabel(target.targetName, props.hasUnreadComment);
  // Null for a phase with nothing to tell: neither the small line under the name nor the spoken
  // element is then drawn.
  const summary = targetSummary(target, target.status, props.providerInViewName);
  const line = <TargetLine {...props} summary={summary} />;
  return (
    <View>
      {onViewTarget ? (
        <Touchable
          activeOpacity={0.7}
          accessibilityRole="button"
          accessibilityLabel={label}
          accessibilityHint="Opens target configuration"
          onPress={() => onViewTarget(target)}
        >
          {line}
        </Touchable>
      ) : (
        <View accessible accessibilityLabel={label}>
          {line}
        </View>
      )}
      {/* Of a labelled button nothing else can be heard. */}
      {onViewTarget && summary ? (
        <View role="img" accessibilityLabel={summary} style={styles.spoken} />
      ) : null}
      {displayGraphs && target.graphObservationCount > 0 ? <TargetChart {...props} /> : null}
    </View>
  );
});

/**
 * The separator belongs to the column of texts and not to the whole line, so it starts beside the
 * status tile instead of running under it.
 */
function TargetLine(props: ActivityReportTargetRowProps & { readonly summary: string | null }) {
  const { target, summary, hasUnreadComment, isLast } = props;
  const palette = usePalette();
  const { Icon, color } = goalStatusDisplay(target.status);
  return (
    <View style={styles.line}>
      <View style={[styles.tile, { backgroundColor: withAlpha(color, TILE_ALPHA) }]}>
        <Icon size={16} color={color} />
      </View>
      <View
        style={[
          styles.texts,
          !isLast && { borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: palette.separator },
        ]}
      >
        <Text numberOfLines={2} style={[typography.body, { color: palette.textSecondary }]}>
          {target.targetName}
        </Text>
        {summary ? (
          <Text style={[styles.summary, { color: palette.textTertiaryStrong }]}>{summary}</Text>
        ) : null}
        {hasUnreadComment ? <UnreadCommentBadge style={styles.badge} /> : null}
      </View>
    </View>
  );
}

/**
 * The order of the checks matters. A failed read comes first, as it would otherwise look like an
 * empty chart. The spinner needs an empty history as well, so a chart that already has items stays
 * in place while more is being read.
 */
function TargetChart(props: ActivityReportTargetRowProps) {
  const { target, history, isChartLoading, onChartRangeChange, onViewTarget } = props;
  // Turns null into undefined for the chart's optional days; the test for fixed days further down
  // relies on this and compares with undefined only.
  const [startDate, endDate] = [props.startDate ?? undefined, props.endDate ?? undefined];
  const palette = usePalette();
  if (props.onChartRetry) return <ReadFailure text={NO_CHART} onRetry={props.onChartRetry} />;
  if (isChartLoading && history.length === 0) {
    return (
      <View style={styles.loading}>
        <Spinner size="small" color={palette.primary} />
      </View>
    );
  }
  // Which range is chosen is kept by the caller under the target's id, so the choice isn't lost
  // when the key changes and the chart starts anew.
  const chart = (
    <TargetScoreChart
      // Other days open a chart of their own, at their own beginning.
      key={`${startDate} ${endDate}`}
      historyItems={history}
      formOfMeasure={target.formOfMeasure}
      ratePeriod={target.ratePeriod}
      rangeIdx={props.chartRangeIdx}
      onRangeChange={(rangeIdx) => onChartRangeChange(target.targetId, rangeIdx)}
      theme={palette}
      hideCardChrome
      reportStartDate={startDate}
      reportEndDate={endDate}
      noDataMessage={SCORE_CHART_EMPTY_MESSAGE}
    />
  );
  // With nothing to open, the chart stands alone, without the button behind it and without a click
  // handler around it.
  if (!onViewTarget) return chart;
  // Used twice: by the button behind, for keyboard and screen reader, and by the view around the
  // chart. The chart covers the button, so a click on it reaches that view and not the button.
  // With one end of the range open, the view leaves clicks to the chart.
  const open = () => onViewTarget(target);
  // Otherwise a drag across the chart chooses days.
  const hasFixedDays = startDate !== undefined && endDate !== undefined;
  // The chart can be scrolled with the keyboard, which nothing inside a button can: the button lies behind it.
  return (
    <View>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`${target.targetName} graph`}
        accessibilityHint="Opens target configuration"
        onPress={open}
        style={StyleSheet.absoluteFill}
      />
      <View onClick={hasFixedDays ? open : undefined}>{chart}</View>
    </View>
  );
}

/**
 * The spoken element is absolute and one pixel in size: it takes no room in the row, but is still
 * there for a screen reader, which may skip an element without any size.
 */
const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.smd, paddingLeft: spacing.md },
  tile: {
    width: TILE_SIZE,
    height: TILE_SIZE,
    marginTop: spacing.smd,
    borderRadius: TILE_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: {
    flex: 1,
    minHeight: 52,
    justifyContent: 'center',
    gap: 2,
    paddingVertical: spacing.sm,
    paddingRight: spacing.md,
  },
  summary: { ...typography.caption2, fontSize: 10 },
  badge: { marginTop: 2 },
  spoken: { position: 'absolute', width: 1, height: 1 },
  loading: { height: 60, alignItems: 'center', justifyContent: 'center' },
});
