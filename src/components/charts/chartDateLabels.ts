// What stands under a score chart: the days, each where the points of its day stand, or the months of a longer time.
import { addHours, startOfDay } from 'date-fns';
import { DAY_MS, MONTH_ABBREVIATIONS } from './chartConstants';
import type { ScoreChartLayout } from './computeScoreChartLayout';

export interface DateLabel {
  readonly cx: number;
  readonly text: string;
}

const DAYS_WITH_DAY_LABELS = 90;
/** What a label takes of the width, slanted as it is. */
const LABEL_WIDTH = 26;

const monthOf = (date: Date) => MONTH_ABBREVIATIONS[date.getMonth()] ?? '';

export function chartDateLabels(
  layout: Pick<ScoreChartLayout, 'xTickDates' | 'visibleSpanMs' | 'canvasStartMs' | 'pxPerMs'>,
): DateLabel[] {
  const { xTickDates, visibleSpanMs, canvasStartMs, pxPerMs } = layout;
  if (visibleSpanMs > DAYS_WITH_DAY_LABELS * DAY_MS) {
    return xTickDates.map(({ cx, date }) => ({ cx, text: monthOf(date) }));
  }
  const end = xTickDates.at(-1);
  const dayNearest = (date: Date) => {
    const nearest = startOfDay(addHours(date, 12));
    return end && nearest > end.date ? startOfDay(date) : nearest;
  };
  const days = new Set(xTickDates.map(({ date }) => dayNearest(date).getTime()));
  return [...days].map((day) => {
    const cx = (day - canvasStartMs) * pxPerMs;
    const date = new Date(day);
    return { cx: end ? Math.min(cx, end.cx - LABEL_WIDTH) : cx, text: `${monthOf(date)} ${date.getDate()}` };
  });
}
