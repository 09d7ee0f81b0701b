/*
 * Draws one day of a horizontally scrolled strip as a button: the weekday above the day of the
 * month in a circle. The date, the spoken label and both texts are derived from the day's number,
 * so apart from the callback the props are plain values that memo can compare. The parent decides
 * on place, selection and distance from the middle; the cell itself finds out whether it is today.
 * A press hands the derived date back, and the look changes once the parent passes a new
 * selection.
 */
import { format } from 'date-fns';
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useToday } from '../../../components/hooks/useToday';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { lightTheme, typography } from '../../../ground/theme/themeTokens';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { DAYS_BEFORE_CENTER, dayOfNumber } from './stripDays';

export interface AgendaDayCellProps {
  /** The day's number. */
  readonly index: number;
  /**
   * Counted from the first day of the strip's content, not from the edge of what is in view.
   */
  readonly left: number;
  readonly width: number;
  readonly isSelected: boolean;
  /** In cells, from the middle of the strip. */
  readonly distance: number;
  /**
   * Has to stay the same function between renders, or memo would draw the cell again each time.
   */
  readonly onPress: (date: Date) => void;
}

/** By distance; those further away have the last one. The four nearest are in sight and can be read. */
const OPACITIES = [1, 1, 0.9, 0.8, 0.1];

export const AgendaDayCell = memo(function AgendaDayCell(props: AgendaDayCellProps) {
  const { index, left, width, isSelected, distance, onPress } = props;
  const date = dayOfNumber(index);
  // The hook stands first so that it runs in every render; behind !isSelected it would be skipped
  // for the selected day, which breaks React's order of hooks. A selected today gets the filled
  // circle without the ring.
  const isMarked = useToday() === formatDateKey(date) && !isSelected;
  return (
    <Touchable
      testID="agenda-day-cell"
      accessibilityRole="button"
      accessibilityLabel={format(date, 'EEEE, MMMM d')}
      accessibilityState={{ selected: isSelected }}
      // One out of sight would scroll the strip, which draws the next ones then: there would be no way past them.
      tabIndex={distance > DAYS_BEFORE_CENTER ? -1 : 0}
      onPress={() => onPress(date)}
      style={[styles.cell, { left, width, opacity: OPACITIES[distance] ?? OPACITIES.at(-1) }]}
    >
      <Text
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[styles.weekday, (isSelected || isMarked) && styles.accent]}
      >
        {format(date, 'EEE').toUpperCase()}
      </Text>
      <View style={[styles.circle, isSelected && styles.selectedCircle, isMarked && styles.todayRing]}>
        <Text
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[styles.number, isMarked && styles.accent, isSelected && styles.selectedNumber]}
        >
          {format(date, 'd')}
        </Text>
      </View>
    </Touchable>
  );
});

const styles = StyleSheet.create({
  cell: { position: 'absolute', top: 0, alignItems: 'center', gap: 2 },
  weekday: { ...typography.caption2, fontWeight: '600', color: lightTheme.textSecondary },
  accent: { color: lightTheme.primaryTextStrong },
  circle: { width: 32, height: 32, borderRadius: 16, alignItems: 'center', justifyContent: 'center' },
  selectedCircle: { backgroundColor: lightTheme.primaryFillStrong },
  todayRing: { borderWidth: 1.5, borderColor: lightTheme.primary },
  number: { ...typography.headline, color: lightTheme.text },
  selectedNumber: { color: lightTheme.surface },
});
