// The days of a period one below the other, each with its sessions. All rows are there at once, so that the list can scroll
// to any of them; the engine leaves out those that are out of sight.
import { memo, useCallback, useEffect, useRef, useState } from 'react';
import {
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { IS_WEB_LAYOUT } from '../../../ground/theme/layoutConstants';
import type { Session } from '../../../services/sessions/list/Session';
import { EmptyDayCard, SessionDaySectionHeader } from './dayRows';
import { EMPTY_ROW_HEIGHT, rowKey, SESSION_ROW_HEIGHT, type SessionDay } from './layOutDays';
import { SessionCard } from './SessionCard';
import { EMPTY_DAY } from './sessionCalendar';
import type { NameMode } from './sessionDisplayName';
import type { DayListScrolling } from './useDayListScroller';
import { useUserScroll } from './useUserScroll';

export interface DaySectionListProps {
  readonly sections: readonly SessionDay[];
  /** Otherwise a day without sessions may have some. */
  readonly isLoaded: boolean;
  readonly isFiltered?: boolean;
  readonly scrolling: DayListScrolling;
  /**
   * Must agree with the scroller, which names a floating heading in the week and month views only.
   */
  readonly hasFloatingHeadings: boolean;
  readonly nameMode: NameMode;
  readonly bottomPadding: number;
  readonly onSessionPress: (session: Session) => void;
}

const SCROLL_EVENT_INTERVAL_MS = 16;
/**
 * Added under the last row on top of the caller's `bottomPadding`.
 */
const ROOM_BELOW = 80;

/**
 * Control runs in a circle. Rows report their heights to the scroller, the scroller moves the list
 * through the view attached here, and each scroll event goes back to it and returns the day whose
 * heading floats. That day is the only thing about scrolling kept as state, so events that give
 * the same day again cause no new rendering of the rows.
 */
export function DaySectionList(props: DaySectionListProps) {
  const { sections, isLoaded, isFiltered, scrolling, nameMode, onSessionPress } = props;
  const { scroller, hasFooterSpacer } = scrolling;
  const list = useRef<ScrollView>(null);
  const [stuckDate, setStuckDate] = useState<string | null>(null);
  const measure = useMeasuredRows(scrolling);
  const { height } = useWindowDimensions();

  // The ref is read at the moment of each scroll, so the scroller can't hold on to an old list.
  // Detaching matters because its timers may still fire after the list is gone; they then find no
  // view and do nothing.
  useEffect(() => {
    scroller.attach({ scrollTo: (y, animated) => list.current?.scrollTo({ y, animated }) });
    return () => scroller.attach(null);
  }, [scroller]);
  useUserScroll(list, () => scroller.noteUserScroll());

  // Headings and rows are put into one flat array because `stickyHeaderIndices` counts the direct
  // children of the scroll view. A wrapper around each day would make the indexes wrong.
  const rows = sections.flatMap(({ date, data }) => {
    const heading = <SessionDaySectionHeader key={date} date={date} stuckDate={stuckDate} />;
    const sessions = data.map((row) => (
      <DayRow
        key={rowKey(date, row)}
        date={date}
        row={row}
        isLoaded={isLoaded}
        isFiltered={isFiltered}
        nameMode={nameMode}
        onPress={onSessionPress}
        onMeasured={measure}
      />
    ));
    return [heading, ...sessions];
  });
  // The footer spacer adds a whole window height, so that even the last day can be scrolled up to
  // the top.
  return (
    <ScrollView
      ref={list}
      dataSet={EDGE_TO_EDGE}
      showsVerticalScrollIndicator={IS_WEB_LAYOUT}
      scrollEventThrottle={SCROLL_EVENT_INTERVAL_MS}
      stickyHeaderIndices={props.hasFloatingHeadings ? headingIndexes(sections) : undefined}
      contentContainerStyle={{
        paddingBottom: props.bottomPadding + ROOM_BELOW + (hasFooterSpacer ? height : 0),
      }}
      onScroll={({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) =>
        setStuckDate(scroller.noteScroll(nativeEvent.contentOffset.y))
      }
    >
      {rows}
    </ScrollView>
  );
}

/** Among all rows of the list. */
function headingIndexes(sections: readonly SessionDay[]): number[] {
  // Each day takes one place for its heading and one for each row. Days with 2, 1 and 1 rows have
  // their headings at 0, 3 and 5. This has to follow the order in which the list builds its rows.
  let next = 0;
  return sections.map(({ data }) => {
    const index = next;
    next += 1 + data.length;
    return index;
  });
}

/** Passes on that rows have another height than thought, once for all rows of an animation frame. */
function useMeasuredRows({ scroller, noteNewHeights }: DayListScrolling) {
  const frame = useRef<number | null>(null);
  // Cancels a frame still waiting on unmount, so no new heights are announced for a list that is
  // gone.
  useEffect(
    () => () => {
      if (frame.current !== null) cancelAnimationFrame(frame.current);
    },
    [],
  );
  // Keeps the same function between renders; a new one each time would defeat the memo of every
  // row.
  return useCallback(
    (key: string, height: number) => {
      // Heights that hardly differ end here, which also keeps measuring and rendering from setting
      // each other off endlessly.
      if (!scroller.measure(key, height)) return;
      // While a frame is waiting, `??=` leaves it alone: 30 rows laid out together store 30
      // heights but announce them once.
      frame.current ??= requestAnimationFrame(() => {
        // Cleared before the announcement, so that heights changed by it can ask for a frame of
        // their own.
        frame.current = null;
        noteNewHeights();
      });
    },
    [scroller, noteNewHeights],
  );
}

interface DayRowProps extends Pick<DaySectionListProps, 'isLoaded' | 'isFiltered'> {
  readonly date: string;
  readonly row: Session | typeof EMPTY_DAY;
  readonly nameMode: NameMode;
  readonly onPress: (session: Session) => void;
  readonly onMeasured: (key: string, height: number) => void;
}

/**
 * A change of the floating heading renders the whole list. Thanks to the memo, rows with the same
 * session object and handlers are skipped, which only works while the caller passes a stable
 * `onSessionPress`.
 */
const DayRow = memo(function DayRow(props: DayRowProps) {
  const { date, row, isLoaded, isFiltered, nameMode, onPress, onMeasured } = props;
  // Reports under the same key that the row has in the list, so a height stays with its session
  // when other rows come or go.
  const report = ({ nativeEvent }: LayoutChangeEvent) =>
    onMeasured(rowKey(date, row), nativeEvent.layout.height);
  return (
    <View onLayout={report} style={row === EMPTY_DAY ? styles.emptyRow : styles.sessionRow}>
      {row === EMPTY_DAY ? (
        <EmptyDayCard isLoaded={isLoaded} isFiltered={isFiltered} />
      ) : (
        <SessionCard session={row} nameMode={nameMode} onPress={() => onPress(row)} />
      )}
    </View>
  );
});

/** Out of sight a row has the height that it had, or the one that it will probably have. */
const outOfSight = (height: number) =>
  ({ contentVisibility: 'auto', containIntrinsicHeight: `auto ${height}px` }) as object;

/**
 * `auto` has the browser use the height it last rendered and the constant only before that.
 * Without a height, rows out of sight would collapse and the offsets the scroller aims at would be
 * wrong. The cast is needed because React Native's style types don't know these CSS properties.
 */
const styles = StyleSheet.create({
  sessionRow: outOfSight(SESSION_ROW_HEIGHT),
  emptyRow: outOfSight(EMPTY_ROW_HEIGHT),
});
