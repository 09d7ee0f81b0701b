// Turns a target's history into the geometry of its score chart. The same inputs give the same layout.

import type { ThemePalette } from '../../ground/theme/themeTokens';
import type { HistoryItem } from '../../queries/targets/historyItem';
import { type ChangeMarker, changeMarkers, labelsEnd } from './changeMarkers';
import { isChartMarkerType, PLOT_HEIGHT, PLOT_INSET } from './chartConstants';
import { chartDayStartMs, chartUnitOf, type PlottingRules, plottableHistoryItems } from './chartScores';
import { type ChartWindow, chartWindow, type ReportRange } from './chartWindow';
import { chartYTicks, PERCENT_TICKS } from './chartYTicks';
import { type DailyScore, dailyScores } from './dailyScores';

export interface ScoreChartLayoutInput extends PlottingRules {
  /** Newest first. */
  readonly historyItems: readonly HistoryItem[];
  readonly measure: string;
  readonly isTotalDuration: boolean;
  /** Of a rate, what the axis counts in: 1 is per hour, else per minute. Undefined takes rates as they are. */
  readonly ratePeriod?: number | null;
  readonly rangeIdx: number;
  readonly viewportWidth: number;
  /** Takes the place of the range index. */
  readonly reportRange: ReportRange | null;
  readonly isTaskAnalysis: boolean;
  readonly palette: ThemePalette;
}

export interface ChartPoint {
  /** The first entry of the day. */
  readonly item: HistoryItem;
  readonly score: number;
  readonly cx: number;
  readonly cy: number;
  readonly date: string | null;
  /** Every entry of the day. */
  readonly itemIds: readonly string[];
}

export interface ScoreChartLayout extends Omit<ChartWindow, 'baseWidth'> {
  /** In the order of their time. */
  readonly scoredPoints: readonly ChartPoint[];
  readonly changeMarkers: readonly ChangeMarker[];
  readonly canvasWidth: number;
  /** From the top down. */
  readonly yTicks: readonly number[];
  readonly topTick: number;
  readonly xTickDates: readonly { readonly cx: number; readonly date: Date }[];
  /** Durations are in minutes, not seconds. */
  readonly durationIsMinutes: boolean;
}

const X_TICK_DISTANCE = 60;
const MAX_X_TICKS = 300;

/** Without a data point whose day is known there is no time to draw: neither points nor markers. */
export function computeScoreChartLayout(input: ScoreChartLayoutInput): ScoreChartLayout {
  const { historyItems, measure } = input;
  const plotted = plottableHistoryItems(historyItems, measure, input).toReversed();
  const { isTotalDuration, ratePeriod } = input;
  const { days, durationIsMinutes } = dailyScores(plotted, measure, isTotalDuration, ratePeriod);
  const readableDays = days.map(({ dayMs }) => dayMs).filter(Boolean);
  const [firstDayMs, lastDayMs] = [readableDays[0] ?? 0, readableDays.at(-1) ?? 0];
  const window = chartWindow({
    ...input,
    firstDayMs,
    lastDayMs,
    markerDays: historyItems
      .filter(({ type }) => isChartMarkerType(type))
      .map(({ date }) => chartDayStartMs(date))
      .filter(Boolean),
  });
  const hasDays = readableDays.length > 0;
  const markers = hasDays ? changeMarkers(historyItems, window, input) : [];
  const largest = days.reduce((most, { score }) => Math.max(most, score), 0);
  const yTicks = chartUnitOf(measure) === 'percent' ? PERCENT_TICKS : chartYTicks(largest, measure);
  const topTick = yTicks[0] ?? 1;
  const { baseWidth, ...timeScale } = window;
  return {
    ...timeScale,
    scoredPoints: hasDays ? chartPoints(days, lastDayMs, topTick, window) : [],
    changeMarkers: markers,
    // Pills of a task analysis stay inside the canvas; other labels stand to the right of their line.
    canvasWidth: input.isTaskAnalysis ? baseWidth : Math.max(baseWidth, labelsEnd(markers)),
    yTicks,
    topTick,
    xTickDates: xTicks(baseWidth, window),
    durationIsMinutes,
  };
}

/** Where a value lies between the edges of the plot. */
export const plotY = (value: number, topTick: number): number =>
  PLOT_INSET + (PLOT_HEIGHT - 2 * PLOT_INSET) * (1 - value / topTick);

function chartPoints(
  days: readonly DailyScore[],
  lastDayMs: number,
  topTick: number,
  { canvasStartMs, pxPerMs }: ChartWindow,
): ChartPoint[] {
  return days
    .map(({ dayMs, score, item, itemIds }) => ({
      item,
      score,
      // An entry without a date counts as the newest.
      cx: ((dayMs || lastDayMs) - canvasStartMs) * pxPerMs,
      cy: plotY(score, topTick),
      date: item.date,
      itemIds,
    }))
    .toSorted((first, second) => first.cx - second.cx);
}

/** Evenly over the canvas, its ends included. */
function xTicks(width: number, { canvasStartMs, pxPerMs }: ChartWindow): { cx: number; date: Date }[] {
  const count = Math.min(Math.max(Math.round(width / X_TICK_DISTANCE) + 1, 2), MAX_X_TICKS);
  return Array.from({ length: count }, (_, index) => {
    const cx = (width * index) / (count - 1);
    return { cx, date: new Date(canvasStartMs + cx / pxPerMs) };
  });
}
