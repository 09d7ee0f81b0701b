// One value for each day on which a target has data.
import type { HistoryItem } from '../../queries/targets/historyItem';
import { addsUp } from '../../shared/measures/MEASURES';
import { roundToTwoDecimals } from '../../shared/targets/rates';
import { chartDayStartMs, chartUnitOf, chartValue, sessionKeyOf } from './chartScores';

export interface DailyScore {
  /** Local midnight; 0 when the entries have no readable date. */
  readonly dayMs: number;
  readonly score: number;
  /** The first entry of the day. */
  readonly item: HistoryItem;
  readonly itemIds: readonly string[];
}

export interface DailyScores {
  readonly days: readonly DailyScore[];
  readonly durationIsMinutes: boolean;
}

interface Entry {
  readonly item: HistoryItem;
  readonly value: number;
}

const MINUTES_ABOVE_SECONDS = 60;

/** Takes the entries to plot, oldest first. */
export function dailyScores(
  items: readonly HistoryItem[],
  measure: string,
  isTotalDuration: boolean,
  ratePeriod?: number | null,
): DailyScores {
  const entries = items.map((item) => ({
    item,
    value: chartValue(item.scoreDisplay, measure, ratePeriod) ?? 0,
  }));
  const unit = chartUnitOf(measure);
  // Decided by single entries, so that one long day of short ones stays in seconds.
  const durationIsMinutes = unit === 'duration' && entries.some(({ value }) => value > MINUTES_ABOVE_SECONDS);
  const isSummed = addsUp(unit, isTotalDuration);
  const entriesByDay = new Map<number, Entry[]>();
  for (const entry of entries) {
    const dayMs = chartDayStartMs(entry.item.date);
    const known = entriesByDay.get(dayMs);
    if (known) known.push(entry);
    else entriesByDay.set(dayMs, [entry]);
  }
  const days = [...entriesByDay].flatMap(([dayMs, ofDay]) => {
    const [first] = ofDay;
    if (!first) return [];
    const value = isSummed
      ? sumOf(ofDay.map(({ value }) => value))
      : meanOfSessions(ofDay, unit === 'percent');
    // In a tenth of an event per minute there are six an hour.
    const score = unit === 'rate' ? roundToTwoDecimals(value) : Math.round(value * 10) / 10;
    return {
      dayMs,
      score: durationIsMinutes ? score / 60 : score,
      item: first.item,
      itemIds: ofDay.map(({ item }) => item.id),
    };
  });
  return { days, durationIsMinutes };
}

/**
 * What several devices have recorded in one session is one score of it, as in reports. Older ones kept each trial by itself: of
 * percentages each counts by its trials.
 */
function meanOfSessions(entries: readonly Entry[], isPercent: boolean): number {
  const sessions = new Map<string, { sum: number; weight: number }>();
  for (const { item, value } of entries) {
    const weight = (isPercent && item.totalTrials) || 1;
    const known = sessions.get(sessionKeyOf(item)) ?? { sum: 0, weight: 0 };
    sessions.set(sessionKeyOf(item), { sum: known.sum + value * weight, weight: known.weight + weight });
  }
  const scores = [...sessions.values()].map(({ sum, weight }) => sum / weight);
  return sumOf(scores) / scores.length;
}

const sumOf = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);
