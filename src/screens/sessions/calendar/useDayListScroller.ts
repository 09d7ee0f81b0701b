// Tells a day list's scroller what is shown, and has it follow every change of the data.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { DayListScroller, type ShownDays } from './DayListScroller';

export interface DayListScrolling {
  readonly scroller: DayListScroller;
  /** A month opens with room below it, so that its last days can scroll to the top as well. */
  readonly hasFooterSpacer: boolean;
  /** To be called when rows have got another height. */
  readonly noteNewHeights: () => void;
}

export interface DayListScrollingOptions extends ShownDays {
  readonly scrollToId?: string;
  readonly onScrollToIdConsumed?: () => void;
}

export function useDayListScroller(options: DayListScrollingOptions): DayListScrolling {
  const { periodKey, viewMode, sections, isListShown, holdsToday, isLoading, scrollToId } = options;
  const [scroller] = useState(() => new DayListScroller());
  const [settledPeriod, setSettledPeriod] = useState<string | null>(null);
  const [heightsRevision, setHeightsRevision] = useState(0);

  useLayoutEffect(() => {
    scroller.show({ periodKey, viewMode, sections, isListShown, holdsToday, isLoading });
  }, [scroller, periodKey, viewMode, sections, isListShown, holdsToday, isLoading]);

  // The order counts: a day or a session asked for keeps the list from going to today.
  // biome-ignore lint/correctness/useExhaustiveDependencies: new sections and another view may hold the day
  useEffect(() => scroller.followDay(), [scroller, sections, viewMode, isListShown, isLoading]);

  const noteShown = useEventCallback(() => {
    setSettledPeriod(periodKey);
    options.onScrollToIdConsumed?.();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: new sections may hold the session
  useEffect(
    () => (scrollToId ? scroller.followSession(scrollToId, noteShown) : undefined),
    [scroller, scrollToId, noteShown, sections, isListShown],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: new rows move today's
  useEffect(
    () => (scrollToId ? undefined : scroller.followToday(() => setSettledPeriod(periodKey))),
    [scroller, scrollToId, isLoading, sections, periodKey, holdsToday, isListShown, heightsRevision],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: after new rows
  useEffect(() => scroller.nudge(), [scroller, sections]);

  const comeBack = useEventCallback(() => {
    if (!scrollToId) scroller.comeBack();
  });
  useFocusEffect(
    useCallback(() => {
      comeBack();
      return () => scroller.leave();
    }, [scroller, comeBack]),
  );

  return {
    scroller,
    hasFooterSpacer: viewMode === 'month' && holdsToday && settledPeriod !== periodKey,
    noteNewHeights: useCallback(() => setHeightsRevision((revision) => revision + 1), []),
  };
}
