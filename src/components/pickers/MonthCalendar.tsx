// A month as a grid of six weeks. One day takes the keyboard's focus; the arrow keys move between days, also into the
// months before and after.
import {
  addDays,
  addMonths,
  differenceInCalendarDays,
  format,
  isSameDay,
  isSameMonth,
  startOfDay,
  startOfMonth,
  startOfWeek,
} from 'date-fns';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LONG_DATE_FORMAT } from '../../config/constants';
import { spacing, type ThemePalette } from '../../ground/theme/themeTokens';
import { formatDateKey } from '../../shared/time/calendarDates';
import { Touchable } from '../buttons/Touchable';
import { Icon } from '../icons/Icon';

export type WeekDay = 0 | 1 | 2 | 3 | 4 | 5 | 6;

export interface MonthCalendarProps {
  /** The calendar opens on this day's month. */
  readonly displayedDate: Date;
  readonly selectedDate: Date | null;
  /**
   * Both bounds are inclusive and compare by day, so their time of day doesn't matter. A bound
   * left out leaves that side open.
   */
  readonly minimumDate?: Date;
  readonly maximumDate?: Date;
  /**
   * Counts from Sunday as 0, as date-fns does.
   */
  readonly weekStartsOn?: WeekDay;
  readonly theme: ThemePalette;
  /** Receives the local midnight of the pressed day. */
  readonly onDayPress: (day: Date) => void;
}

/**
 * Six weeks hold any month, since 31 days and at most 6 days before them make 37 of the 42 cells.
 * The grid also keeps its height from month to month.
 */
const WEEKS = 6;
const DAYS_PER_WEEK = 7;
const DAY_SIZE = 32;
/**
 * How many days each key moves the focus. Other keys have no entry here, and moveBetweenDays
 * leaves them alone.
 */
const ARROW_STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -DAYS_PER_WEEK,
  ArrowDown: DAYS_PER_WEEK,
};

/**
 * The shown month is the only state. The 42 days, the tab stop and the day cells are worked out
 * from it on each render, and both the month arrows and the arrow keys change it.
 */
export function MonthCalendar(props: MonthCalendarProps) {
  const { displayedDate, weekStartsOn = 0, theme } = props;
  // Read only on mount: a later displayedDate does not turn the calendar to another month.
  const [month, setMonth] = useState(() => startOfMonth(displayedDate));
  const firstDay = startOfWeek(month, { weekStartsOn });
  // May 2031 with weeks from Sunday gives April 27 to June 7. Calendar days are added rather than
  // 24 hours, so each stays at local midnight when the clocks change.
  const days = Array.from({ length: WEEKS * DAYS_PER_WEEK }, (_, index) => addDays(firstDay, index));
  const focusKey = focusableDayKey(days, month, props);
  const { grid, moveBetweenDays } = useDayFocus(days, setMonth, props);
  return (
    <View style={[styles.calendar, { backgroundColor: theme.surface }]}>
      <View dataSet={{ skipsFirstFocus: 'true' }} style={styles.monthRow}>
        <MonthArrow
          name="chevron-back"
          label="Previous month"
          theme={theme}
          onPress={() => setMonth(addMonths(month, -1))}
        />
        <Text aria-live="polite" style={[styles.monthTitle, { color: theme.text }]}>
          {format(month, 'MMMM yyyy')}
        </Text>
        <MonthArrow
          name="chevron-forward"
          label="Next month"
          theme={theme}
          onPress={() => setMonth(addMonths(month, 1))}
        />
      </View>
      <View aria-hidden style={styles.week}>
        {days.slice(0, DAYS_PER_WEEK).map((day) => (
          <Text key={day.getDay()} style={[styles.weekDay, { color: theme.textSecondary }]}>
            {format(day, 'EEE')}
          </Text>
        ))}
      </View>
      <View ref={grid} onKeyDown={moveBetweenDays}>
        {Array.from({ length: WEEKS }, (_, week) =>
          days.slice(week * DAYS_PER_WEEK, (week + 1) * DAYS_PER_WEEK),
        ).map((week) => (
          <View key={week[0]?.getTime()} style={styles.week}>
            {week.map((day) => (
              <CalendarDay
                key={day.getTime()}
                {...props}
                day={day}
                inMonth={isSameMonth(day, month)}
                isTabStop={formatDateKey(day) === focusKey}
              />
            ))}
          </View>
        ))}
      </View>
    </View>
  );
}

interface CalendarDayProps extends MonthCalendarProps {
  readonly day: Date;
  readonly inMonth: boolean;
  readonly isTabStop: boolean;
}

function CalendarDay({
  day,
  inMonth,
  isTabStop,
  theme,
  selectedDate,
  onDayPress,
  ...bounds
}: CalendarDayProps) {
  const key = formatDateKey(day);
  // Keys are compared instead of dates, so a selectedDate with a time of day still matches its
  // cell.
  const isSelected = selectedDate !== null && key === formatDateKey(selectedDate);
  const isToday = key === formatDateKey(new Date());
  const disabled = !isDayWithin(day, bounds.minimumDate, bounds.maximumDate);
  // The first case that holds wins: a selected day keeps its colour even when disabled, and today
  // looks disabled when it is out of bounds, though its border remains.
  const color = isSelected
    ? theme.surface
    : disabled || !inMonth
      ? theme.textTertiary
      : isToday
        ? theme.primaryTextStrong
        : theme.text;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={format(day, LONG_DATE_FORMAT)}
      accessibilityState={{ selected: isSelected, disabled }}
      aria-current={isToday ? 'date' : undefined}
      tabIndex={isTabStop ? 0 : -1}
      disabled={disabled}
      onPress={() => onDayPress(startOfDay(day))}
      style={styles.day}
    >
      <View
        style={[
          styles.dayMark,
          isSelected && { backgroundColor: theme.primaryFillStrong },
          isToday && !isSelected && { borderWidth: 1.5, borderColor: theme.primary },
        ]}
      >
        <Text style={[styles.dayNumber, (isSelected || isToday) && styles.markedNumber, { color }]}>
          {day.getDate()}
        </Text>
      </View>
    </Touchable>
  );
}

interface MonthArrowProps {
  readonly name: string;
  readonly label: string;
  readonly theme: ThemePalette;
  readonly onPress: () => void;
}

function MonthArrow({ name, label, theme, onPress }: MonthArrowProps) {
  return (
    <Touchable accessibilityRole="button" accessibilityLabel={label} onPress={onPress} style={styles.arrow}>
      <Icon name={name} size={20} color={theme.primary} />
    </Touchable>
  );
}

/**
 * Compares the keys as text, which relies on formatDateKey giving keys that sort in date order. A
 * maximum of June 15 at 9:00 still admits all of June 15.
 */
export function isDayWithin(day: Date, minimum: Date | undefined, maximum: Date | undefined): boolean {
  const key = formatDateKey(day);
  return (!minimum || key >= formatDateKey(minimum)) && (!maximum || key <= formatDateKey(maximum));
}

/** The selected day, else today, else the first day of the month; never one that can't be pressed. */
function focusableDayKey(days: readonly Date[], month: Date, bounds: MonthCalendarProps): string | undefined {
  // Includes days of the neighbouring months that the grid shows; they are the last resort below.
  const open = days.filter((day) => isDayWithin(day, bounds.minimumDate, bounds.maximumDate));
  const inMonth = open.filter((day) => isSameMonth(day, month)).map(formatDateKey);
  // Without a selected day the first entry is null, which the search skips.
  const preferred = [bounds.selectedDate, new Date()].map((date) => date && formatDateKey(date));
  // Of the selected day and today, only one that is open and in the shown month counts. If no day
  // in the grid is open the result is undefined, and no cell becomes a tab stop.
  return preferred.find((key) => key && inMonth.includes(key)) ?? inMonth[0] ?? open.map(formatDateKey)[0];
}

/**
 * Moves the browser's focus itself. A day already in the grid is focused at once; for any other,
 * the day is stored, its month is shown, and the focus follows after that render.
 */
function useDayFocus(days: readonly Date[], showMonth: (month: Date) => void, bounds: MonthCalendarProps) {
  const grid = useRef<View>(null);
  /** A day that is not shown yet. */
  const nextFocus = useRef<Date | null>(null);
  // The buttons come in document order, the same as that of days, so one index serves both.
  // Another button inside the grid would shift it.
  const buttons = () => [
    ...((grid.current as unknown as HTMLElement | null)?.querySelectorAll('button') ?? []),
  ];
  // The distance in days from the first cell is the button's index. A day outside the grid finds
  // no button and nothing happens.
  const focusDay = (day: Date) => buttons()[differenceInCalendarDays(day, days[0] ?? day)]?.focus();

  // Without a dependency list this runs after every render, when the new month's buttons exist.
  // The stored day is cleared at once, or later renders would pull the focus back to it.
  useLayoutEffect(() => {
    if (nextFocus.current) focusDay(nextFocus.current);
    nextFocus.current = null;
  });
  const moveBetweenDays = (event: KeyboardEvent<HTMLElement>) => {
    const step = ARROW_STEPS[event.key];
    // When the focus is not on a day, indexOf gives -1 and there is no day to move from.
    const focused = days[buttons().indexOf(document.activeElement as HTMLButtonElement)];
    if (step === undefined || !focused) return;
    // Stops the arrow key from scrolling the page, even at a bound where the focus can't move.
    event.preventDefault();
    const next = addDays(focused, step);
    // A day out of bounds has a disabled button, which can't take the focus.
    if (!isDayWithin(next, bounds.minimumDate, bounds.maximumDate)) return;
    // From May 31, ArrowDown leads to June 7, still in May's grid, so the month stays. The next
    // step to June 14 turns it.
    if (days.some((day) => isSameDay(day, next))) {
      focusDay(next);
    } else {
      nextFocus.current = next;
      showMonth(startOfMonth(next));
    }
  };
  return { grid, moveBetweenDays };
}

/**
 * Headings and days both take an equal share of the row's width, which keeps the seven columns in
 * line.
 */
const styles = StyleSheet.create({
  calendar: { paddingHorizontal: spacing.md, paddingBottom: 16 },
  monthRow: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingVertical: spacing.sm,
  },
  monthTitle: { fontSize: 16, lineHeight: 24, fontWeight: '600' },
  arrow: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center' },
  week: { flexDirection: 'row' },
  weekDay: { flex: 1, textAlign: 'center', fontSize: 13, lineHeight: 20, paddingBottom: spacing.xs },
  day: { flex: 1, alignItems: 'center', paddingVertical: 3 },
  dayMark: {
    width: DAY_SIZE,
    height: DAY_SIZE,
    borderRadius: DAY_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dayNumber: { fontSize: 16, lineHeight: 20 },
  markedNumber: { fontWeight: '600' },
});
