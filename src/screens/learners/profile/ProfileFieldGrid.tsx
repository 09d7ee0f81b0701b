// Labelled values, two to a row. A field without a value takes no place.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { ProfileField } from './servedProfile';

/**
 * Returns null when no field has a value, so callers may pass lists of empty fields without a
 * check of their own.
 */
export function ProfileFieldGrid({ fields }: { readonly fields: readonly ProfileField[] }) {
  // Must stay above the early return, as React needs the same hooks in each render.
  const palette = usePalette();
  // Filtered before the layout, so later fields move up: with an empty one between them, two short
  // fields still share a row.
  const shown = fields.filter(({ value }) => value);
  if (shown.length === 0) return null;
  return (
    <View style={styles.grid}>
      {shown.map(({ label, value, fullWidth }, index) => (
        <View
          // Two fields of an agency may have the same name.
          key={`${index} ${label}`}
          role="group"
          accessibilityLabel={`${label}, ${value}`}
          style={[styles.cell, fullWidth && styles.wide]}
        >
          <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
          <Text style={[typography.body, { color: palette.text }]}>{value}</Text>
        </View>
      ))}
    </View>
  );
}

/**
 * Two cells of 50% fill a row exactly. The space between them is therefore padding inside the
 * cell; a column gap would make the second one wrap.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', rowGap: spacing.smd },
  cell: { width: '50%', paddingRight: spacing.smd },
  wide: { width: '100%' },
  label: { ...typography.caption2, fontWeight: '600', letterSpacing: 0.6, textTransform: 'uppercase' },
});
