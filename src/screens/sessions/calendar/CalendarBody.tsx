// What the calendar shows: an error, the agenda, the month grid or the list of days. Sessions stay while others load.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { colors, spacing, type ThemePalette, typography } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import type { ColorScheme } from '../../../stores/useAppearanceStore';
import { AgendaView } from '../agenda/AgendaView';
import { MonthGrid } from '../monthGrid/MonthGrid';
import { DaySectionList } from './DaySectionList';
import type { SessionDay } from './layOutDays';
import type { SessionListViewProps } from './SessionListViewProps';
import type { DayListScrolling } from './useDayListScroller';

/**
 * The list view props come without their `ref` and `onSessionPress`. The press handler is declared
 * again below as a required one that gets the whole session.
 */
export interface CalendarBodyProps extends Omit<SessionListViewProps, 'ref' | 'onSessionPress'> {
  readonly isMonthGrid: boolean;
  readonly scheme: ColorScheme;
  /**
   * Only the day list reads these; the agenda and the month grid take the flat `sessions` instead.
   */
  readonly sections: readonly SessionDay[];
  /** The sessions are those of the shown days. */
  readonly isPeriodLoaded: boolean;
  readonly scrolling: DayListScrolling;
  readonly onSessionPress: (session: Session) => void;
  readonly selectedGridDay: string;
  readonly onSelectGridDay: (day: string) => void;
}

/**
 * The order of the checks decides what wins. An error replaces the body even when sessions are
 * there, the agenda comes before the large spinner, and only then is the choice between grid and
 * days made.
 */
export function CalendarBody(props: CalendarBodyProps) {
  const { error, isLoading, isPeriodLoaded, sessions, viewMode, isMonthGrid, scheme } = props;
  const theme = colors[scheme];
  // Going from a week with 5 sessions to one that is still loading gives `sessions.length` 5, so
  // this is false and the body stays. With nothing to keep it is true. Reloading a period that is
  // loaded but empty also gives false, so its empty days don't give way to a spinner.
  const isFirstLoad = isLoading && !isPeriodLoaded && sessions.length === 0;
  if (error)
    return <LoadError error={error} label={props.retryLabel} theme={theme} onRetry={props.onRefresh} />;
  // Stands before the check for the first load so that the agenda is mounted from the start. Were
  // it replaced by the spinner, it would be mounted anew afterwards and the position of its strip
  // would be lost.
  if (viewMode === 'agenda') {
    return (
      <View style={styles.fill}>
        <Agenda {...props} />
        {isFirstLoad ? <InlineLoading /> : null}
      </View>
    );
  }
  // Without this the grid or the list would appear with no sessions at all before the first ones
  // arrive.
  if (isFirstLoad) {
    return (
      <View testID="sessions-loading" style={styles.centred}>
        <Spinner size="large" color={theme.primary} />
        <Text style={[typography.body, { color: theme.textSecondary }]}>Loading sessions…</Text>
      </View>
    );
  }
  return isMonthGrid ? <Month {...props} /> : <Days {...props} />;
}

/** The strip of days may be moved away from the calendar's date, until that changes. */
function Agenda(props: CalendarBodyProps) {
  const { date, onDateChange, onCreateSession, canAddSession } = props;
  // The centre is kept together with the date for which it was chosen, so no effect is needed to
  // reset it. With the date on 11 March and the strip moved to the 18th, the pair is (18th, 11th)
  // and the 18th is shown. Once the date becomes the 12th, the pair no longer matches and the
  // strip centres on the 12th.
  const [weekWindow, setWeekWindow] = useState({ center: date, date });
  // Takes `date` from the current render. The later comparison is by identity, so another Date
  // object for the same moment also ends the move.
  const moveWeekWindow = (center: Date) => setWeekWindow({ center, date });
  return (
    <AgendaView
      sessions={props.sessions}
      selectedDate={date}
      onSelectDate={(day) => {
        // Centres the strip on the chosen day even when there is no `onDateChange` or the caller
        // keeps the old date.
        moveWeekWindow(day);
        onDateChange?.(day);
      }}
      weekWindowCenter={weekWindow.date === date ? weekWindow.center : date}
      onWeekWindowCenterChange={moveWeekWindow}
      onSessionPress={props.onSessionPress}
      onCreateSession={canAddSession ? onCreateSession : undefined}
      onSeeMorePress={props.onSeeMorePress}
      bottomPadding={props.bottomPadding ?? 0}
      weekStartsOn={props.weekStartsOn}
      nameMode={props.nameMode}
      scrollToId={props.scrollToId}
      onScrollToIdConsumed={props.onScrollToIdConsumed}
    />
  );
}

/**
 * Gives the grid the calendar's date as its month. The selected day is separate from it and held
 * by the caller, so choosing a day in the grid doesn't move the period.
 */
function Month(props: CalendarBodyProps) {
  const isDesktop = useIsDesktop();
  return (
    <MonthGrid
      sessions={props.sessions}
      month={props.date}
      weekStartsOn={props.weekStartsOn}
      selectedDay={props.selectedGridDay}
      onSelectDay={props.onSelectGridDay}
      onSessionPress={props.onSessionPress}
      isWide={isDesktop}
      isLoaded={props.isPeriodLoaded}
      isFiltered={props.isFiltered}
      bottomPadding={props.bottomPadding}
    />
  );
}

/**
 * The view mode is the key of the list, so going from week to month mounts a new one, without the
 * old floating heading or scroll position. Another date in the same view keeps the list. The
 * default for `nameMode` holds for this list only; the agenda passes on what it was given, even
 * undefined.
 */
function Days({ viewMode, sections, scrolling, nameMode = 'patient', ...props }: CalendarBodyProps) {
  return (
    <DaySectionList
      key={viewMode}
      sections={sections}
      isLoaded={props.isPeriodLoaded}
      isFiltered={props.isFiltered}
      scrolling={scrolling}
      hasFloatingHeadings={viewMode !== 'day'}
      nameMode={nameMode}
      bottomPadding={props.bottomPadding ?? 0}
      onSessionPress={props.onSessionPress}
    />
  );
}

interface LoadErrorProps {
  readonly error: string;
  /**
   * When given, it is both the visible text and the name for screen readers. Otherwise each has
   * its own fallback, as "Tap to retry" alone wouldn't say what is retried.
   */
  readonly label?: string;
  readonly theme: ThemePalette;
  readonly onRetry: () => void;
}

function LoadError({ error, label, theme, onRetry }: LoadErrorProps) {
  return (
    <View style={styles.centred}>
      <Text style={[typography.body, styles.message, { color: theme.errorTextStrong }]}>{error}</Text>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={label ?? 'Retry loading sessions'}
        onPress={onRetry}
        style={styles.retry}
      >
        <Text style={[typography.callout, { color: theme.primaryTextStrong }]}>
          {label ?? 'Tap to retry'}
        </Text>
      </Touchable>
    </View>
  );
}

/**
 * Lies over the lower edge of the agenda and lets touches through, so the days beneath can still
 * be used while sessions load.
 */
function InlineLoading() {
  const theme = colors.light;
  return (
    <View testID="sessions-loading-inline" style={[styles.inline, { backgroundColor: theme.surface }]}>
      <Spinner size="small" color={theme.primary} />
      <Text style={[typography.footnote, { color: theme.textSecondary }]}>Loading sessions…</Text>
    </View>
  );
}

/**
 * `fill` bounds the agenda and is the parent against which `inline` is positioned. `retry` keeps
 * the button at least 44 by 44, however short its label.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  centred: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, padding: spacing.lg },
  message: { maxWidth: 520, textAlign: 'center' },
  retry: { minWidth: 44, minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  inline: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    padding: spacing.smd,
    pointerEvents: 'none',
  },
});
