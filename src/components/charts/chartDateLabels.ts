// What stands under a score chart: days, each where the points of its day stand, or the months of a longer time.
import { startOfDay, subDays } from 'date-fns';
import { DAY_MS, MONTH_ABBREVIATIONS } from './chartConstants';
import type { ScoreChartLayout } from './computeScoreChartLayout';

export interface DateLabel {
  readonly cx: number;
  readonly text: string;
}

const DAYS_WITH_DAY_LABELS = 90;
/** What a label takes of the width, slanted as it is. */
const LABEL_WIDTH = 26;

export function chartDateLabels(layout: ScoreChartLayout): DateLabel[] {
  const { xTickDates, visibleSpanMs } = layout;
  return visibleSpanMs > DAYS_WITH_DAY_LABELS * DAY_MS
    ? xTickDates.map(({ cx, date }) => ({ cx, text: monthOf(date) }))
    : dayLabels(layout);
}

/** As close together as the ticks are, counted back from the last day. */
function dayLabels(layout: ScoreChartLayout): DateLabel[] {
  const { xTickDates, canvasStartMs, canvasWidth, pxPerMs, visibleSpanMs, initialScrollX } = layout;
  const end = xTickDates.at(-1);
  if (!end) return [];
  const tickMs = (end.date.getTime() - canvasStartMs) / (xTickDates.length - 1);
  const stepDays = Math.max(1, Math.round(tickMs / DAY_MS));
  const labels: DateLabel[] = [];
  const openingEdge = canvasWidth - visibleSpanMs * pxPerMs;
  // The canvas of a report goes on after its last day.
  let day = startOfDay(initialScrollX === null ? end.date : subDays(end.date, 1));
  for (; day.getTime() >= canvasStartMs; day = subDays(day, stepDays)) {
    const cx = Math.min((day.getTime() - canvasStartMs) * pxPerMs, end.cx - LABEL_WIDTH);
    // The view that the chart opens with would cut this one in two.
    if (initialScrollX === null && cx < openingEdge && cx > openingEdge - LABEL_WIDTH) continue;
    labels.push({ cx, text: `${monthOf(day)} ${day.getDate()}` });
  }
  return labels;
}

const monthOf = (date: Date): string => MONTH_ABBREVIATIONS[date.getMonth()] ?? '';
