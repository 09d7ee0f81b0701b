/*
 * Draws a row of seven toggles, Sunday to Saturday, and holds no state of its own: the chosen days
 * come in as indexes, and each press hands the parent a whole new list made by toggleDay. A press
 * shows only once the parent passes that list back as `days`. One index serves for the selected
 * test, the toggle and the letter, so the names and letters must stay in the same order.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { toggleDay, WEEKDAY_LETTERS, WEEKDAY_NAMES } from './repeatSettings';

export interface WeekdayButtonsProps {
  /** 0 for Sunday. */
  readonly days: readonly number[];
  /**
   * Gets the full new list with a newly chosen day at its end: [3] becomes [3, 1] when Monday is
   * pressed.
   */
  readonly onChange: (days: readonly number[]) => void;
}

/** One button for each day of the week; any number of them is chosen. */
export function WeekdayButtons({ days, onChange }: WeekdayButtonsProps) {
  const palette = usePalette();
  return (
    <View style={styles.days}>
      {WEEKDAY_NAMES.map((name, day) => {
        const selected = days.includes(day);
        const backgroundColor = selected ? palette.primaryFillStrong : palette.controlFill;
        return (
          <Touchable
            key={name}
            accessibilityRole="button"
            accessibilityLabel={name}
            accessibilityState={{ selected }}
            onPress={() => onChange(toggleDay(days, day))}
            style={[styles.day, { backgroundColor }]}
          >
            <Text style={[typography.callout, { color: selected ? '#FFFFFF' : palette.text }]}>
              {WEEKDAY_LETTERS[day]}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

const SIZE = 38;

const styles = StyleSheet.create({
  days: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    alignSelf: 'center',
    width: '100%',
    maxWidth: 420,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  day: {
    width: SIZE,
    height: SIZE,
    borderRadius: SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
