// Where time lies on a score chart: how much of it one view shows, and how far the canvas reaches beyond that.
import { localDayStartMs } from '../../shared/time/dates';
import { CHART_RANGE_DAYS, DAY_MS } from './chartConstants';

export interface ReportRange {
  readonly startMs: number;
  /** Midnight of the last day, which is included whole. */
  readonly endMs: number;
}

export interface ChartWindow {
  readonly visibleSpanMs: number;
  readonly pxPerMs: number;
  readonly canvasStartMs: number;
  readonly baseWidth: number;
  /** With a report range: the scroll position that puts its start at the left edge. */
  readonly initialScrollX: number | null;
}

export interface ChartWindowInput {
  readonly firstDayMs: number;
  readonly lastDayMs: number;
  /** Days with a change of phase, condition, prompt level or steps. */
  readonly markerDays: readonly number[];
  readonly rangeIdx: number;
  readonly reportRange: ReportRange | null;
  readonly viewportWidth: number;
}

const MARGIN_MS = DAY_MS / 2;
const SHORTEST_RANGE_DAYS = 7;

/** Null unless both texts are dates: the chart then follows its range index. */
export function reportRangeOf(start: string | undefined, end: string | undefined): ReportRange | null {
  const [startMs, endMs] = [localDayStartMs(start), localDayStartMs(end)];
  return Number.isNaN(startMs) || Number.isNaN(endMs) ? null : { startMs, endMs };
}

export function chartWindow(input: ChartWindowInput): ChartWindow {
  const { firstDayMs, lastDayMs, markerDays, rangeIdx, reportRange, viewportWidth } = input;
  const shown = reportRange && shownRange(reportRange);
  const dataSpanMs = Math.max(lastDayMs - firstDayMs, 1);
  const rangeDays = CHART_RANGE_DAYS[rangeIdx];
  const visibleSpanMs = shown
    ? Math.max(shown.endMs - shown.startMs, DAY_MS)
    : rangeDays
      ? rangeDays * DAY_MS
      : dataSpanMs + 2 * DAY_MS;
  const pxPerMs = viewportWidth / visibleSpanMs;

  const earlierMarkers = markerDays.filter((day) => day < firstDayMs && day >= firstDayMs - visibleSpanMs);
  const starts = [firstDayMs, ...earlierMarkers, ...(shown ? [shown.startMs] : [])];
  const ends = [lastDayMs, ...markerDays, ...(shown ? [shown.endMs] : [])];
  const canvasStartMs = earliest(starts) - MARGIN_MS;
  const canvasEndMs = latest(ends) + MARGIN_MS;
  return {
    visibleSpanMs,
    pxPerMs,
    canvasStartMs,
    baseWidth: Math.max(viewportWidth, (canvasEndMs - canvasStartMs) * pxPerMs),
    initialScrollX: shown && Math.max((shown.startMs - canvasStartMs) * pxPerMs, 0),
  };
}

/** To the end of the last day; a few days are shown with the week before them. */
function shownRange({ startMs, endMs }: ReportRange): ReportRange {
  const days = Math.round((endMs - startMs) / DAY_MS) + 1;
  return {
    startMs: days < SHORTEST_RANGE_DAYS ? endMs - SHORTEST_RANGE_DAYS * DAY_MS : startMs,
    endMs: endMs + DAY_MS,
  };
}

const earliest = (times: readonly number[]) => times.reduce((first, time) => Math.min(first, time));
const latest = (times: readonly number[]) => times.reduce((last, time) => Math.max(last, time));
