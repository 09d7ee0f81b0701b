/*
 * Draws a small chip that warns of a learner's allergies. The visible text says just that there
 * are some or that they could not be read; the allergies themselves are in the accessibility
 * label.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { lightTheme, type ThemePalette, withAlpha } from '../../../ground/theme/themeTokens';

export interface AllergiesBadgeProps {
  /** Null when they could not be read. */
  readonly allergies: string | null;
  /** The page toolbar always is light. */
  readonly theme?: ThemePalette;
}

export function AllergiesBadge({ allergies, theme = lightTheme }: AllergiesBadgeProps) {
  const color = theme.errorTextOnTint;
  // Just null counts as a failed read. The group role gives the label an element that screen
  // readers can name, and the label replaces the short visible text with the full one.
  return (
    <View
      testID="allergies-badge"
      role="group"
      accessibilityLabel={allergies === null ? 'Allergies could not be loaded' : `Allergies: ${allergies}`}
      style={[styles.chip, { backgroundColor: withAlpha(theme.error, 0.12) }]}
    >
      <Icon name="alert-circle" size={13} color={color} />
      <Text numberOfLines={1} style={[styles.label, { color }]}>
        {allergies === null ? 'Allergies not loaded' : 'Allergies'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 12,
  },
  label: { fontSize: 12, lineHeight: 16, fontWeight: '600' },
});
