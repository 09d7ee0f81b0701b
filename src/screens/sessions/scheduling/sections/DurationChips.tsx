// Sets the end by a usual duration.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';
import { durationText, SCHEDULING_DURATION_CHIPS } from '../form/formTimes';

export interface DurationChipsProps {
  /** Minutes */
  readonly duration: number;
  /**
   * Gets the length in minutes, not an end time, and is called even when the chip is already
   * selected.
   */
  readonly onChoose: (minutes: number) => void;
}

/**
 * Keeps no selection of its own. The chips follow `duration`, so an end time set elsewhere in the
 * form changes which one is lit as soon as the new duration is passed in.
 */
export function DurationChips({ duration, onChoose }: DurationChipsProps) {
  const palette = usePalette();
  return (
    <View style={styles.chips}>
      {SCHEDULING_DURATION_CHIPS.map((minutes) => {
        // Only an exact match counts: a duration that falls between two chips leaves them all
        // unselected.
        const selected = minutes === duration;
        // One text serves for both the chip and its spoken label, so the two can't differ.
        const label = durationText(minutes);
        return (
          <Touchable
            key={minutes}
            accessibilityRole="button"
            accessibilityLabel={`Set duration to ${label}`}
            accessibilityState={{ selected }}
            onPress={() => onChoose(minutes)}
            style={[
              styles.chip,
              { backgroundColor: selected ? palette.primaryFillStrong : palette.controlFill },
            ]}
          >
            <Text style={[typography.footnote, { color: selected ? '#FFFFFF' : palette.text }]}>{label}</Text>
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * The chips wrap onto further lines when the row is too narrow, and `minHeight` lets them grow
 * with larger text.
 */
const styles = StyleSheet.create({
  chips: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  chip: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: spacing.smd,
    borderRadius: borderRadius.round,
  },
});
