// The lines of a score chart: its points joined where nothing changed between them.
import type { ChangeMarker } from './changeMarkers';
import { type ChartPoint, plotY } from './computeScoreChartLayout';
import type { StepSeries } from './stepSeries';

export interface LinePoint {
  readonly cx: number;
  readonly cy: number;
}

export interface ChartLine {
  readonly points: readonly LinePoint[];
  readonly segments: readonly (readonly [from: LinePoint, to: LinePoint])[];
}

export function overallLine(points: readonly ChartPoint[], markers: readonly ChangeMarker[]): ChartLine {
  return joinPoints(points, markers);
}

/** A day on which the step has no score leaves a gap. */
export function seriesLine(
  { scoreByItemId }: StepSeries,
  points: readonly ChartPoint[],
  markers: readonly ChangeMarker[],
  topTick: number,
): ChartLine {
  return joinPoints(
    points.map(({ cx, itemIds }) => {
      const scores = itemIds.flatMap((id) => scoreByItemId.get(id) ?? []);
      if (scores.length === 0) return null;
      const mean = scores.reduce((sum, score) => sum + score, 0) / scores.length;
      return { cx, cy: plotY(mean, topTick) };
    }),
    markers,
  );
}

/** How many steps the day's sessions taught: a number or a range. */
export function stepsTaughtText(
  itemIds: readonly string[],
  stepsTaughtByItemId: ReadonlyMap<string, number>,
): string | null {
  const counts = itemIds.flatMap((id) => stepsTaughtByItemId.get(id) ?? []);
  if (counts.length === 0) return null;
  const [fewest, most] = [Math.min(...counts), Math.max(...counts)];
  return fewest === most ? String(fewest) : `${fewest}–${most}`;
}

function joinPoints(points: readonly (LinePoint | null)[], markers: readonly ChangeMarker[]): ChartLine {
  // The phase that the chart begins with changed before its first point.
  const changes = markers.filter(({ type }) => type !== 'pinnedPhase');
  return {
    points: points.filter((point) => point !== null),
    segments: points.flatMap((to, index) => {
      const from = points[index - 1];
      if (!from || !to || changes.some(({ cx }) => cx > from.cx && cx < to.cx)) return [];
      return [[from, to] as const];
    }),
  };
}
