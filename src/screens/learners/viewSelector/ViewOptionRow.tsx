/*
 * Draws one choice of a radio group as a ring with a label and a description beside it. It keeps
 * no state: the parent says whether the row is selected and is told of a press, so that it can
 * move the selection.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface ViewOptionRowProps {
  readonly label: string;
  readonly description: string;
  readonly isSelected: boolean;
  readonly onPress: () => void;
}

/**
 * Selection shows in two ways, by the colour of the ring and by the dot inside it, and is passed
 * to assistive technology as the state of a radio button.
 */
export function ViewOptionRow({ label, description, isSelected, onPress }: ViewOptionRowProps) {
  const palette = usePalette();
  const color = isSelected ? palette.primary : palette.textTertiary;
  return (
    <Touchable
      accessibilityRole="radio"
      accessibilityState={{ selected: isSelected }}
      accessibilityLabel={label}
      accessibilityHint={`Select ${label} view`}
      onPress={onPress}
      style={[styles.row, { backgroundColor: palette.surface }]}
    >
      <View style={[styles.ring, { borderColor: color }]}>
        {isSelected ? <View style={[styles.dot, { backgroundColor: color }]} /> : null}
      </View>
      <View style={styles.texts}>
        <Text style={[typography.body, { color: palette.text }]}>{label}</Text>
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>{description}</Text>
      </View>
    </Touchable>
  );
}

/**
 * Each radius is half the width, which makes circles. The ring's 2-point border leaves 18 of its
 * 22 points inside, so the centred 12-point dot has 3 points of space all round.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  ring: {
    width: 22,
    height: 22,
    borderWidth: 2,
    borderRadius: 11,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dot: { width: 12, height: 12, borderRadius: 6 },
  texts: { flex: 1 },
});
