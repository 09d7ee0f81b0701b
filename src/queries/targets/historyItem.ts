// One entry in the history of a target, and how its score reads. Charts read the score text back, so its forms are fixed.
import { percentScore } from '../../shared/measures/entries';
import { FORMS, measureFormOfObservation } from '../../shared/measures/MEASURES';
import type { RecordedForm } from '../../shared/measures/Measure';
import { settingsOfObservation } from '../../shared/measures/settingsOfObservation';
import { roundToTwoDecimals } from '../../shared/targets/rates';
import { formatClock } from '../../shared/time/durations';

export type HistoryChangeType = 'phaseChange' | 'conditionChange' | 'promptChange' | 'stepChange';
export type HistoryItemType = RecordedForm | 'note' | HistoryChangeType;

const CHANGE_TYPES: readonly HistoryItemType[] = [
  'phaseChange',
  'conditionChange',
  'promptChange',
  'stepChange',
];

export interface HistoryItem {
  id: string;
  type: HistoryItemType;
  date: string | null;
  /** Data points only. */
  scoreDisplay: string | null;
  isComplete: boolean;
  isExcludedFromAnalysis: boolean;
  totalTrials: number | null;
  /** Recorded while the target was taught. */
  isActiveData: boolean;
  components: HistoryComponent[];

  /** The new phase, condition or prompt level, or the step. */
  changeLabel: string | null;
  /** Made by a rule or by the system. */
  isAutoChange: boolean;
  stepsTaught: number | null;
  /** False for a step that was taken back; null when neither is known. */
  stepAdded: boolean | null;
  /** What the rule behind the change asked for. */
  ruleText: string | null;
  /** A short form of the label for charts; the screen adds it. */
  markerLabel?: string;

  noteText: string | null;
  isBtComment: boolean;
  isUnreadBtComment: boolean;

  /** Who recorded the data point or made the change. */
  performerId: string | null;
  performerName: string | null;
  performerTitle: string | null;
  sessionId: string | null;
  status: string | null;
  categoryId: string | null;
}

/** What an entry doesn't say. */
export const BLANK_HISTORY_ITEM: Readonly<Omit<HistoryItem, 'id' | 'type' | 'date'>> = {
  scoreDisplay: null,
  isComplete: true,
  isExcludedFromAnalysis: false,
  totalTrials: null,
  isActiveData: false,
  components: [],
  changeLabel: null,
  isAutoChange: false,
  stepsTaught: null,
  stepAdded: null,
  ruleText: null,
  noteText: null,
  isBtComment: false,
  isUnreadBtComment: false,
  performerId: null,
  performerName: null,
  performerTitle: null,
  sessionId: null,
  status: null,
  categoryId: null,
};

/** One entry of a data point. */
export interface HistoryComponent {
  id: string;
  date: string | null;
  sequence: number | null;
  quantity: number | null;
  /** Seconds observed, of a rate. */
  observedSeconds: number | null;
}

export interface StoredScore {
  numerator: number | null;
  denominator: number | null;
  quantity: number | null;
}

const NO_SCORE = '—';

export const isHistoryChange = ({ type }: Pick<HistoryItem, 'type'>): boolean => CHANGE_TYPES.includes(type);

export const isDataPointType = (type: HistoryItemType): type is RecordedForm =>
  type !== 'note' && !isHistoryChange({ type });

/** Undefined for an observation that is no data point. */
export function dataPointTypeOf(codeId: string): RecordedForm | undefined {
  const form = measureFormOfObservation(codeId);
  return form === null || form === 'abc' ? undefined : form;
}

/** Null for an observation that is no data point. */
export function scoreDisplayOf(codeId: string, score: StoredScore): string | null {
  const { numerator, denominator, quantity } = score;
  const type = dataPointTypeOf(codeId);
  const unit = type ? FORMS[type].unit : null;
  switch (unit) {
    case 'percent':
      if (denominator) return ratioText(numerator ?? 0, denominator);
      // Entered by hand, the percentage of trials may be all that is known.
      return type === 'dtt' && quantity !== null ? `${quantity}%` : NO_SCORE;
    case 'duration':
      return quantity === null ? NO_SCORE : formatClock(Math.floor(quantity));
    case 'rate':
      if (quantity === null) return NO_SCORE;
      return `${rateNumber(quantity)}/${settingsOfObservation(codeId).ratePeriod === 'perHour' ? 'hr' : 'min'}`;
    case 'count':
      return quantity === null ? NO_SCORE : String(Math.round(quantity));
    case null:
      return null;
  }
}

/** With one decimal; below 1, where that would hide how a rate changes, with two. */
const rateNumber = (rate: number): number =>
  rate < 1 ? roundToTwoDecimals(rate) : Math.round(rate * 10) / 10;

const ratioText = (correct: number, trials: number) =>
  `${correct}/${trials} (${percentScore(correct, trials)}%)`;
