// Histories of targets for tests of what draws them: `historyOf([{ day: 1, score: '4' }])`, days counted through March 2024.
import {
  BLANK_HISTORY_ITEM,
  type HistoryItem,
  type HistoryItemType,
} from '../../../src/queries/targets/historyItem';

export interface SampleEntry extends Partial<Omit<HistoryItem, 'type' | 'date' | 'scoreDisplay'>> {
  /** Of March 2024; null for an entry without a date. */
  readonly day: number | null;
  readonly hour?: number;
  readonly type?: HistoryItemType;
  readonly score?: string | null;
}

/** Newest first, as histories are read; entries are given in the order of their time. */
export function historyOf(entries: readonly SampleEntry[]): HistoryItem[] {
  return entries.map(toItem).toReversed();
}

function toItem(
  { day, hour = 0, score = null, type = typeOf(score), ...fields }: SampleEntry,
  index: number,
): HistoryItem {
  return {
    ...BLANK_HISTORY_ITEM,
    id: `item-${index}`,
    type,
    date: day === null ? null : new Date(2024, 2, day, 9 + hour).toISOString(),
    scoreDisplay: score,
    ...fields,
  };
}

/** What a score of this form tells. */
function typeOf(score: string | null): HistoryItemType {
  if (/\/(hr|min)$/.test(score ?? '')) return 'rate';
  if (/[%/]/.test(score ?? '')) return 'dtt';
  return score?.includes(':') ? 'duration' : 'count';
}
