// Sizes, zoom ranges and texts of the score chart that its layout, its drawing and its owners share.
import type { HistoryItemType } from '../../queries/targets/historyItem';

export const DAY_MS = 86_400_000;

/** By range index: how much time the chart shows at once. */
export const CHART_RANGE_LABELS: readonly string[] = ['1W', '1M', '2M', '3M', '6M', '1Y', 'All'];
/** Null shows the whole history. */
export const CHART_RANGE_DAYS: readonly (number | null)[] = [7, 30, 60, 90, 180, 365, null];
export const CHART_RANGE_ALL_INDEX = 6;
/** The range with which a chart opens: a month. */
export const INITIAL_CHART_RANGE_INDEX = 1;

export const PLOT_HEIGHT = 180;
/** The top tick lies this far under the upper edge of the plot, zero as far above the lower one. */
export const PLOT_INSET = 6;
export const DATE_ROW_HEIGHT = 24;
export const STEPS_ROW_HEIGHT = 14;
export const AXIS_TITLE_WIDTH = 14;
export const AXIS_TITLE_GAP = 4;
export const TICK_COLUMN_WIDTH = 36;

export const SCORE_CHART_EMPTY_MESSAGE = 'There are no data points to graph yet.';
/** Follows the label of a change that a rule or the system made. */
export const AUTO_CHANGE_SUFFIX = ' · Auto';
export const MONTH_ABBREVIATIONS: readonly string[] = [
  'Jan',
  'Feb',
  'Mar',
  'Apr',
  'May',
  'Jun',
  'Jul',
  'Aug',
  'Sep',
  'Oct',
  'Nov',
  'Dec',
];

export type ChartMarkerType = Extract<
  HistoryItemType,
  'phaseChange' | 'conditionChange' | 'promptChange' | 'stepChange'
>;

/** Entries of a history that mark a change and hold no data. */
export const CHART_MARKER_TYPES: readonly ChartMarkerType[] = [
  'phaseChange',
  'conditionChange',
  'promptChange',
  'stepChange',
];

export const isChartMarkerType = (type: HistoryItemType): type is ChartMarkerType =>
  CHART_MARKER_TYPES.some((known) => known === type);
