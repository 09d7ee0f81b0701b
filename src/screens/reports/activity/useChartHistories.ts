// The histories behind the charts of an activity report, read once the report is known, and the range that each chart shows.
import { useEffect, useState } from 'react';
import { INITIAL_CHART_RANGE_INDEX, isChartMarkerType } from '../../../components/charts/chartConstants';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
import type { ActivityReportGoal, ActivityReportScope } from '../../../queries/observations/activityReport';
import type { HistoryItem } from '../../../queries/targets/historyItem';
import { loadTargetHistoryItems } from '../../../queries/targets/targetHistory';
import { idsEqual } from '../../../shared/targets/measures';
import { filterHistoryToRange } from './filterHistoryToRange';

export interface ChartHistories {
  readonly isLoading: boolean;
  readonly historyOf: (targetId: string) => readonly HistoryItem[];
  readonly rangeIdxOf: (targetId: string) => number;
  readonly changeRange: (targetId: string, rangeIdx: number) => void;
}

/** The targets of a report, and the question that they answer. */
export interface FoundGoals {
  readonly scope: ActivityReportScope | null;
  readonly goals: readonly ActivityReportGoal[];
}

interface Loaded {
  readonly found: FoundGoals | null;
  readonly histories: ReadonlyMap<string, readonly HistoryItem[]>;
}

const NOTHING: Loaded = { found: null, histories: new Map() };
const NO_ITEMS: readonly HistoryItem[] = [];
const log = logger.child('ActivityReportShared');

export function useChartHistories(found: FoundGoals, displayGraphs: boolean): ChartHistories {
  const [loaded, setLoaded] = useState(NOTHING);
  const [ranges, setRanges] = useState<ReadonlyMap<string, number>>(new Map());
  const isWanted = displayGraphs && found.goals.length > 0;
  useEffect(() => {
    if (!isWanted) return undefined;
    let isCurrent = true;
    void readHistories(found).then((histories) => {
      if (!isCurrent) return;
      setLoaded({ found, histories });
      setRanges(new Map());
    });
    return () => {
      isCurrent = false;
    };
  }, [isWanted, found]);
  const changeRange = useEventCallback((targetId: string, rangeIdx: number) =>
    setRanges((latest) => new Map(latest).set(targetId, rangeIdx)),
  );
  // Those of the question before would show other days, or another person's data.
  const { histories } = loaded.found === found ? loaded : NOTHING;
  return {
    isLoading: isWanted && loaded.found !== found,
    historyOf: (targetId) => histories.get(targetId) ?? NO_ITEMS,
    rangeIdxOf: (targetId) => ranges.get(targetId) ?? INITIAL_CHART_RANGE_INDEX,
    changeRange,
  };
}

/** Only of targets that have something to draw. One that can't be read stays empty. */
async function readHistories({
  scope,
  goals,
}: FoundGoals): Promise<ReadonlyMap<string, readonly HistoryItem[]>> {
  const { startDate = null, endDate = null, providerId } = scope ?? {};
  // Changes of the target explain the data of everybody.
  const isShown = ({ type, performerId }: HistoryItem) =>
    !providerId || isChartMarkerType(type) || idsEqual(performerId, providerId);
  const drawn = goals.flatMap(({ targets }) => targets.filter((target) => target.graphObservationCount > 0));
  const entries = drawn.map(async ({ targetId }): Promise<[string, readonly HistoryItem[]]> => {
    try {
      const items = await loadTargetHistoryItems(targetId, { activityReportScope: true });
      return [targetId, filterHistoryToRange(items, startDate, endDate).filter(isShown)];
    } catch (error) {
      log.error('loadChartHistory failed', { targetId }, error);
      return [targetId, NO_ITEMS];
    }
  });
  return new Map(await Promise.all(entries));
}
