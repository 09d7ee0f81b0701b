// The quarter hours of a day as a short scrolling list.
import { useEffect, useMemo, useRef } from 'react';
import { ScrollView, StyleSheet, Text } from 'react-native';
import { sameClockTime } from '../../ground/dates/formatDates';
import { spacing, typography, withAlpha } from '../../ground/theme/themeTokens';
import { formatDateKey } from '../../shared/time/calendarDates';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';

/**
 * Turns the day of `value` into quarter-hour dates, drops the clock times that do not exist on it,
 * and draws the rest as rows that can be pressed. A press hands the row's date to `onPick`; the
 * selection itself stays with the parent, which passes it back as `value`. The list scrolls once,
 * when it mounts, to bring the row nearest to `value` into sight.
 */
export interface QuarterHourListProps {
  readonly value: Date;
  readonly onPick: (time: Date) => void;
}

const ROW_HEIGHT = 38;
const VISIBLE_ROWS = 7.5;
const ROWS_ABOVE = 2;
const QUARTERS_PER_DAY = 96;
const MINUTES_PER_QUARTER = 15;

export function QuarterHourList({ value, onPick }: QuarterHourListProps) {
  const palette = usePalette();
  const list = useRef<ScrollView>(null);
  const dayKey = formatDateKey(value);
  // biome-ignore lint/correctness/useExhaustiveDependencies: built anew only when the day changes
  const quarters = useMemo(() => quarterHoursOf(value), [dayKey]);

  // The nearest quarter hour opens as the third row.
  const nearest = quarters.filter(
    (quarter) => minuteOfDay(quarter) < minuteOfDay(value) - MINUTES_PER_QUARTER / 2,
  ).length;
  // 9:20 AM has 37 quarters before 9:12:30, so 9:15 at index 37 is nearest and the offset is 38 *
  // (37 - 2) = 1330. The ref keeps the first result: a later pick does not move the list under the
  // finger.
  const initialOffset = useRef(Math.max(0, ROW_HEIGHT * (nearest - ROWS_ABOVE))).current;
  useEffect(() => list.current?.scrollTo({ y: initialOffset, animated: false }), [initialOffset]);

  return (
    <ScrollView ref={list} style={styles.list}>
      {quarters.map((quarter) => {
        const selected = sameClockTime(quarter, value);
        const label = formatQuarterHourLabel(quarter);
        return (
          <Touchable
            key={label}
            accessibilityRole="button"
            accessibilityLabel={label}
            accessibilityState={{ selected }}
            onPress={() => onPick(quarter)}
            style={[styles.row, selected && { backgroundColor: withAlpha(palette.primary, 0.12) }]}
          >
            <Text
              style={
                selected
                  ? [styles.selectedLabel, { color: palette.primaryTextStrong }]
                  : [styles.label, { color: palette.text }]
              }
            >
              {label}
            </Text>
          </Touchable>
        );
      })}
    </ScrollView>
  );
}

export function formatQuarterHourLabel(date: Date): string {
  const hours = date.getHours();
  const minutes = String(date.getMinutes()).padStart(2, '0');
  // Hours 0 and 12 both leave 0, which becomes 12: 0:15 reads "12:15 AM", 13:45 reads "1:45 PM".
  return `${hours % 12 || 12}:${minutes} ${hours < 12 ? 'AM' : 'PM'}`;
}

/** Without those that the clocks skip on the day that summer time begins. */
function quarterHoursOf(day: Date): Date[] {
  return Array.from({ length: QUARTERS_PER_DAY }, (_, index) => {
    const quarter = new Date(day);
    // Minutes beyond 59 carry over into hours: index 37 gives 555 minutes, 9:15 AM.
    quarter.setHours(0, index * MINUTES_PER_QUARTER, 0, 0);
    // Where 2:00 AM is skipped, index 8 asks for minute 120 but lands on 3:00, minute 180, and is
    // dropped. Index 12 supplies the real 3:00, so no label, and thus no row key, comes twice.
    return quarter;
  }).filter((quarter, index) => minuteOfDay(quarter) === index * MINUTES_PER_QUARTER);
}

const minuteOfDay = (time: Date): number => time.getHours() * 60 + time.getMinutes();

const styles = StyleSheet.create({
  list: { maxHeight: VISIBLE_ROWS * ROW_HEIGHT },
  row: { height: ROW_HEIGHT, justifyContent: 'center', paddingHorizontal: spacing.md, borderRadius: 8 },
  label: typography.body,
  selectedLabel: { ...typography.body, fontWeight: '600' },
});
