// A month as a grid of days, with the sessions of one chosen day: beside the grid where there is room, else below it.
import { format } from 'date-fns';
import { useMemo, useState } from 'react';
import { type LayoutChangeEvent, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { WeekDay } from '../../../components/pickers/MonthCalendar';
import { HEADER_MAX_FONT_SCALE, IS_WEB_LAYOUT } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import { groupSessionsByDay } from '../calendar/sessionCalendar';
import { MonthGridLegend } from './MonthGridLegend';
import { MonthGridPhoneCell } from './MonthGridPhoneCell';
import { MonthGridSelectedDay } from './MonthGridSelectedDay';
import { MonthGridWideCell } from './MonthGridWideCell';
import { leastWeekHeight, useCalendarFontScale, useMonthGridTheme } from './monthGridStyle';
import { type MonthDay, monthWeeks } from './monthWeeks';

export interface MonthGridProps {
  /** Also those of the days that complete the first and the last week. */
  readonly sessions: readonly Session[];
  /** Any day of the month. */
  readonly month: Date;
  readonly weekStartsOn: WeekDay;
  /** "yyyy-MM-dd" */
  readonly selectedDay: string;
  /**
   * Gets the key of the pressed day, which can lie outside the month, in the first or the last
   * week.
   */
  readonly onSelectDay: (day: string) => void;
  readonly onSessionPress: (session: Session) => void;
  readonly isWide: boolean;
  /** The sessions are those of this month. */
  readonly isLoaded?: boolean;
  /** Filters leave sessions of this month out. */
  readonly isFiltered?: boolean;
  /**
   * Goes below the day panel in the wide layout, and below the grid and the day list together in
   * the narrow one.
   */
  readonly bottomPadding?: number;
}

/**
 * The props with what MonthGrid derives from them, so that both layouts work on the same weeks and
 * sessions.
 */
interface MonthGridData extends MonthGridProps {
  readonly weeks: readonly (readonly MonthDay[])[];
  /**
   * Looked up by the key of a MonthDay. A day may have no entry, so each reader supplies an empty
   * list.
   */
  readonly byDay: ReadonlyMap<string, readonly Session[]>;
  readonly selectedDate: Date;
}

/**
 * Added to bottomPadding in the narrow layout: a padding of 20 leaves 100 below the last card.
 */
const ROOM_BELOW = 80;
/**
 * One shared array, because a new one for each empty day would be a changed prop at each render
 * and undo the memo of the cells.
 */
const NO_SESSIONS: readonly Session[] = [];

/**
 * Derives the weeks, the sessions by day and the chosen date, then hands them to one of two
 * layouts. These are different components, so a change of isWide mounts the other one, with its
 * scroll position and measured height starting afresh.
 */
export function MonthGrid(props: MonthGridProps) {
  const { sessions, month, weekStartsOn, selectedDay } = props;
  // The month is compared by reference: a new Date object for the same month computes the weeks
  // again and gives the cells new day objects.
  const weeks = useMemo(() => monthWeeks(month, weekStartsOn), [month, weekStartsOn]);
  // Kept while sessions is the same array, so choosing another day does not regroup, and the lists
  // that the cells receive stay the same objects.
  const byDay = useMemo(() => groupSessionsByDay(sessions), [sessions]);
  // Finds the Date of the chosen key among the shown days, which saves parsing the key. If it is
  // not among them, month stands in, so the heading has a date in any case.
  const selectedDate = weeks.flat().find(({ key }) => key === selectedDay)?.date ?? month;
  // Stands after the spread to replace the handler from the props. The cells get it as a prop, and
  // a handler with a new identity at each render would make memoised cells draw again.
  const data = { ...props, onSelectDay: useEventCallback(props.onSelectDay), weeks, byDay, selectedDate };
  return props.isWide ? <WideMonthGrid {...data} /> : <PhoneMonthGrid {...data} />;
}

/**
 * The weeks and the day panel scroll separately, while the weekday names and the legend stay in
 * place. The legend gets the sessions of the shown days, gathered through the weeks, so a session
 * outside them adds no entry.
 */
function WideMonthGrid(props: MonthGridData) {
  const { weeks, byDay, selectedDay, onSelectDay } = props;
  const { palette } = useMonthGridTheme();
  // The laid-out height of the first week, passed to the cells of all weeks, since the weeks share
  // the room evenly. It is 0 until the first layout has been reported.
  const [rowHeight, setRowHeight] = useState(0);
  // The weeks stretch to fill the room but do not go below this. If it were 100, five weeks would
  // need 500, and in a lower view they would scroll.
  const minHeight = leastWeekHeight(useCalendarFontScale());
  // Holds the colour alone. The widths come from lineAbove and lineBefore, which start at index 1
  // so that no line doubles the outer border.
  const line = { borderColor: palette.separator };
  return (
    <View testID="month-grid" style={styles.wide}>
      <View style={styles.wideGrid}>
        <WeekdayHeader week={weeks[0]} isWide />
        <ScrollView
          showsVerticalScrollIndicator={IS_WEB_LAYOUT}
          style={[styles.weeks, line]}
          contentContainerStyle={styles.weeksContent}
        >
          {weeks.map((week, index) => (
            <View
              key={week[0]?.key}
              testID="month-grid-week"
              onLayout={
                index === 0
                  ? ({ nativeEvent }: LayoutChangeEvent) => setRowHeight(nativeEvent.layout.height)
                  : undefined
              }
              style={[styles.wideWeek, { minHeight }, index > 0 && [styles.lineAbove, line]]}
            >
              {week.map((day, dayIndex) => (
                <View key={day.key} style={[styles.wideDay, dayIndex > 0 && [styles.lineBefore, line]]}>
                  <MonthGridWideCell
                    day={day}
                    sessions={byDay.get(day.key) ?? NO_SESSIONS}
                    isSelected={day.key === selectedDay}
                    height={rowHeight}
                    onSelect={onSelectDay}
                  />
                </View>
              ))}
            </View>
          ))}
        </ScrollView>
        <MonthGridLegend sessions={weeks.flat().flatMap(({ key }) => byDay.get(key) ?? [])} />
      </View>
      <ScrollView
        testID="month-grid-day-panel"
        showsVerticalScrollIndicator={IS_WEB_LAYOUT}
        style={styles.panel}
        contentContainerStyle={{ paddingBottom: props.bottomPadding ?? 0 }}
      >
        <SelectedDay {...props} />
      </ScrollView>
    </View>
  );
}

/**
 * Grid and day list share one ScrollView and move together. No height is measured here, as the
 * phone cell works out its own from the font scale.
 */
function PhoneMonthGrid(props: MonthGridData) {
  const { weeks, byDay, selectedDay, onSelectDay, bottomPadding = 0 } = props;
  const { palette } = useMonthGridTheme();
  return (
    <ScrollView
      testID="month-grid"
      showsVerticalScrollIndicator={IS_WEB_LAYOUT}
      contentContainerStyle={{ paddingBottom: bottomPadding + ROOM_BELOW }}
    >
      <View style={[styles.phoneGrid, { backgroundColor: palette.surface }]}>
        <WeekdayHeader week={weeks[0]} />
        {weeks.map((week) => (
          <View key={week[0]?.key} testID="month-grid-week" style={styles.phoneWeek}>
            {week.map((day) => (
              <MonthGridPhoneCell
                key={day.key}
                day={day}
                sessions={byDay.get(day.key) ?? NO_SESSIONS}
                isSelected={day.key === selectedDay}
                onSelect={onSelectDay}
              />
            ))}
          </View>
        ))}
      </View>
      <View testID="month-grid-day-list">
        <SelectedDay {...props} />
      </View>
    </ScrollView>
  );
}

/**
 * Serves both layouts. A caller that leaves isLoaded out counts as loaded.
 */
function SelectedDay({ selectedDay, selectedDate, byDay, isLoaded = true, ...props }: MonthGridData) {
  // Sessions at hand are enough to call the day loaded: with two of them the count shows even
  // while isLoaded is false, but with none the day is not reported as empty too early.
  const sessions = byDay.get(selectedDay) ?? NO_SESSIONS;
  return (
    <MonthGridSelectedDay
      date={selectedDate}
      sessions={sessions}
      isLoaded={isLoaded || sessions.length > 0}
      isFiltered={props.isFiltered}
      onSessionPress={props.onSessionPress}
      hasCardBorders={props.isWide}
    />
  );
}

interface WeekdayHeaderProps {
  /**
   * Undefined when there are no weeks; the header is then an empty row.
   */
  readonly week: readonly MonthDay[] | undefined;
  readonly isWide?: boolean;
}

/**
 * Reads the weekday names off the dates of the first week, so they follow weekStartsOn without a
 * calculation of their own. A Monday gives "MON" in the wide layout and "M" in the narrow one.
 */
function WeekdayHeader({ week = [], isWide = false }: WeekdayHeaderProps) {
  const { palette } = useMonthGridTheme();
  return (
    <View style={styles.weekdays}>
      {week.map(({ key, date }) => (
        <Text
          key={key}
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[styles.weekday, { color: palette.textSecondary }, isWide && styles.wideWeekday]}
        >
          {isWide ? format(date, 'EEE').toUpperCase() : format(date, 'EEEEE')}
        </Text>
      ))}
    </View>
  );
}

/**
 * The flexGrow of weeksContent makes the content at least as tall as its view, which gives the
 * weeks room to share. The panel takes 30% of the row within its limits: 300 of 1000, but 260 of
 * 800, where 30% would be 240.
 */
const styles = StyleSheet.create({
  wide: { flex: 1, flexDirection: 'row', gap: spacing.md, padding: spacing.md },
  wideGrid: { flex: 1, minWidth: 0 },
  weeks: { flex: 1, borderWidth: StyleSheet.hairlineWidth, borderRadius: 12 },
  weeksContent: { flexGrow: 1 },
  wideWeek: { flex: 1, flexDirection: 'row' },
  wideDay: { flex: 1, minWidth: 0 },
  lineAbove: { borderTopWidth: StyleSheet.hairlineWidth },
  lineBefore: { borderLeftWidth: StyleSheet.hairlineWidth },
  panel: { flexGrow: 0, flexShrink: 0, flexBasis: '30%', minWidth: 260, maxWidth: 360 },
  phoneGrid: { paddingHorizontal: spacing.sm, paddingBottom: spacing.sm },
  phoneWeek: { flexDirection: 'row' },
  weekdays: { flexDirection: 'row', paddingVertical: 6 },
  weekday: { ...typography.caption2, flex: 1, fontWeight: '600', textAlign: 'center' },
  wideWeekday: { paddingLeft: 6, textAlign: 'left' },
});
