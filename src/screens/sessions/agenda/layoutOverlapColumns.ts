// Places the sessions of one day beside each other where their times overlap.
import type { Session } from '../../../services/sessions/list/Session';
import { type MinuteRange, sessionMinuteRange } from './timelineMinutes';

export interface PlacedSession extends MinuteRange {
  readonly session: Session;
  /** Which of the columns that its cluster shares. */
  readonly colIndex: number;
  readonly totalCols: number;
}

/** The sessions come sorted by start, and so do the entries. Sessions that only touch don't overlap. */
export function layoutOverlapColumns(sessions: readonly Session[]): PlacedSession[] {
  /** By column: when its last session ends. */
  const columnEnds: number[] = [];
  const placed = sessions.map((session) => {
    const range = sessionMinuteRange(session);
    const free = columnEnds.findIndex((end) => end <= range.startMin);
    const colIndex = free === -1 ? columnEnds.length : free;
    columnEnds[colIndex] = range.endMin;
    return { session, ...range, colIndex };
  });
  return clustersOf(placed).flatMap((cluster) => {
    const totalCols = 1 + Math.max(...cluster.map(({ colIndex }) => colIndex));
    return cluster.map((entry) => ({ ...entry, totalCols }));
  });
}

/** Sessions that are linked by overlaps. Sorted by start, each one begins a cluster when all before it have ended. */
function clustersOf<Entry extends MinuteRange>(entries: readonly Entry[]): Entry[][] {
  const clusters: Entry[][] = [];
  let clusterEnd = Number.NEGATIVE_INFINITY;
  for (const entry of entries) {
    const cluster = clusters.at(-1);
    if (cluster && entry.startMin < clusterEnd) cluster.push(entry);
    else clusters.push([entry]);
    clusterEnd = Math.max(clusterEnd, entry.endMin);
  }
  return clusters;
}
