// For a scrolled page whose lists may hold thousands of rows: the first of them are drawn at once, and more as the end of
// those comes near.
import { useState } from 'react';
import type { NativeScrollEvent, NativeSyntheticEvent, ScrollViewProps } from 'react-native';

const ROWS_AT_A_TIME = 100;
const SCROLL_EVENT_INTERVAL_MS = 50;

export interface RowsInReach {
  /** How many rows to draw. */
  readonly limit: number;
  /** For the page's `ScrollView`. */
  readonly scrollProps: Pick<ScrollViewProps, 'onScroll' | 'scrollEventThrottle'>;
}

/** A page that has been empty begins anew. */
export function useRowsInReach(count: number): RowsInReach {
  const [limit, setLimit] = useState(ROWS_AT_A_TIME);
  if (count === 0 && limit > ROWS_AT_A_TIME) setLimit(ROWS_AT_A_TIME);
  const onScroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
    const screensBelow = (contentSize.height - contentOffset.y) / layoutMeasurement.height - 1;
    if (limit < count && screensBelow < 2) setLimit(limit + ROWS_AT_A_TIME);
  };
  return { limit, scrollProps: { onScroll, scrollEventThrottle: SCROLL_EVENT_INTERVAL_MS } };
}
