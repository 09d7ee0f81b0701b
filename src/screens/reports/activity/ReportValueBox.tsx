import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';

export function ReportValueBox({ label, value }: { readonly label: string; readonly value: number }) {
  const palette = usePalette();
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={`${label}: ${value}`}
      style={[styles.box, { backgroundColor: palette.surface }]}
    >
      <Text style={[typography.callout, { color: palette.text }]}>{value}</Text>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  box: { flex: 1, alignItems: 'center', padding: spacing.sm, borderRadius: borderRadius.sm },
  label: { ...typography.caption2, fontSize: 10, textAlign: 'center' },
});
