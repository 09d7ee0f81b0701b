// The histories behind the charts of an activity report, read once the report is known, and the range that each chart shows.
import { useCallback, useEffect, useRef, useState } from 'react';
import { INITIAL_CHART_RANGE_INDEX, isChartMarkerType } from '../../../components/charts/chartConstants';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { logger } from '../../../ground/logger/logger';
import type { ActivityReportGoal, ActivityReportScope } from '../../../queries/observations/activityReport';
import type { HistoryItem } from '../../../queries/targets/historyItem';
import { loadTargetHistoryItems } from '../../../queries/targets/targetHistory';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { filterHistoryToRange } from './filterHistoryToRange';

export interface ChartHistories {
  readonly isLoading: boolean;
  readonly historyOf: (targetId: string) => readonly HistoryItem[];
  readonly isUnreadable: (targetId: string) => boolean;
  readonly readAgain: () => Promise<void>;
  readonly rangeIdxOf: (targetId: string) => number;
  readonly changeRange: (targetId: string, rangeIdx: number) => void;
}

/** The targets of a report, and the question that they answer. */
export interface FoundGoals {
  readonly scope: ActivityReportScope | null;
  readonly goals: readonly ActivityReportGoal[];
}

/** By target; null for a history that could not be read. */
type Histories = ReadonlyMap<string, readonly HistoryItem[] | null>;

const NO_ITEMS: readonly HistoryItem[] = [];
const NO_RANGES: ReadonlyMap<string, number> = new Map();
const log = logger.child('ActivityReportShared');

export function useChartHistories(found: FoundGoals, displayGraphs: boolean): ChartHistories {
  const { scope } = found;
  const [changed, setChanged] = useState({ scope, ranges: NO_RANGES });
  const isWanted = displayGraphs && found.goals.length > 0;
  const read = useEventCallback(() => readHistories(found));
  // With the next question those of the one before are gone: they would show other days, or another person's data.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const load = useCallback(() => read(), [read, scope]);
  const { value: histories, readAgain } = useLoaded('ActivityReportShared', load, isWanted);
  // Another answer to the same question leaves the charts where they are until theirs is there.
  const drawn = useRef(found);
  useEffect(() => {
    const isAskedAgain = drawn.current !== found && drawn.current.scope === scope;
    drawn.current = found;
    if (isAskedAgain && isWanted) void readAgain();
  }, [found, scope, isWanted, readAgain]);
  const ranges = changed.scope === scope ? changed.ranges : NO_RANGES;
  const changeRange = useEventCallback((targetId: string, rangeIdx: number) =>
    setChanged({ scope, ranges: new Map(ranges).set(targetId, rangeIdx) }),
  );
  return {
    isLoading: isWanted && histories === null,
    historyOf: (targetId) => histories?.get(targetId) ?? NO_ITEMS,
    isUnreadable: (targetId) => histories?.get(targetId) === null,
    readAgain,
    rangeIdxOf: (targetId) => ranges.get(targetId) ?? INITIAL_CHART_RANGE_INDEX,
    changeRange,
  };
}

/** Only of targets that have something to draw. */
async function readHistories({ scope, goals }: FoundGoals): Promise<Histories> {
  const { startDate = null, endDate = null, providerId } = scope ?? {};
  // Changes of the target explain the data of everybody.
  const isShown = ({ type, performerId }: HistoryItem) =>
    !providerId || isChartMarkerType(type) || idsEqual(performerId, providerId);
  const drawn = goals.flatMap(({ targets }) => targets.filter((target) => target.graphObservationCount > 0));
  const entries = drawn.map(async ({ targetId }): Promise<[string, readonly HistoryItem[] | null]> => {
    try {
      const items = await loadTargetHistoryItems(targetId, { activityReportScope: true });
      return [targetId, filterHistoryToRange(items, startDate, endDate).filter(isShown)];
    } catch (error) {
      log.error('loadChartHistory failed', { targetId }, error);
      return [targetId, null];
    }
  });
  return new Map(await Promise.all(entries));
}
