// The calendar of sessions: controls, notices, and one body for each view. It owns no data; its caller hands it the sessions of
// the shown period and is told of every wish for another one.
import { isToday } from 'date-fns';
import { type ReactNode, type Ref, useImperativeHandle, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { FloatingAddButton } from '../../../components/buttons/FloatingAddButton';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { useToday } from '../../../components/hooks/useToday';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import type { WeekDay } from '../../../components/pickers/MonthCalendar';
import { colors, spacing } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import { formatDateKey } from '../../../shared/time/calendarDates';
import type { SessionsMonthBody, SessionsViewMode } from '../../../stores/sessions/SessionsState';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import { CalendarBody } from './CalendarBody';
import { CalendarControls } from './CalendarControls';
import { CalendarNotices } from './CalendarNotices';
import { ContinueSessionBanner } from './ContinueSessionBanner';
import { calendarColorScheme, isMonthGridView } from './calendarScheme';
import { agendaSections, calendarDaysForView } from './sessionCalendar';
import type { NameMode } from './sessionDisplayName';
import { useAddSessionShortcut } from './useAddSessionShortcut';
import { useDayListScroller } from './useDayListScroller';
import { useIsPeriodLoaded } from './useIsPeriodLoaded';
import { useMonthGridDay } from './useMonthGridDay';
import { useSessionPress } from './useSessionPress';

/** Days are texts "yyyy-MM-dd", times local texts "yyyy-MM-ddTHH:mm:00". */
export interface SessionListViewProps {
  readonly ref?: Ref<SessionListHandle>;
  /** Of the loaded range, filtered. */
  readonly sessions: readonly Session[];
  readonly isLoading: boolean;
  /** Shown in place of any body. */
  readonly error: string | null;
  readonly viewMode: SessionsViewMode;
  /** Lies in the shown period. */
  readonly date: Date;
  readonly weekStartsOn: WeekDay;
  readonly onViewModeChange: (mode: SessionsViewMode) => void;
  readonly onGoToPrevious: () => void;
  readonly onGoToNext: () => void;
  readonly onGoToToday: () => void;
  /** The caller shows the switches and the steps itself. */
  readonly hideControlsBar?: boolean;
  /** Of the button below an error. */
  readonly onRefresh: () => void;
  readonly retryLabel?: string;
  readonly unsyncedNotice?: string | null;
  readonly unsyncedNoticeAction?: ReactNode;
  /** `returnTargetId`: set when the session was the one last brought into view by `scrollToId`. */
  readonly onSessionPress: (session: Session, returnTargetId?: string) => void;
  readonly onAddSession?: (day: string) => void;
  readonly canAddSession?: boolean;
  readonly addSessionBlockedReason?: string | null;
  readonly onCreateSession?: (day: string, startTime: string, endTime: string) => void;
  readonly onSeeMorePress?: (day: Date) => void;
  readonly onDateChange?: (day: Date) => void;
  /** A month may be shown as a grid. */
  readonly monthGrid?: boolean;
  readonly monthBody?: SessionsMonthBody;
  readonly onMonthBodyChange?: (body: SessionsMonthBody) => void;
  readonly nameMode?: NameMode;
  readonly bottomPadding?: number;
  readonly showTodayShortcut?: boolean;
  readonly inProgressSession?: Session | null;
  readonly onContinueSession?: (sessionId: string) => void;
  /** Brought into view once, as soon as it is there. */
  readonly scrollToId?: string;
  readonly onScrollToIdConsumed?: () => void;
  readonly testID?: string;
}

export interface SessionListHandle {
  /** To be called before going to today: the list then scrolls there again. */
  clearScrollGate(): void;
  /** To be called before the date changes to that day. */
  scrollToDate(day: string): void;
  /** Null unless the month grid is shown. */
  readonly selectedGridDay: string | null;
}

/** Clear of the feedback button, which stands half on the tab bar. */
const BUTTON_BOTTOM = 24;
const BUTTON_BOTTOM_ABOVE_BANNER = 64;

export function SessionListView(props: SessionListViewProps) {
  useFeatureFlagRevision();
  // The headings and the way to today are drawn anew at midnight.
  useToday();
  const { sessions, viewMode, date, weekStartsOn, monthGrid = false, canAddSession = true } = props;
  const { isLoading, scrollToId, onScrollToIdConsumed, onAddSession, inProgressSession } = props;
  const isMonthGrid = isMonthGridView(viewMode, monthGrid);
  const scheme = calendarColorScheme(isMonthGrid, useAppColorScheme());
  const isDesktop = useIsDesktop();

  const sections = useMemo(
    () => agendaSections(sessions, date, viewMode, weekStartsOn),
    [sessions, date, viewMode, weekStartsOn],
  );
  const holdsToday =
    viewMode === 'agenda' || calendarDaysForView(date, viewMode, weekStartsOn).some((day) => isToday(day));
  const scrolling = useDayListScroller({
    periodKey: `${viewMode}-${formatDateKey(date)}`,
    viewMode,
    sections,
    isListShown: viewMode !== 'agenda' && !isMonthGrid,
    holdsToday,
    isLoading,
    scrollToId,
    onScrollToIdConsumed,
  });
  const { scroller } = scrolling;
  const isPeriodLoaded = useIsPeriodLoaded(`${viewMode}-${sections[0]?.date}`, {
    isLoading,
    hasFailed: Boolean(props.error),
    isEmpty: sessions.length === 0,
  });
  const gridDay = useMonthGridDay({ isMonthGrid, date, sessions, scrollToId, onScrollToIdConsumed });

  useImperativeHandle(
    props.ref,
    () => ({
      clearScrollGate: () => scroller.clearScrollGate(),
      scrollToDate: (day) => scroller.scrollToDate(day),
      selectedGridDay: isMonthGrid ? gridDay.selectedDay : null,
    }),
    [scroller, isMonthGrid, gridDay.selectedDay],
  );

  const goToToday = () => {
    scroller.clearScrollGate();
    props.onGoToToday();
  };
  const addSession = () => onAddSession?.(isMonthGrid ? gridDay.selectedDay : scroller.topDay);
  const mayAdd = Boolean(onAddSession) && canAddSession;
  useAddSessionShortcut(mayAdd && isDesktop, addSession);
  const pressSession = useSessionPress(scroller, props.onSessionPress);

  return (
    <View testID={props.testID} style={[styles.view, { backgroundColor: colors[scheme].background }]}>
      {props.hideControlsBar ? null : (
        <CalendarControls {...props} scheme={scheme} holdsToday={holdsToday} onGoToToday={goToToday} />
      )}
      <CalendarNotices {...props} canAddSession={canAddSession} theme={colors[scheme]} />
      <CalendarBody
        {...props}
        isMonthGrid={isMonthGrid}
        canAddSession={canAddSession}
        scheme={scheme}
        sections={sections}
        isPeriodLoaded={isPeriodLoaded}
        scrolling={scrolling}
        onSessionPress={pressSession}
        selectedGridDay={gridDay.selectedDay}
        onSelectGridDay={gridDay.selectDay}
      />
      {mayAdd && !isDesktop ? (
        <FloatingAddButton
          accessibilityLabel="Add session"
          bottom={inProgressSession ? BUTTON_BOTTOM_ABOVE_BANNER : BUTTON_BOTTOM}
          right={spacing.md}
          onPress={addSession}
        />
      ) : null}
      {inProgressSession && props.onContinueSession ? (
        <ContinueSessionBanner
          session={inProgressSession}
          theme={colors[scheme]}
          onPress={props.onContinueSession}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ view: { flex: 1 } });
