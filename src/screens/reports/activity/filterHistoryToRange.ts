import type { HistoryItem } from '../../../queries/targets/historyItem';
import { localDayStartMs } from '../../../shared/time/dates';

/** Whole days, the last one included. A bound that is no date limits nothing. */
export function filterHistoryToRange(
  items: readonly HistoryItem[],
  start: string | null,
  end: string | null,
): readonly HistoryItem[] {
  if (!start && !end) return items;
  const [first, last] = [localDayStartMs(start), localDayStartMs(end)];
  return items.filter(({ date }) => {
    const day = localDayStartMs(date);
    return !Number.isNaN(day) && !(day < first) && !(day > last);
  });
}
