// How the entries of a history read.

import { formatDate } from '../../../ground/dates/formatDates';
import {
  type HistoryItem,
  type HistoryItemType,
  isHistoryChange,
} from '../../../queries/targets/historyItem';

export const HISTORY_TYPE_LABELS: Readonly<Record<HistoryItemType, string>> = {
  dtt: 'Percent correct',
  prompt: 'Prompting',
  taskAnalysis: 'Task analysis',
  count: 'Count',
  duration: 'Duration',
  rate: 'Rate',
  note: 'Comment',
  phaseChange: 'Phase change',
  conditionChange: 'Condition change',
  promptChange: 'Prompt change',
  stepChange: 'Step change',
};

export const historyDate = ({ date }: Pick<HistoryItem, 'date'>): string => (date ? formatDate(date) : '');

/** The score of a data point, or what a change led to. */
export const historyValue = (item: HistoryItem): string => item.scoreDisplay ?? item.changeLabel ?? '';

/** Who recorded it, or who changed it. */
export function historyPerson(item: HistoryItem): string | null {
  if (item.isAutoChange) return null;
  if (!item.performerName) return null;
  return isHistoryChange(item) ? `Changed by ${item.performerName}` : item.performerName;
}

/** Spoken for the whole row. */
export function spokenHistoryItem(item: HistoryItem): string {
  return [
    HISTORY_TYPE_LABELS[item.type],
    historyDate(item),
    historyValue(item),
    item.isAutoChange && 'automatic',
    item.isExcludedFromAnalysis && 'excluded from analysis',
    historyPerson(item),
    item.ruleText,
    item.isUnreadBtComment && 'unread comment',
    item.noteText,
  ]
    .filter(Boolean)
    .join(', ');
}
