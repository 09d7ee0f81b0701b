// The agenda: a strip of days, how many of them to show, and their time grid, which pages sideways. The date and everything that
// a press leads to belong to the host.
import { useMemo, useRef, useState } from 'react';
import { Animated, type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useContentWidth } from '../../../components/page/layoutHooks';
import type { WeekDay } from '../../../components/pickers/MonthCalendar';
import type { Session } from '../../../services/sessions/list/Session';
import { formatDateKey } from '../../../shared/time/calendarDates';
import type { NameMode } from '../calendar/sessionDisplayName';
import { AgendaSpanSelector } from './AgendaSpanSelector';
import { AgendaWeekStrip } from './AgendaWeekStrip';
import { type AgendaSpan, daysForSpan, stepSpan } from './agendaSpans';
import { SwipeHint } from './SwipeHint';
import { TimeGridPanel } from './TimeGridPanel';
import { clockText } from './timelineMinutes';
import { useAgendaPager } from './useAgendaPager';

export interface AgendaViewProps {
  /** Also those of the periods beside the shown one. */
  readonly sessions: readonly Session[];
  /**
   * The agenda keeps no copy: a swipe or a press reports a new date, and the panels change when
   * the host passes it back here.
   */
  readonly selectedDate: Date;
  readonly onSelectDate: (date: Date) => void;
  readonly onSessionPress: (session: Session) => void;
  /** A day "yyyy-MM-dd" and two local times "yyyy-MM-ddTHH:mm:00"; the end of the day is "24:00". */
  readonly onCreateSession?: (day: string, startTime: string, endTime: string) => void;
  readonly bottomPadding: number;
  /** The middle of the strip of days. */
  readonly weekWindowCenter: Date;
  readonly onWeekWindowCenterChange: (date: Date) => void;
  readonly onSeeMorePress?: (day: Date) => void;
  readonly weekStartsOn?: WeekDay;
  readonly nameMode?: NameMode;
  readonly scrollToId?: string;
  readonly onScrollToIdConsumed?: () => void;
}

/**
 * From this many visible days on, the panels are told to draw compactly.
 */
const COMPACT_FROM_DAYS = 5;
/**
 * Steps from the selected period. They are the keys of the panels too, so after a swipe the three
 * panels stay in place and get new days instead of being built anew.
 */
const PAGES = [-1, 0, 1] as const;

export function AgendaView(props: AgendaViewProps) {
  const { selectedDate, onSelectDate, onWeekWindowCenterChange, onSeeMorePress, weekStartsOn } = props;
  const [span, setSpan] = useState<AgendaSpan>('1day');
  // While a new session is being drawn, both the sideways paging and the scrolling of the middle
  // panel are off, as they would compete for the same finger.
  const [isCreating, setIsCreating] = useState(false);
  const [hasSwiped, setHasSwiped] = useState(false);
  const { panelWidth, measure } = usePanelWidth();
  /** Where the panel in the middle stands, and where those beside it were last put. */
  const scrollY = useRef(0);
  // State, because the panels at the sides must be drawn again with it. The middle one's position
  // is in a ref instead, so that scrolling doesn't draw the whole agenda each time.
  const [sideScrollY, setSideScrollY] = useState(0);

  const { offset, panHandlers, ignoresPress } = useAgendaPager({
    panelWidth,
    isEnabled: !isCreating,
    // The neighbours get the middle panel's scroll position before they come into view, so that
    // the same hours slide in. The flag for the hint is never taken back.
    onSwipeStart() {
      setHasSwiped(true);
      setSideScrollY(scrollY.current);
    },
    // The date goes to the host both as the selection and as the middle of the strip, so that the
    // strip follows the page. The neighbours, which now stand for other periods, are given the
    // current scroll position again.
    onPage(direction) {
      const date = stepSpan(span, selectedDate, direction);
      onSelectDate(date);
      onWeekWindowCenterChange(date);
      setSideScrollY(scrollY.current);
    },
  });
  // Turns minutes of the day into local times on that day: 540 to 600 ends in "T09:00:00" and
  // "T10:00:00". An end at minute 1440 keeps the key of the same day and becomes "T24:00:00".
  const create = useEventCallback((day: Date, startMin: number, endMin: number) => {
    setIsCreating(false);
    const key = formatDateKey(day);
    props.onCreateSession?.(key, `${key}T${clockText(startMin)}:00`, `${key}T${clockText(endMin)}:00`);
  });
  // A press that the pager wants ignored does nothing. If the host has no handler of its own, the
  // day is selected and shown alone.
  const seeMore = useEventCallback((day: Date) => {
    if (ignoresPress()) return;
    if (onSeeMorePress) {
      onSeeMorePress(day);
    } else {
      onSelectDate(day);
      setSpan('1day');
    }
  });
  const panelProps = {
    sessions: props.sessions,
    panelWidth,
    bottomPadding: props.bottomPadding,
    nameMode: props.nameMode ?? 'patient',
    initialScrollY: sideScrollY,
    onSessionPress: useEventCallback((session: Session) => {
      if (!ignoresPress()) props.onSessionPress(session);
    }),
    onSeeMorePress: seeMore,
    onDragCreate: props.onCreateSession && create,
    onDragStart: useEventCallback(() => setIsCreating(true)),
    onDragEnd: useEventCallback(() => setIsCreating(false)),
  };
  // For the middle panel alone: were the neighbours to report their scrolling too, they would
  // overwrite the position that they are meant to copy.
  const middleProps = {
    onScrollYChange: useEventCallback((y: number) => {
      scrollY.current = y;
    }),
    scrollToId: props.scrollToId,
    onScrollToIdConsumed: useEventCallback(() => props.onScrollToIdConsumed?.()),
  };
  // Keeps the same arrays of days until the span, the date or the first day of the week changes.
  // Dates are compared as objects here, so a new Date for the same day computes the pages again.
  const pages = useMemo(
    () =>
      PAGES.map((page) => {
        const date = page === 0 ? selectedDate : stepSpan(span, selectedDate, page);
        return { page, date, days: daysForSpan(span, date, weekStartsOn) };
      }),
    [span, selectedDate, weekStartsOn],
  );
  return (
    <View testID="agenda-container" style={styles.fill} onLayout={measure}>
      <AgendaWeekStrip
        selectedDate={selectedDate}
        onSelectDate={onSelectDate}
        windowCenter={props.weekWindowCenter}
        onWindowCenterChange={onWeekWindowCenterChange}
        stripWidth={panelWidth}
      />
      <AgendaSpanSelector value={span} onChange={setSpan} />
      <View style={styles.pager} {...panHandlers}>
        <Animated.View
          testID="agenda-pager-row"
          style={[styles.row, { width: 3 * panelWidth, transform: [{ translateX: offset }] }]}
        >
          {pages.map(({ page, date, days }) => (
            <TimeGridPanel
              key={page}
              {...panelProps}
              {...(page === 0 && middleProps)}
              visibleDays={days}
              selectedDate={date}
              compact={days.length >= COMPACT_FROM_DAYS}
              scrollEnabled={page === 0 && !isCreating}
            />
          ))}
        </Animated.View>
        <SwipeHint isDismissed={hasSwiped} />
      </View>
    </View>
  );
}

/** Until the view is measured, the width that it should have. */
function usePanelWidth() {
  const contentWidth = useContentWidth();
  // Null means not measured yet. A measured width of 0 is kept by the ?? below, and
  // AgendaWeekStrip relies on it to notice that it is hidden.
  const [measured, setMeasured] = useState<number | null>(null);
  return {
    panelWidth: measured ?? contentWidth,
    measure: ({ nativeEvent }: LayoutChangeEvent) => setMeasured(nativeEvent.layout.width),
  };
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  pager: { flex: 1, overflow: 'hidden' },
  row: { flex: 1, flexDirection: 'row' },
});
