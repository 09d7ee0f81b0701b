// What stands under a score chart: days, each where the points of its day stand, or the months of a longer time, each where it
// begins.
import { startOfDay, startOfMonth, subDays, subMonths } from 'date-fns';
import { DAY_MS, MONTH_ABBREVIATIONS } from './chartConstants';
import type { ScoreChartLayout } from './computeScoreChartLayout';

export interface DateLabel {
  readonly cx: number;
  readonly text: string;
}

const DAYS_WITH_DAY_LABELS = 90;
/** What a label takes of the width, slanted as it is. */
const DAY_LABEL_WIDTH = 26;
const MONTH_LABEL_WIDTH = 16;
const SHORTEST_MONTH_MS = 28 * DAY_MS;
const MONTH_STEPS = [1, 2, 3, 6, 12];

export function chartDateLabels(layout: ScoreChartLayout): DateLabel[] {
  return layout.visibleSpanMs > DAYS_WITH_DAY_LABELS * DAY_MS ? monthLabels(layout) : dayLabels(layout);
}

/** Where they would stand too close, only some of each year. */
function monthLabels(layout: ScoreChartLayout): DateLabel[] {
  const { xTickDates, canvasStartMs, pxPerMs } = layout;
  const end = xTickDates.at(-1);
  if (!end) return [];
  const latestCx = viewEnd(layout, end.cx) - MONTH_LABEL_WIDTH;
  const hasRoom = (step: number) => step * SHORTEST_MONTH_MS * pxPerMs >= MONTH_LABEL_WIDTH;
  const step = MONTH_STEPS.find(hasRoom) ?? 12;
  const labels: DateLabel[] = [];
  for (let month = startOfMonth(end.date); month.getTime() >= canvasStartMs; month = subMonths(month, 1)) {
    const cx = (month.getTime() - canvasStartMs) * pxPerMs;
    if (month.getMonth() % step !== 0 || cx > latestCx) continue;
    if (!isCutAtFirst(cx, MONTH_LABEL_WIDTH, layout)) labels.push({ cx, text: monthOf(month) });
  }
  return labels;
}

/** As close together as the ticks are, counted back from the last day. */
function dayLabels(layout: ScoreChartLayout): DateLabel[] {
  const { xTickDates, canvasStartMs, pxPerMs, initialScrollX } = layout;
  const end = xTickDates.at(-1);
  if (!end) return [];
  const tickMs = (end.date.getTime() - canvasStartMs) / (xTickDates.length - 1);
  const stepDays = Math.max(1, Math.round(tickMs / DAY_MS));
  const latestCx = viewEnd(layout, end.cx) - DAY_LABEL_WIDTH;
  const labels: DateLabel[] = [];
  const lastDay = initialScrollX === null ? end.date : subDays(end.date, 1);
  // The last label is moved to the left until it has room, by a day at most: else it would name another day's points.
  const latestDay = new Date(canvasStartMs + latestCx / pxPerMs + DAY_MS);
  let day = startOfDay(lastDay < latestDay ? lastDay : latestDay);
  for (; day.getTime() >= canvasStartMs; day = subDays(day, stepDays)) {
    const cx = Math.min((day.getTime() - canvasStartMs) * pxPerMs, latestCx);
    if (isCutAtFirst(cx, DAY_LABEL_WIDTH, layout)) continue;
    labels.push({ cx, text: `${monthOf(day)} ${day.getDate()}` });
  }
  return labels;
}

/** The canvas of a report goes on after its last day, out of sight. */
const viewEnd = ({ initialScrollX, visibleSpanMs, pxPerMs }: ScoreChartLayout, canvasEnd: number): number =>
  initialScrollX === null ? canvasEnd : initialScrollX + visibleSpanMs * pxPerMs;

/** The view that the chart opens with would cut the label in two. */
function isCutAtFirst(cx: number, width: number, layout: ScoreChartLayout): boolean {
  const { canvasWidth, visibleSpanMs, pxPerMs, initialScrollX } = layout;
  const openingEdge = canvasWidth - visibleSpanMs * pxPerMs;
  return initialScrollX === null && cx < openingEdge && cx > openingEdge - width;
}

const monthOf = (date: Date): string => MONTH_ABBREVIATIONS[date.getMonth()] ?? '';
