/*
 * Draws one figure above its label and has both read out as a single item, such as "Total
 * Sessions: 12".
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';

interface ReportValueBoxProps {
  readonly label: string;
  /** Null until it is known. */
  readonly value: number | null;
}

export function ReportValueBox({ label, value }: ReportValueBoxProps) {
  const palette = usePalette();
  // Only a missing value becomes a dash; 0 is a result and stays "0", which a test for truthiness
  // would lose. The figure isn't rounded here, so it appears as the caller passes it.
  const text = value ?? '—';
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={`${label}: ${text}`}
      style={[styles.box, { backgroundColor: palette.surface }]}
    >
      <Text style={[typography.callout, { color: palette.text }]}>{text}</Text>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  box: { flex: 1, alignItems: 'center', padding: spacing.sm, borderRadius: borderRadius.sm },
  label: { ...typography.caption2, fontSize: 10, textAlign: 'center' },
});
