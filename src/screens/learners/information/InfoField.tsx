/*
 * Shows a small uppercase label with its value below, in the palette's current colors.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { typography } from '../../../ground/theme/themeTokens';

export interface InfoFieldProps {
  readonly label: string;
  readonly value: string;
  /** For a value that stands for none. */
  readonly dimValue?: boolean;
}

/**
 * The text itself is never examined: a caller that passes a placeholder for a missing value must
 * set `dimValue` too, or it looks like a real one.
 */
export function InfoField({ label, value, dimValue = false }: InfoFieldProps) {
  const palette = usePalette();
  return (
    <View>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
      <Text style={[typography.body, { color: dimValue ? palette.textTertiaryStronger : palette.text }]}>
        {value}
      </Text>
    </View>
  );
}

/**
 * Uppercase is a matter of style only, so callers pass labels in normal case.
 */
const styles = StyleSheet.create({
  label: { ...typography.caption2, fontWeight: '600', letterSpacing: 0.8, textTransform: 'uppercase' },
});
