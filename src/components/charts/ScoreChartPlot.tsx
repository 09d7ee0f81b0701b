// What scrolls in a score chart: the plot with its lines and markers, the dates under it, and how many steps were taught.
import { addHours } from 'date-fns';
import { memo, useMemo } from 'react';
import { StyleSheet, Text, View, type ViewProps } from 'react-native';
import type { ThemePalette } from '../../ground/theme/themeTokens';
import { ChartLineSegment } from './ChartLineSegment';
import { ChartMarkerLabels, ChartMarkerLines } from './ChartMarkers';
import {
  DATE_ROW_HEIGHT,
  DAY_MS,
  MONTH_ABBREVIATIONS,
  PLOT_HEIGHT,
  STEPS_ROW_HEIGHT,
} from './chartConstants';
import { type ChartLine, overallLine, seriesLine, stepsTaughtText } from './chartLines';
import { plotY, type ScoreChartLayout } from './computeScoreChartLayout';
import type { StepSeries } from './stepSeries';
import type { DragSelection } from './useDragSelection';

/**
 * Draws the full width of the canvas in up to three rows: the plot, the dates and the steps
 * taught. All three place their content by cx from the same layout, which keeps a point, its date
 * and its count in one column. The drawing and the two lower rows are memoized apart from the
 * selection, so a drag redraws only the rectangle over the plot. For that the layout, palette,
 * series and map must keep their identity between renders.
 */
export interface ScoreChartPlotProps {
  readonly layout: ScoreChartLayout;
  readonly masteryPercent: number | null;
  readonly isTaskAnalysis: boolean;
  readonly series: readonly StepSeries[];
  /**
   * Colour of the overall line and its dots; the card makes it paler when step lines are to stand
   * out.
   */
  readonly mainColor: string;
  readonly stepsTaughtByItemId: ReadonlyMap<string, number> | undefined;
  readonly palette: ThemePalette;
  /**
   * The ends may come in either order: a drag from 300 back to 120 gives a left of 120 and a width
   * of 180.
   */
  readonly selection: DragSelection | null;
  /** Of gestures on the plot. */
  readonly handlers: ViewProps;
}

/**
 * Up to and including this many visible days the labels read like "Mar 4"; beyond it only the
 * month is shown.
 */
const DAYS_WITH_DAY_LABELS = 90;
const DOT_SIZE = 8;
/**
 * Smaller than the dots of the overall line, which remain visible around these where both fall on
 * one point.
 */
const SERIES_DOT_SIZE = 6;
const STEPS_LABEL_WIDTH = 32;

/**
 * The selection and the handlers are split off here, so that what changes during a drag does not
 * reach PlotDrawing.
 */
export function ScoreChartPlot({ selection, handlers, ...drawing }: ScoreChartPlotProps) {
  const { layout, palette, stepsTaughtByItemId } = drawing;
  return (
    <View style={{ width: layout.canvasWidth }}>
      <View testID="chart-plot-area" style={styles.plot} {...handlers}>
        <PlotDrawing {...drawing} />
        {selection ? (
          <View
            style={[
              styles.selection,
              {
                left: Math.min(selection.x0, selection.x1),
                width: Math.abs(selection.x1 - selection.x0),
              },
            ]}
          />
        ) : null}
      </View>
      <DateRow layout={layout} palette={palette} />
      {stepsTaughtByItemId ? (
        <StepsRow layout={layout} palette={palette} stepsTaughtByItemId={stepsTaughtByItemId} />
      ) : null}
    </View>
  );
}

type PlotDrawingProps = Omit<ScoreChartPlotProps, 'selection' | 'handlers'>;

const PlotDrawing = memo(
  ({ layout, masteryPercent, isTaskAnalysis, series, mainColor, palette }: PlotDrawingProps) => {
    const { scoredPoints, changeMarkers, canvasWidth, yTicks, topTick } = layout;
    // Worked out again only when the points or markers change, not for a new colour or mastery
    // value. The lines of the series are made on each drawing.
    const line = useMemo(() => overallLine(scoredPoints, changeMarkers), [scoredPoints, changeMarkers]);
    // Built once and put in one of two places below: behind the data in a task analysis, over the
    // lines of the data elsewhere.
    const names = (
      <ChartMarkerLabels
        markers={changeMarkers}
        canvasWidth={canvasWidth}
        isTaskAnalysis={isTaskAnalysis}
        palette={palette}
      />
    );
    // Later children cover earlier ones, so this order is the stacking: grid, mastery line, marker
    // lines, then data. The grid line at 0 is the base of the plot and gets a stronger colour and
    // a hairline height.
    return (
      <>
        {yTicks.map((tick) => (
          <View
            key={tick}
            style={[
              styles.gridLine,
              { top: plotY(tick, topTick), backgroundColor: palette.separatorLight },
              tick === 0 && { height: StyleSheet.hairlineWidth, backgroundColor: palette.separator },
            ]}
          />
        ))}
        {masteryPercent === null ? null : (
          <View
            style={[
              styles.gridLine,
              { top: plotY(masteryPercent, topTick), backgroundColor: palette.success, opacity: 0.6 },
            ]}
          />
        )}
        <ChartMarkerLines markers={changeMarkers} isTaskAnalysis={isTaskAnalysis} palette={palette} />
        {isTaskAnalysis ? names : null}
        <DataLine line={line} color={mainColor} dotSize={DOT_SIZE} />
        {series.map((one) => (
          <DataLine
            key={one.key}
            line={seriesLine(one, scoredPoints, changeMarkers, topTick)}
            color={one.color}
            dotSize={SERIES_DOT_SIZE}
            dotTestID={`ta-series-dot-${one.key}`}
          />
        ))}
        {isTaskAnalysis ? null : names}
      </>
    );
  },
);

interface DataLineProps {
  readonly line: ChartLine;
  readonly color: string;
  readonly dotSize: number;
  readonly dotTestID?: string;
}

/**
 * Segments and dots have their cx as key, so no two points of a line may share one, nor two
 * segments a start.
 */
function DataLine({ line, color, dotSize, dotTestID }: DataLineProps) {
  // The border is half the size on each side and so fills the whole dot: 4 and 4 for a dot of 8.
  const dot = {
    width: dotSize,
    height: dotSize,
    borderRadius: dotSize / 2,
    backgroundColor: color,
    // As in ChartLineSegment.
    borderWidth: dotSize / 2,
    borderColor: color,
  };
  return (
    <>
      {line.segments.map(([from, to]) => (
        <ChartLineSegment key={from.cx} x1={from.cx} y1={from.cy} x2={to.cx} y2={to.cy} color={color} />
      ))}
      {line.points.map(({ cx, cy }) => (
        <View
          key={cx}
          testID={dotTestID}
          style={[styles.dot, dot, { left: cx - dotSize / 2, top: cy - dotSize / 2 }]}
        />
      ))}
    </>
  );
}

interface RowProps {
  readonly layout: ScoreChartLayout;
  readonly palette: ThemePalette;
}

const DateRow = memo(({ layout: { xTickDates, visibleSpanMs }, palette }: RowProps) => {
  const hasDays = visibleSpanMs <= DAYS_WITH_DAY_LABELS * DAY_MS;
  return (
    <View style={styles.dateRow}>
      {xTickDates.map(({ cx, date }, index) => {
        // Points stand where their day begins: after noon those of the next day are nearer. The row begins and ends at a
        // noon, outside the first and the last point.
        const day = addHours(date, index === 0 ? 12 : 11);
        // A first tick at noon on 3 March becomes midnight and reads "Mar 4". Later ticks get 11
        // hours: noon on 10 March becomes 23:00 and stays "Mar 10", while 13:00 reaches midnight
        // and reads "Mar 11".
        return (
          <Text
            key={cx}
            numberOfLines={1}
            style={[styles.dateLabel, { left: cx, color: palette.chartLabel }]}
          >
            {MONTH_ABBREVIATIONS[day.getMonth()]}
            {hasDays ? ` ${day.getDate()}` : ''}
          </Text>
        );
      })}
    </View>
  );
});

/**
 * Stands below the dates, level with the name "Steps" in the axis, and has one count at most under
 * each scored point.
 */
const StepsRow = memo(
  ({
    layout: { scoredPoints },
    palette,
    stepsTaughtByItemId,
  }: RowProps & { readonly stepsTaughtByItemId: ReadonlyMap<string, number> }) => (
    <View style={styles.stepsRow}>
      {scoredPoints.map(({ cx, itemIds }) => {
        // Null means there is nothing to say for these items, and the place under the point stays
        // empty.
        const text = stepsTaughtText(itemIds, stepsTaughtByItemId);
        return text === null ? null : (
          <Text
            key={cx}
            accessibilityLabel={`${text} steps taught`}
            style={[styles.stepsLabel, { left: cx - STEPS_LABEL_WIDTH / 2, color: palette.chartLabel }]}
          >
            {text}
          </Text>
        );
      })}
    </View>
  ),
);

/**
 * The selection lets pointer events through, so the plot below goes on receiving the drag, and
 * userSelect keeps the drag from marking text. It has the zIndex of the dots but comes later, so
 * it lies over them. Date labels turn around their left end, which therefore stays at the tick.
 */
const styles = StyleSheet.create({
  plot: { height: PLOT_HEIGHT, userSelect: 'none' },
  selection: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    zIndex: 1,
    pointerEvents: 'none',
    backgroundColor: 'rgba(0,152,220,0.14)',
    borderLeftWidth: 1,
    borderRightWidth: 1,
    borderColor: 'rgba(0,152,220,0.6)',
  },
  gridLine: { position: 'absolute', left: 0, right: 0, height: 1 },
  // Over the names of changes, which stand where the best scores are.
  dot: { position: 'absolute', zIndex: 1 },
  dateRow: { height: DATE_ROW_HEIGHT },
  dateLabel: {
    position: 'absolute',
    top: 0,
    width: 50,
    fontSize: 8,
    lineHeight: 10,
    transformOrigin: 'left center',
    transform: [{ rotate: '35deg' }],
  },
  stepsRow: { height: STEPS_ROW_HEIGHT },
  stepsLabel: {
    position: 'absolute',
    width: STEPS_LABEL_WIDTH,
    textAlign: 'center',
    fontSize: 9,
    lineHeight: 12,
  },
});
