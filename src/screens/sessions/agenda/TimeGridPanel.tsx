// A scrolling day of 24 hours with one column for each shown day. The panel in the middle of the pager is scrolled by the user
// and tells where it stands; those beside it follow.
import { memo, type RefObject, useEffect, useRef, useState } from 'react';
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  Platform,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import { HEADER_MAX_FONT_SCALE, IS_WEB_LAYOUT } from '../../../ground/theme/layoutConstants';
import { lightTheme } from '../../../ground/theme/themeTokens';
import { TIMELINE_HOUR_HEIGHT } from '../../../ground/theme/timelineGeometry';
import type { Session } from '../../../services/sessions/list/Session';
import { firstScrollHour, hourAbove, MORNING, sessionsOfDay } from './firstScrollHour';
import { TimeGridDayColumn, type TimeGridDayColumnProps } from './TimeGridDayColumn';
import { TimeGridColumnHeaders, TimeGridDayHeader } from './TimeGridHeader';
import { GUTTER_WIDTH } from './timeGridSizes';
import { clockLabel, MINUTES_PER_DAY } from './timelineMinutes';

export interface TimeGridPanelProps extends Omit<TimeGridDayColumnProps, 'day' | 'columnWidth'> {
  readonly visibleDays: readonly Date[];
  /** Decides where the panel opens. */
  readonly selectedDate: Date;
  readonly bottomPadding: number;
  readonly panelWidth: number;
  readonly scrollEnabled: boolean;
  /** Followed by a panel that doesn't tell its own position. */
  readonly initialScrollY: number;
  /** Only of the panel that the user scrolls. */
  readonly onScrollYChange?: (y: number) => void;
  readonly scrollToId?: string;
  readonly onScrollToIdConsumed?: () => void;
}

const HOURS = Array.from({ length: 25 }, (_, hour) => hour);
/** The label of the first hour stands across its line, below the floating header. */
const ROOM_FOR_LABEL = 12;
const ROOM_BELOW = 80;
const SCROLL_EVENT_INTERVAL_MS = Platform.OS === 'android' ? 50 : 16;

export const TimeGridPanel = memo(function TimeGridPanel(props: TimeGridPanelProps) {
  const { visibleDays, bottomPadding, panelWidth, scrollEnabled, onScrollYChange } = props;
  const panel = useRef<ScrollView>(null);
  const scrollY = useRef(0);
  /** As wide as the content: a scroll bar takes its room from that. */
  const [headerSize, setHeaderSize] = useState({ width: panelWidth, height: 0 });
  const [isHeaderOut, setIsHeaderOut] = useState(false);
  usePanelPosition(props, scrollY, (y, animated) => panel.current?.scrollTo({ y, animated }));

  const header =
    visibleDays.length > 1 ? (
      <TimeGridColumnHeaders days={visibleDays} />
    ) : (
      visibleDays[0] && <TimeGridDayHeader day={visibleDays[0]} />
    );
  const noteScroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const { y } = nativeEvent.contentOffset;
    scrollY.current = y;
    setIsHeaderOut(headerSize.height > 0 && y >= headerSize.height);
    onScrollYChange?.(y);
  };
  const columnWidth = (headerSize.width - GUTTER_WIDTH) / visibleDays.length;
  return (
    // A panel beside the shown one is out of the keyboard's reach.
    <View inert={onScrollYChange === undefined} style={{ width: panelWidth }}>
      <ScrollView
        ref={panel}
        scrollEnabled={scrollEnabled}
        showsVerticalScrollIndicator={IS_WEB_LAYOUT && onScrollYChange !== undefined}
        scrollEventThrottle={SCROLL_EVENT_INTERVAL_MS}
        onScroll={noteScroll}
        // Until then it may be as high as its content, and can't scroll.
        onLayout={() => panel.current?.scrollTo({ y: scrollY.current, animated: false })}
      >
        <View onLayout={({ nativeEvent }) => setHeaderSize(nativeEvent.layout)}>{header}</View>
        <View style={{ height: MINUTES_PER_DAY + bottomPadding + ROOM_BELOW }}>
          <HourLines />
          <View style={styles.columns}>
            {visibleDays.map((day) => (
              <TimeGridDayColumn
                key={day.getTime()}
                {...columnProps(props)}
                day={day}
                columnWidth={columnWidth}
              />
            ))}
          </View>
        </View>
      </ScrollView>
      {isHeaderOut ? (
        <View aria-hidden style={styles.floatingHeader}>
          <View style={{ width: headerSize.width }}>{header}</View>
        </View>
      ) : null}
    </View>
  );
});

const columnProps = (props: TimeGridPanelProps): Omit<TimeGridDayColumnProps, 'day' | 'columnWidth'> => ({
  sessions: props.sessions,
  compact: props.compact,
  nameMode: props.nameMode,
  onSessionPress: props.onSessionPress,
  onDragCreate: props.onDragCreate,
  onDragStart: props.onDragStart,
  onDragEnd: props.onDragEnd,
  onSeeMorePress: props.onSeeMorePress,
});

/** Opens the panel at a useful hour, brings a session into view that is asked for, and otherwise stays where it is. */
function usePanelPosition(
  props: TimeGridPanelProps,
  scrollY: RefObject<number>,
  scrollTo: (y: number, animated: boolean) => void,
): void {
  const { sessions, selectedDate, visibleDays, scrollEnabled, initialScrollY, onScrollYChange } = props;
  const { scrollToId, onScrollToIdConsumed } = props;
  const isPlaced = useRef(false);
  /** Where the panel opened on a day without sessions: they may still be on their way. */
  const guess = useRef<{ readonly day: Date; readonly y: number } | null>(null);
  const lastShownId = useRef<string | undefined>(undefined);
  const isFollower = onScrollYChange === undefined;

  // Every change of what it reads may bring the session; the guards keep it from acting twice.
  useEffect(() => {
    if (isFollower) return;
    const sought = findSession(sessions, selectedDate, scrollToId);
    const goTo = (hour: number, animated: boolean) => {
      const y = Math.max(0, hour * TIMELINE_HOUR_HEIGHT - ROOM_FOR_LABEL);
      scrollTo(y, animated);
      scrollY.current = y;
      onScrollYChange(y);
    };
    const correctGuess = () => {
      if (!guess.current) return;
      const { day, y } = guess.current;
      const isStillThere = day === selectedDate && Math.abs(scrollY.current - y) < 1;
      const hour = isStillThere ? firstScrollHour(sessions, selectedDate, visibleDays) : null;
      if (hour !== null) goTo(hour, false);
      if (hour !== null || !isStillThere) guess.current = null;
    };
    if (!isPlaced.current) {
      if (!scrollEnabled) return;
      isPlaced.current = true;
      const hour = sought ? hourAbove(sought) : firstScrollHour(sessions, selectedDate, visibleDays);
      goTo(hour ?? MORNING, false);
      if (hour === null) guess.current = { day: selectedDate, y: scrollY.current };
    } else if (sought && scrollToId !== lastShownId.current) {
      goTo(hourAbove(sought), true);
    } else {
      correctGuess();
      return;
    }
    if (!sought) return;
    lastShownId.current = scrollToId;
    onScrollToIdConsumed?.();
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: follows this value alone
  useEffect(() => {
    if (isFollower) scrollTo(initialScrollY, false);
  }, [isFollower, initialScrollY]);
}

const findSession = (sessions: readonly Session[], day: Date, id: string | undefined): Session | undefined =>
  id === undefined ? undefined : sessionsOfDay(sessions, day).find((session) => session.id === id);

const HourLines = memo(function HourLines() {
  return (
    <View aria-hidden style={styles.hours}>
      {HOURS.map((hour) => (
        <View key={hour} style={[styles.hour, { top: hour * TIMELINE_HOUR_HEIGHT }]}>
          <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.hourLabel}>
            {clockLabel(hour * 60)}
          </Text>
        </View>
      ))}
    </View>
  );
});

const styles = StyleSheet.create({
  columns: { position: 'absolute', top: 0, left: GUTTER_WIDTH, flexDirection: 'row' },
  floatingHeader: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    backgroundColor: lightTheme.surface,
    pointerEvents: 'none',
    boxShadow: '0px 1px 3px rgba(0, 0, 0, 0.12)',
  },
  hours: { ...StyleSheet.absoluteFillObject, pointerEvents: 'none' },
  hour: {
    position: 'absolute',
    left: 0,
    right: 0,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: lightTheme.separator,
  },
  hourLabel: {
    position: 'absolute',
    top: -7,
    width: GUTTER_WIDTH - 6,
    textAlign: 'right',
    fontSize: 10,
    lineHeight: 14,
    color: lightTheme.textTertiaryStronger,
    backgroundColor: lightTheme.background,
  },
});
