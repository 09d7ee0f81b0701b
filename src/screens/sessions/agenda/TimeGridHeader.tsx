// The days above the time grid: one with its full date, several as a row of columns.
import { format } from 'date-fns';
import { StyleSheet, Text, View } from 'react-native';
import { useToday } from '../../../components/hooks/useToday';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { lightTheme, typography } from '../../../ground/theme/themeTokens';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { GUTTER_WIDTH } from './timeGridSizes';

/**
 * Compares date keys and not Dates, so the time within `day` has no effect; `today` has to be a
 * key in the form that formatDateKey gives.
 */
const colorOf = (day: Date, today: string): string =>
  formatDateKey(day) === today ? lightTheme.primaryTextStrong : lightTheme.textSecondary;

/**
 * Each day gets an equal share of the width right of the gutter. TimeGridPanel divides the same
 * width to get its columnWidth, so a date stands above its own sessions. The days must differ,
 * since their timestamps are the keys.
 */
export function TimeGridColumnHeaders({ days }: { readonly days: readonly Date[] }) {
  const today = useToday();
  return (
    <View style={styles.columns}>
      {days.map((day) => (
        <View key={day.getTime()} style={styles.column}>
          <DayName day={day} pattern="EEE" />
          <Text
            maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
            style={[typography.headline, { color: colorOf(day, today) }]}
          >
            {format(day, 'd')}
          </Text>
        </View>
      ))}
    </View>
  );
}

/**
 * TimeGridPanel takes this one for a single day, centred over the one column right of the gutter.
 */
export function TimeGridDayHeader({ day }: { readonly day: Date }) {
  const today = useToday();
  return (
    <View style={styles.single}>
      <DayName day={day} pattern="EEEE" />
      <Text
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.callout, { color: colorOf(day, today) }]}
      >
        {format(day, 'MMMM d, yyyy')}
      </Text>
    </View>
  );
}

/**
 * The pattern sets the length: for a Wednesday, EEE gives WED and EEEE gives WEDNESDAY.
 */
function DayName({ day, pattern }: { readonly day: Date; readonly pattern: string }) {
  const today = useToday();
  return (
    <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={[styles.name, { color: colorOf(day, today) }]}>
      {format(day, pattern).toUpperCase()}
    </Text>
  );
}

/**
 * In both layouts paddingLeft keeps the strip of the hour labels free; without it the dates would
 * shift left of their columns.
 */
const styles = StyleSheet.create({
  columns: { flexDirection: 'row', paddingLeft: GUTTER_WIDTH, backgroundColor: lightTheme.surface },
  column: {
    flex: 1,
    alignItems: 'center',
    paddingVertical: 6,
    borderLeftWidth: StyleSheet.hairlineWidth,
    borderLeftColor: lightTheme.separator,
  },
  single: {
    alignItems: 'center',
    paddingVertical: 6,
    paddingLeft: GUTTER_WIDTH,
    backgroundColor: lightTheme.surface,
  },
  name: { ...typography.caption2, fontWeight: '600', letterSpacing: 0.5 },
});
