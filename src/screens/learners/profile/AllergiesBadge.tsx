import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { lightTheme, withAlpha } from '../../../components/theme/themeTokens';

/** Stands in headers, which keep their light colours. */
export function AllergiesBadge({ allergies }: { readonly allergies: string }) {
  const color = lightTheme.errorTextOnTint;
  return (
    <View
      testID="allergies-badge"
      role="group"
      accessibilityLabel={`Allergies: ${allergies}`}
      style={styles.chip}
    >
      <Icon name="alert-circle" size={13} color={color} />
      <Text numberOfLines={1} style={[styles.label, { color }]}>
        Allergies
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
    backgroundColor: withAlpha(lightTheme.error, 0.12),
  },
  label: { fontSize: 12, lineHeight: 16, fontWeight: '600' },
});
