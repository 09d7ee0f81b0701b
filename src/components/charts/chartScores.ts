// Which entries of a history are plotted, and the value that each has. Scores are read back from the text that the history
// shows, so that a chart never tells another number than the list beside it.
import { type HistoryItem, isDataPointType } from '../../queries/targets/historyItem';
import { percentScore } from '../../shared/measures/entries';
import { FORMS, unitOfCode } from '../../shared/measures/MEASURES';
import type { MeasureUnit } from '../../shared/measures/Measure';
import { localDayStartMs } from '../../shared/time/dates';

/** As a target's settings store it. */
const PER_HOUR = 1;
const MINUTES_PER_HOUR = 60;

export interface PlottingRules {
  readonly minTrials?: number | null;
  readonly isPromptingWorkflowConfigured?: boolean;
}

const LEADING_NUMBER = /^\d+(\.\d+)?/;

/** By the code of a form of measure. One that isn't known may still say that it times something. */
export function chartUnitOf(measure: string): MeasureUnit | null {
  return unitOfCode(measure) ?? (/duration/i.test(measure) ? 'duration' : null);
}

/** Local midnight of the text's day; 0 when it can't be read. */
export const chartDayStartMs = (date: string | null | undefined): number => localDayStartMs(date) || 0;

/** The session in which the entry was recorded, maybe one of several of it; an entry made by hand stands for itself. */
export const sessionKeyOf = ({ sessionId, id }: Pick<HistoryItem, 'sessionId' | 'id'>): string =>
  sessionId?.toLowerCase() || id;

/** The entries that a chart draws. Those of one session reach its minimum of trials together: older devices kept each by itself. */
export function plottableHistoryItems(
  items: readonly HistoryItem[],
  measure: string,
  rules: PlottingRules,
): HistoryItem[] {
  const scored = items.filter((item) => isPlottableHistoryItem(item, measure));
  const trials = new Map<string, number>();
  for (const item of scored) {
    const session = sessionKeyOf(item);
    trials.set(session, (trials.get(session) ?? 0) + (item.totalTrials ?? 0));
  }
  return scored.filter((item) => meetsMinimum(item, trials.get(sessionKeyOf(item)) ?? 0, rules));
}

function meetsMinimum(
  { type }: HistoryItem,
  trials: number,
  { minTrials, isPromptingWorkflowConfigured = false }: PlottingRules,
): boolean {
  return type !== 'prompt' || !isPromptingWorkflowConfigured || trials >= (minTrials ?? 0);
}

/** Whether the entry has a score that counts. One from before the target was measured in another unit has none to draw. */
export function isPlottableHistoryItem(item: HistoryItem, measure: string): boolean {
  const { type, scoreDisplay } = item;
  if (!isDataPointType(type) || !item.isComplete || item.isExcludedFromAnalysis) return false;
  const unit = chartUnitOf(measure);
  return (unit === null || unit === FORMS[type].unit) && parseChartScore(scoreDisplay, measure) !== null;
}

/** Percent, seconds, or the number itself. */
export function parseChartScore(text: string | null | undefined, measure: string): number | null {
  if (!text) return null;
  switch (chartUnitOf(measure)) {
    case 'percent':
      return parsePercent(text);
    case 'duration':
      return parseClockDuration(text);
    case 'count':
    case 'rate':
    case null: {
      const [number] = LEADING_NUMBER.exec(text) ?? [];
      return number === undefined ? null : Number(number);
    }
  }
}

/** As `parseChartScore`, with a rate in the unit of the axis: a target's period may have changed since it was taken. */
export function chartValue(
  text: string | null | undefined,
  measure: string,
  ratePeriod: number | null | undefined,
): number | null {
  const value = parseChartScore(text, measure);
  const [, unit] = /\/(hr|min)$/.exec(text ?? '') ?? [];
  if (value === null || !unit || chartUnitOf(measure) !== 'rate' || ratePeriod === undefined) return value;
  const isPerHour = unit === 'hr';
  if (isPerHour === (ratePeriod === PER_HOUR)) return value;
  return isPerHour ? value / MINUTES_PER_HOUR : value * MINUTES_PER_HOUR;
}

/** Seconds of "h:mm:ss" or "m:ss". */
export function parseClockDuration(text: string | null | undefined): number | null {
  const parts = (text ?? '').split(':').map((part) => Number.parseInt(part, 10));
  if (parts.length < 2 || parts.length > 3 || parts.some(Number.isNaN)) return null;
  return parts.reduce((total, part) => total * 60 + part, 0);
}

function parsePercent(text: string): number | null {
  const [, percent] = /^(\d+(?:\.\d+)?)\s*%/.exec(text) ?? [];
  if (percent !== undefined) return Math.min(Number(percent), 100);
  const [, correct, trials] = /^(\d+)\s*\/\s*(\d+)/.exec(text) ?? [];
  const score = percentScore(Number(correct), Number(trials));
  return score && Math.min(score, 100);
}
