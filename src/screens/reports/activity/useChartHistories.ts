// The histories behind the charts of an activity report, read once the report is known, and the range that each chart shows.
import { useEffect, useState } from 'react';
import { INITIAL_CHART_RANGE_INDEX } from '../../../components/charts/chartConstants';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { ActivityReportGoal } from '../../../queries/activityReport';
import type { HistoryItem } from '../../../queries/historyItem';
import { loadTargetHistoryItems } from '../../../queries/targetHistory';
import { logger } from '../../../services/logger/logger';
import { filterHistoryToRange } from './filterHistoryToRange';

export interface ChartHistories {
  readonly isLoading: boolean;
  readonly historyOf: (targetId: string) => readonly HistoryItem[];
  readonly rangeIdxOf: (targetId: string) => number;
  readonly changeRange: (targetId: string, rangeIdx: number) => void;
}

interface Loaded {
  readonly goals: readonly ActivityReportGoal[];
  readonly histories: ReadonlyMap<string, readonly HistoryItem[]>;
}

const NOTHING: Loaded = { goals: [], histories: new Map() };
const NO_ITEMS: readonly HistoryItem[] = [];
const log = logger.child('ActivityReportShared');

export function useChartHistories(
  goals: readonly ActivityReportGoal[],
  startDate: string | null,
  endDate: string | null,
  displayGraphs: boolean,
): ChartHistories {
  const [loaded, setLoaded] = useState(NOTHING);
  const [ranges, setRanges] = useState<ReadonlyMap<string, number>>(new Map());
  const isWanted = displayGraphs && goals.length > 0;
  useEffect(() => {
    if (!isWanted) return undefined;
    let isCurrent = true;
    void readHistories(goals, startDate, endDate).then((histories) => {
      if (!isCurrent) return;
      setLoaded({ goals, histories });
      setRanges(new Map());
    });
    return () => {
      isCurrent = false;
    };
  }, [isWanted, goals, startDate, endDate]);
  const changeRange = useEventCallback((targetId: string, rangeIdx: number) =>
    setRanges((latest) => new Map(latest).set(targetId, rangeIdx)),
  );
  return {
    isLoading: isWanted && loaded.goals !== goals,
    historyOf: (targetId) => loaded.histories.get(targetId) ?? NO_ITEMS,
    rangeIdxOf: (targetId) => ranges.get(targetId) ?? INITIAL_CHART_RANGE_INDEX,
    changeRange,
  };
}

/** Only of targets that have something to draw. One that can't be read stays empty. */
async function readHistories(
  goals: readonly ActivityReportGoal[],
  startDate: string | null,
  endDate: string | null,
): Promise<ReadonlyMap<string, readonly HistoryItem[]>> {
  const drawn = goals.flatMap(({ targets }) => targets.filter((target) => target.graphObservationCount > 0));
  const entries = drawn.map(async ({ targetId }): Promise<[string, readonly HistoryItem[]]> => {
    try {
      const items = await loadTargetHistoryItems(targetId, { activityReportScope: true });
      return [targetId, filterHistoryToRange(items, startDate, endDate)];
    } catch (error) {
      log.error('loadChartHistory failed', { targetId }, error);
      return [targetId, NO_ITEMS];
    }
  });
  return new Map(await Promise.all(entries));
}
