// A score chart that has something to draw: the axes beside the part that scrolls, and under them what explains and moves it.
import { useRef, useState } from 'react';
import { type LayoutChangeEvent, ScrollView, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { borderRadius, spacing, type ThemePalette } from '../../ground/theme/themeTokens';
import { ChartAxis } from './ChartAxis';
import { MarkerLegend, MasteryLegend } from './ChartLegends';
import { ChartZoomPill } from './ChartZoomPill';
import { chartYAxisTitle } from './chartYTicks';
import type { ScoreChartLayout } from './computeScoreChartLayout';
import { PinchZoom } from './PinchZoom';
import { ScoreChartPlot } from './ScoreChartPlot';
import { TaskAnalysisGraphControls } from './TaskAnalysisGraphControls';
import { useChartNavigation } from './useChartNavigation';
import { useChartPageEvents } from './useChartPageEvents';
import { useDragSelection } from './useDragSelection';
import type { TaskAnalysisLines } from './useTaskAnalysisLines';

/**
 * Puts the fixed axis beside a horizontal ScrollView with the plot, and the year, zoom buttons,
 * legends and task analysis controls below. The card reports the width of its viewport upwards and
 * gets it back as a prop, together with the layout. useChartNavigation owns scrolling and zooming;
 * the buttons, the pinch, the drag selection and the page events all go through the functions it
 * returns. A layout with an initialScrollX turns zooming off in each of these.
 */
export interface ScoreChartCardProps {
  readonly layout: ScoreChartLayout;
  readonly measure: string;
  readonly isTotalDuration: boolean;
  readonly ratePeriod?: number | null;
  /**
   * When null, the axis label, the line in the plot and the legend for mastery are all left out.
   */
  readonly masteryPercent: number | null;
  readonly rangeIdx: number;
  readonly onRangeChange: (rangeIdx: number) => void;
  readonly viewportWidth: number;
  /** The viewport's width is no estimate. */
  readonly isMeasured: boolean;
  readonly onMeasured: (viewportWidth: number) => void;
  /**
   * Its presence alone adds the row of steps, in the axis and in the plot alike; an empty map
   * still makes room for it.
   */
  readonly stepsTaughtByItemId?: ReadonlyMap<string, number>;
  /**
   * Null for a chart that is not a task analysis: then there are no step series, no marker legend
   * and no controls.
   */
  readonly taskAnalysis: TaskAnalysisLines | null;
  readonly hideCardChrome: boolean;
  readonly palette: ThemePalette;
}

/**
 * Least time between two scroll events, so that following the scroll position does not cost work
 * on each frame.
 */
const SCROLL_EVENT_PAUSE_MS = 32;

export function ScoreChartCard(props: ScoreChartCardProps) {
  const { layout, rangeIdx, viewportWidth, masteryPercent, taskAnalysis, stepsTaughtByItemId, palette } =
    props;
  const row = useRef<View>(null);
  // Set at the first size of the content and never taken back. Until then, and until the viewport
  // is measured, the navigation is told that the chart is not laid out.
  const [isContentKnown, setIsContentKnown] = useState(false);
  const { scrollView, years, onScroll, onScrollEnd, page, zoom, zoomTo } = useChartNavigation({
    layout,
    viewportWidth,
    isLaidOut: props.isMeasured && isContentKnown,
    rangeIdx,
    onRangeChange: props.onRangeChange,
  });
  // A report's chart shows the report's days and nothing else.
  const canZoom = layout.initialScrollX === null;
  // A selection is kept here and not in the plot, because the ScrollView must stop scrolling while
  // there is one; otherwise a drag would move the chart under it.
  const { selection, isSelecting, handlers } = useDragSelection(canZoom, zoomTo);
  // Takes the ref and not the view, since the row is not mounted yet when this first runs.
  useChartPageEvents(row, { canZoom, zoom, onScrollEnd, isSelecting });

  // Also names the scrolling part for screen readers, followed by "over time".
  const title = chartYAxisTitle(props.measure, props.ratePeriod, props.isTotalDuration);
  const isChained = taskAnalysis?.isChained ?? false;
  const series = taskAnalysis?.series ?? [];
  // Where the steps have lines of their own and are not chained, the overall line steps back into
  // a paler colour. With no series to show it keeps the normal one.
  const isBehindSteps = taskAnalysis !== null && !isChained && series.length > 0;
  const measureViewport = ({ nativeEvent }: LayoutChangeEvent) => {
    // Without a width while another screen covers this one: the view stays as it was.
    const width = Math.round(nativeEvent.layout.width);
    // Rounding keeps fractions of a pixel from counting as a new width: 343.2 and 343.4 are both
    // reported as 343.
    if (width > 0) props.onMeasured(width);
  };

  const card = (
    <View style={chartCardStyle(palette, props.hideCardChrome)}>
      <View ref={row} style={styles.row}>
        <ChartAxis
          layout={layout}
          title={title}
          measure={props.measure}
          masteryPercent={masteryPercent}
          hasStepsRow={stepsTaughtByItemId !== undefined}
          palette={palette}
        />
        <ScrollView
          ref={scrollView}
          testID="score-chart-canvas"
          // Arrow keys scroll what has the focus.
          tabIndex={0}
          role="group"
          accessibilityLabel={`${title} over time`}
          horizontal
          nestedScrollEnabled
          bounces={false}
          showsHorizontalScrollIndicator={false}
          scrollEnabled={selection === null}
          scrollEventThrottle={SCROLL_EVENT_PAUSE_MS}
          onScroll={({ nativeEvent: { contentOffset, layoutMeasurement } }) =>
            onScroll(contentOffset.x, layoutMeasurement.width)
          }
          onLayout={measureViewport}
          onContentSizeChange={() => setIsContentKnown(true)}
          style={styles.canvas}
        >
          <ScoreChartPlot
            layout={layout}
            masteryPercent={masteryPercent}
            isTaskAnalysis={taskAnalysis !== null}
            series={series}
            mainColor={isBehindSteps ? palette.textTertiary : palette.chartLabel}
            stepsTaughtByItemId={stepsTaughtByItemId}
            palette={palette}
            selection={selection}
            handlers={handlers}
          />
        </ScrollView>
      </View>
      <Text style={[styles.year, { color: palette.chartLabel }]}>{years}</Text>
      {canZoom ? <ChartZoomPill rangeIdx={rangeIdx} page={page} zoom={zoom} palette={palette} /> : null}
      {masteryPercent === null ? null : (
        <MasteryLegend masteryPercent={masteryPercent} isChained={isChained} palette={palette} />
      )}
      {taskAnalysis && layout.changeMarkers.length > 0 ? (
        <MarkerLegend markers={layout.changeMarkers} palette={palette} />
      ) : null}
      {taskAnalysis ? <TaskAnalysisGraphControls {...taskAnalysis.controls} palette={palette} /> : null}
    </View>
  );
  // If canZoom changes, so does the root element, and React mounts the card anew. The state held
  // in this component outlives that.
  return canZoom ? <PinchZoom zoom={zoom}>{card}</PinchZoom> : card;
}

/** A flush card belongs to what surrounds it. */
export function chartCardStyle(palette: ThemePalette, isFlush: boolean): ViewStyle {
  // Flush takes away the side margins, the rounding and the shadow; the padding stays, so the
  // content keeps its distance from the edge.
  return {
    marginHorizontal: isFlush ? 0 : spacing.md,
    marginTop: spacing.xs,
    marginBottom: spacing.md,
    paddingTop: spacing.md,
    paddingHorizontal: spacing.md,
    paddingBottom: spacing.sm,
    backgroundColor: palette.surface,
    borderRadius: isFlush ? 0 : borderRadius.md,
    ...(isFlush ? {} : { boxShadow: '0 1px 3px rgba(0,0,0,0.06)' }),
  };
}

/**
 * The canvas takes the width that the axis leaves, and this is the width that measureViewport
 * reports.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  canvas: { flex: 1 },
  year: {
    textAlign: 'center',
    fontSize: 8,
    lineHeight: 10,
    fontWeight: '600',
    opacity: 0.8,
  },
});
