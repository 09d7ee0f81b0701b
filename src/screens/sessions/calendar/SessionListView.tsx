// The calendar of sessions: controls, notices, and one body for each view. It owns no data; its caller hands it the sessions of
// the shown period and is told of every wish for another one.
import { isToday } from 'date-fns';
import { useImperativeHandle, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { FloatingAddButton } from '../../../components/buttons/FloatingAddButton';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { useToday } from '../../../components/hooks/useToday';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { colors, spacing } from '../../../ground/theme/themeTokens';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import { CalendarBody } from './CalendarBody';
import { CalendarControls } from './CalendarControls';
import { CalendarNotices } from './CalendarNotices';
import { ContinueSessionBanner } from './ContinueSessionBanner';
import { calendarColorScheme, isMonthGridView } from './calendarScheme';
import type { SessionListViewProps } from './SessionListViewProps';
import { agendaSections, calendarDaysForView } from './sessionCalendar';
import { useAddSessionShortcut } from './useAddSessionShortcut';
import { useDayListScroller } from './useDayListScroller';
import { useIsPeriodLoaded } from './useIsPeriodLoaded';
import { useMonthGridDay } from './useMonthGridDay';
import { useSessionPress } from './useSessionPress';

/** Clear of the feedback button, which stands half on the tab bar. */
const BUTTON_BOTTOM = 24;
/**
 * Used in place of 24 while a session is in progress, which lifts the add button by 40.
 */
const BUTTON_BOTTOM_ABOVE_BANNER = 64;

/**
 * Derives the day sections once and shares them between the scroller, the loaded check and the
 * body. The children get all props by spreading, with the derived values written after the spread:
 * these must stay after it, or the caller's raw values would win over the defaults and the wrapped
 * handlers.
 */
export function SessionListView(props: SessionListViewProps) {
  useFeatureFlagRevision();
  // The headings and the way to today are drawn anew at midnight.
  useToday();
  const { sessions, viewMode, date, weekStartsOn, monthGrid = false, canAddSession = true } = props;
  const { isLoading, scrollToId, onScrollToIdConsumed, onAddSession, inProgressSession } = props;
  const isMonthGrid = isMonthGridView(viewMode, monthGrid);
  // The hook stands in the argument, so it runs on each render even when its answer is ignored for
  // a list. Moving it behind a condition would break the order of hooks.
  const scheme = calendarColorScheme(isMonthGrid, useAppColorScheme());
  const isDesktop = useIsDesktop();

  // The memo is more than a saving: the effects in useDayListScroller depend on the identity of
  // sections. A fresh array on every render would make them follow and nudge the list each time.
  const sections = useMemo(
    () => agendaSections(sessions, date, viewMode, weekStartsOn),
    [sessions, date, viewMode, weekStartsOn],
  );
  // The agenda counts as holding today whatever its date is. The other views look through their
  // days: a week starting on Monday with date on Wednesday the 15th checks the 13th to the 19th.
  const holdsToday =
    viewMode === 'agenda' || calendarDaysForView(date, viewMode, weekStartsOn).some((day) => isToday(day));
  // Another view or day gives another periodKey, which no longer equals the settled period, so a
  // month that holds today gets its footer room back until it has settled again.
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
  // This key takes the first day of the period, not the date itself: Tuesday and Thursday of one
  // week share a key here, though their periodKey above differs.
  const isPeriodLoaded = useIsPeriodLoaded(`${viewMode}-${sections[0]?.date}`, {
    isLoading,
    hasFailed: Boolean(props.error),
    isEmpty: sessions.length === 0,
  });
  const gridDay = useMonthGridDay({ isMonthGrid, date, sessions, scrollToId, onScrollToIdConsumed });

  // The handle is rebuilt when the selected day changes, so the caller reads a current
  // selectedGridDay from the ref. Outside the month grid it is null, even though gridDay still has
  // a day.
  useImperativeHandle(
    props.ref,
    () => ({
      clearScrollGate: () => scroller.clearScrollGate(),
      scrollToDate: (day) => scroller.scrollToDate(day),
      selectedGridDay: isMonthGrid ? gridDay.selectedDay : null,
    }),
    [scroller, isMonthGrid, gridDay.selectedDay],
  );

  // The gate is cleared before the caller hears of the wish, the same order SessionListHandle asks
  // of anyone going to today from outside.
  const goToToday = () => {
    scroller.clearScrollGate();
    props.onGoToToday();
  };
  // topDay is read when the button or key is pressed, not at render, so the new session goes to
  // the day the scroller then names. In the month grid the selected day is taken instead.
  const addSession = () => onAddSession?.(isMonthGrid ? gridDay.selectedDay : scroller.topDay);
  // Both the handler and the permission are needed. The shortcut and the floating button share
  // this value and split by layout: the key on desktop, the button elsewhere.
  const mayAdd = Boolean(onAddSession) && canAddSession;
  useAddSessionShortcut(mayAdd && isDesktop, addSession);
  // Wraps the caller's handler with the scroller; the body gets this one because it is passed
  // after the spread props.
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
