// One entry in the history of a target, and how its score reads. Charts read the score text back, so its forms are fixed.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';

export type HistoryItemType =
  | 'dtt'
  | 'prompt'
  | 'taskAnalysis'
  | 'count'
  | 'duration'
  | 'rate'
  | 'note'
  | 'phaseChange'
  | 'conditionChange'
  | 'promptChange'
  | 'stepChange';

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

const DATA_POINT_TYPES: Readonly<Record<string, HistoryItemType>> = {
  [OBSERVATION_CODE_IDS.DTTGoal]: 'dtt',
  [OBSERVATION_CODE_IDS.Prompt]: 'prompt',
  [OBSERVATION_CODE_IDS.TaskAnalysis]: 'taskAnalysis',
  [OBSERVATION_CODE_IDS.Count]: 'count',
  [OBSERVATION_CODE_IDS.AverageDuration]: 'duration',
  [OBSERVATION_CODE_IDS.TotalDuration]: 'duration',
  [OBSERVATION_CODE_IDS.RatePerMinute]: 'rate',
  [OBSERVATION_CODE_IDS.RatePerHour]: 'rate',
};

/** Undefined for an observation that is no data point. */
export const dataPointTypeOf = (codeId: string): HistoryItemType | undefined => DATA_POINT_TYPES[codeId];

export function scoreDisplayOf(codeId: string, score: StoredScore): string | null {
  const { numerator, denominator, quantity } = score;
  switch (dataPointTypeOf(codeId)) {
    case 'dtt':
    case 'prompt':
    case 'taskAnalysis':
      if (denominator) return ratioText(numerator ?? 0, denominator);
      return codeId === OBSERVATION_CODE_IDS.DTTGoal && quantity !== null ? `${quantity}%` : NO_SCORE;
    case 'duration':
      return quantity === null ? NO_SCORE : clockText(Math.floor(quantity));
    case 'rate':
      if (quantity === null) return NO_SCORE;
      return `${Math.round(quantity * 10) / 10}/${codeId === OBSERVATION_CODE_IDS.RatePerHour ? 'hr' : 'min'}`;
    case 'count':
      return quantity === null ? NO_SCORE : String(Math.round(quantity));
    default:
      return null;
  }
}

const ratioText = (correct: number, trials: number) =>
  `${correct}/${trials} (${Math.round((correct / trials) * 100)}%)`;

function clockText(seconds: number): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const rest = twoDigits(seconds % 60);
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${rest}` : `${minutes}:${rest}`;
}
