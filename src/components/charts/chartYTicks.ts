// The vertical axis of a score chart: its ticks, their labels and its title.
import { measureFormOfCode } from '../../shared/measures/MEASURES';
import { chartUnitOf } from './chartScores';

const TICK_STEPS = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000];
/** A few events in a session are hundredths per minute: on a scale of whole numbers each of them would look like none. */
const RATE_TICK_STEPS = [0.01, 0.02, 0.05, 0.1, 0.2, 0.5, ...TICK_STEPS, 10_000, 100_000, 1_000_000];
/** Of a chart of percentages. */
export const PERCENT_TICKS: readonly number[] = [100, 80, 60, 40, 20, 0];

/** Six values from the top down; without anything above 0 from 5. */
export function chartYTicks(largest: number, measure: string): readonly number[] {
  const steps = chartUnitOf(measure) === 'rate' ? RATE_TICK_STEPS : TICK_STEPS;
  const step = steps.find((candidate) => candidate * 5 >= (largest || 5)) ?? steps.at(-1) ?? 1;
  return [5, 4, 3, 2, 1, 0].map((count) => count * step);
}

export function chartYAxisTitle(measure: string, ratePeriod?: number | null, isTotal = false): string {
  switch (chartUnitOf(measure)) {
    case 'duration':
      return isTotal ? 'Total Duration' : 'Average Duration';
    case 'count':
      return 'Frequency';
    case 'rate':
      return ratePeriod === 1 ? 'Rate per hour' : 'Rate per minute';
    case 'percent':
    case null:
      return measureFormOfCode(measure) === 'prompt' ? 'Prompt Level' : 'Percent Correct';
  }
}

export function formatChartTickLabel(value: number, measure: string, inMinutes: boolean): string {
  switch (chartUnitOf(measure)) {
    case 'duration':
      return `${Math.round(value)}${inMinutes ? 'm' : 's'}`;
    case 'rate':
      return value.toFixed(2).replace(/0$/, '');
    case 'percent':
    case 'count':
    case null:
      return String(Math.round(value));
  }
}
