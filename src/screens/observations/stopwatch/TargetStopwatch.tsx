// The stopwatch of the open target, for the cards that time it. It lives above the tabs, so that an observation period
// ends in time whatever is being read; and its ticks redraw only what shows the time.
import { createContext, type ReactNode, useContext, useLayoutEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { hasWholeSecond, isAtLeastOneSecond, meetsMinimumSeconds } from '../../../shared/time/durations';
import { stopwatchCountKey, stopwatchKey } from '../../../shared/time/stopwatchFormat';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { type CollectionView, isBeforeSession } from '../frame/collectionView';
import { type DataCollectionStopwatch, useDataCollectionStopwatch } from './useDataCollectionStopwatch';
import { usePeriodCount } from './usePeriodCount';

export interface TargetStopwatch extends DataCollectionStopwatch {
  readonly isPaused: boolean;
  /** The last observation period has ended by itself. */
  readonly isPeriodOver: boolean;
  readonly stopAndRecord: () => void;
  /** Events of the observation period. */
  readonly periodCount: number;
  readonly countEvent: () => void;
  readonly startPeriod: () => void;
  readonly stopAndRecordPeriod: () => void;
}

const TargetStopwatchContext = createContext<TargetStopwatch | null>(null);

export function useTargetStopwatch(): TargetStopwatch {
  const stopwatch = useContext(TargetStopwatchContext);
  if (!stopwatch) throw new Error('useTargetStopwatch: there is no TargetStopwatchProvider above');
  return stopwatch;
}

export interface TargetStopwatchProviderProps {
  readonly view: CollectionView;
  readonly targetId: string;
  readonly children?: ReactNode;
}

export function TargetStopwatchProvider({ view, targetId, children }: TargetStopwatchProviderProps) {
  const { encounterAssignmentId, target, isOtherSessionLoaded } = view;
  // Once the session is over, what this screen still knows of a time must not be stored again.
  const isOver = !view.isInProgress && !isBeforeSession(view);
  const stopwatch = useDataCollectionStopwatch(
    isOver ? null : stopwatchKey(encounterAssignmentId, targetId),
    { encounterAssignmentId, targetId, targetName: target?.name },
  );
  const { isRunning, elapsedMs } = stopwatch;
  const {
    count: periodCount,
    isComplete: hasWholeCount,
    add,
    clear,
  } = usePeriodCount(isOver ? null : stopwatchCountKey(encounterAssignmentId, targetId));

  const stopAndRecord = () => {
    const elapsed = stopwatch.stop();
    if (isOtherSessionLoaded) return;
    const { addDurationObservation } = useDataCollectionStore.getState();
    if (hasWholeSecond(elapsed) && !addDurationObservation(targetId, elapsed)) return;
    stopwatch.reset();
  };
  const recordPeriod = (longestMs: number) => {
    const elapsed = Math.min(stopwatch.stop(), longestMs);
    if (isOtherSessionLoaded) return;
    const { addRateObservation } = useDataCollectionStore.getState();
    if (isAtLeastOneSecond(elapsed) && !addRateObservation(targetId, periodCount, elapsed)) return;
    clear();
    stopwatch.reset();
  };

  const isTimedInPeriods = target?.formOfMeasureDetail === 'rate_observation_period';
  const periodSeconds = (isTimedInPeriods && target.observationPeriodSeconds) || 0;
  const isTimeUp = isRunning && periodSeconds > 0 && meetsMinimumSeconds(elapsedMs, periodSeconds);
  const isEndDue = view.isLiveMode && isTimeUp && hasWholeCount;
  const [isPeriodOver, setPeriodOver] = useState(false);
  const endPeriod = useEventCallback(() => {
    setPeriodOver(true);
    // Nothing was counted after the end, however late it is noticed.
    recordPeriod(periodSeconds * 1000);
  });
  // At once: the next press must find the buttons that it hits, and not count into a period that is over.
  useLayoutEffect(() => {
    if (isEndDue) endPeriod();
  }, [isEndDue, endPeriod]);

  const value: TargetStopwatch = {
    ...stopwatch,
    isPaused: !isRunning && elapsedMs > 0,
    isPeriodOver,
    stopAndRecord,
    periodCount,
    countEvent: add,
    startPeriod: () => {
      setPeriodOver(false);
      clear();
      stopwatch.reset();
      stopwatch.start();
    },
    stopAndRecordPeriod: () => recordPeriod(Number.POSITIVE_INFINITY),
  };
  return <TargetStopwatchContext.Provider value={value}>{children}</TargetStopwatchContext.Provider>;
}
