// The vertical markers of a score chart, and how their labels keep out of each other's way.

import type { ThemeColorKey, ThemePalette } from '../../ground/theme/themeTokens';
import type { HistoryItem } from '../../queries/targets/historyItem';
import { parseDateMs } from '../../shared/time/dates';
import { AUTO_CHANGE_SUFFIX, type ChartMarkerType, isChartMarkerType } from './chartConstants';
import { chartDayStartMs } from './chartScores';
import type { ChartWindow } from './chartWindow';

export interface ChangeMarker {
  readonly cx: number;
  readonly label: string;
  readonly color: string;
  /** A pinned phase began before the chart does. */
  readonly type: ChartMarkerType | 'pinnedPhase';
  /** Phase labels only: the row. */
  readonly labelY?: number;
  readonly isAuto: boolean;
  /** Where a label is pushed sideways. */
  readonly labelOffsetX?: number;
  /** Phase labels only: to the left of the line. */
  readonly isLabelBefore?: boolean;
}

export interface MarkerStyle {
  readonly isTaskAnalysis: boolean;
  readonly palette: ThemePalette;
}

const LABEL_COLORS: Readonly<Record<ChartMarkerType, ThemeColorKey>> = {
  conditionChange: 'statusIncomplete',
  phaseChange: 'statusScheduled',
  stepChange: 'statusScheduled',
  promptChange: 'primary',
};
const PHASE_ROW_HEIGHT = 12;
const NEAR_PX = 14;
const PHASE_PUSH_PX = 24;
export const PHASE_LABEL_GAP = 3;
const PHASE_CHARACTER_WIDTH = 5;
/** From its line to the far side of a label that reads upwards. */
const UPRIGHT_LABEL_REACH = 14;
const LABEL_END_GAP = 4;

export const isPhaseMarker = ({ type }: Pick<ChangeMarker, 'type'>): boolean =>
  type === 'phaseChange' || type === 'pinnedPhase';

/** In the order of their time, the phase that the chart begins with first. */
export function changeMarkers(
  history: readonly HistoryItem[],
  window: ChartWindow,
  style: MarkerStyle,
): ChangeMarker[] {
  const { canvasStartMs, pxPerMs } = window;
  const changes = history
    .filter(({ type, date }) => isChartMarkerType(type) && chartDayStartMs(date) !== 0)
    .toSorted((first, second) => parseDateMs(first.date) - parseDateMs(second.date));
  const pinned = changes.findLast(
    ({ type, date }) => type === 'phaseChange' && chartDayStartMs(date) < canvasStartMs,
  );
  const markers = changes.flatMap((item): ChangeMarker[] => {
    const cx = (chartDayStartMs(item.date) - canvasStartMs) * pxPerMs;
    return cx < 0 ? [] : [toMarker(item, cx, style)];
  });
  if (pinned) markers.unshift(pinnedPhase(pinned, style));
  return insideReport(spreadLabels(inPhaseRows(markers)), window);
}

/** How far to the right the labels reach. */
export function labelsEnd(markers: readonly ChangeMarker[]): number {
  return markers
    .filter(({ label, isLabelBefore }) => label !== '' && !isLabelBefore)
    .reduce((end, marker) => Math.max(end, labelEnd(marker)), 0);
}

function labelEnd(marker: ChangeMarker): number {
  const width = isPhaseMarker(marker)
    ? PHASE_LABEL_GAP + Math.ceil(PHASE_CHARACTER_WIDTH * markerText(marker).length)
    : UPRIGHT_LABEL_REACH;
  return Math.ceil(marker.cx + (marker.labelOffsetX ?? 0) + width + LABEL_END_GAP);
}

export const markerText = ({ label, isAuto }: Pick<ChangeMarker, 'label' | 'isAuto'>): string =>
  isAuto ? label + AUTO_CHANGE_SUFFIX : label;

function toMarker(item: HistoryItem, cx: number, { isTaskAnalysis, palette }: MarkerStyle): ChangeMarker {
  const type = item.type as ChartMarkerType;
  return {
    cx,
    type,
    label: (isTaskAnalysis && item.markerLabel) || item.changeLabel || '',
    color: palette[LABEL_COLORS[type]],
    // The steps of a task analysis always change by rule; saying so would say nothing.
    isAuto: item.isAutoChange && !(isTaskAnalysis && type === 'stepChange'),
  };
}

const pinnedPhase = (item: HistoryItem, { palette }: MarkerStyle): ChangeMarker => ({
  cx: 0,
  type: 'pinnedPhase',
  label: item.changeLabel ?? '',
  color: palette.statusScheduled,
  isAuto: item.isAutoChange,
});

function inPhaseRows(markers: readonly ChangeMarker[]): ChangeMarker[] {
  let row = 0;
  return markers.map((marker) => {
    if (!isPhaseMarker(marker)) return marker;
    row += 1;
    return { ...marker, labelY: PHASE_ROW_HEIGHT * row };
  });
}

/** A report opens at its first day: what reaches beyond its last one would be cut off. */
function insideReport(
  markers: readonly ChangeMarker[],
  { initialScrollX, visibleSpanMs, pxPerMs }: ChartWindow,
): ChangeMarker[] {
  const viewEnd = initialScrollX === null ? Infinity : initialScrollX + visibleSpanMs * pxPerMs;
  return markers.map((marker) =>
    isPhaseMarker(marker) && labelEnd(marker) > viewEnd ? { ...marker, isLabelBefore: true } : marker,
  );
}

function spreadLabels(markers: readonly ChangeMarker[]): ChangeMarker[] {
  const offsets = new Map<ChangeMarker, number>();
  let previous: { cx: number; depth: number; labelStart: number } | undefined;
  for (const marker of markers.toSorted((first, second) => first.cx - second.cx)) {
    const { cx } = marker;
    const depth: number = previous && cx - previous.cx <= NEAR_PX ? previous.depth + 1 : 0;
    const labelStart = Math.max(cx, previous ? previous.labelStart + NEAR_PX : cx);
    previous = { cx, depth, labelStart };
    // Phases have rows of their own and meet only labels of other kinds.
    const meetsOthers = () =>
      markers.some((other) => !isPhaseMarker(other) && Math.abs(other.cx - cx) <= NEAR_PX);
    if (!isPhaseMarker(marker)) offsets.set(marker, labelStart - cx);
    else if (depth > 0 && meetsOthers()) offsets.set(marker, PHASE_PUSH_PX * depth);
  }
  return markers.map((marker) => {
    const labelOffsetX = offsets.get(marker);
    return labelOffsetX ? { ...marker, labelOffsetX } : marker;
  });
}
