/*
 * Lays a label and a switch at the two ends of one row. It keeps no state of its own: the value
 * comes from the caller and a change is only reported through onChange, so the caller has to store
 * it and pass it back.
 */
import { StyleSheet, Text, View } from 'react-native';
import { ToggleSwitch } from '../../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

export interface SwitchRowProps {
  readonly label: string;
  readonly value: boolean;
  readonly onChange: (value: boolean) => void;
  readonly testID?: string;
}

/**
 * The label is used twice, as visible text and as the switch's accessibility label, because the
 * two are separate elements.
 */
export function SwitchRow({ label, value, onChange, testID }: SwitchRowProps) {
  const palette = usePalette();
  return (
    <View style={styles.row}>
      <Text style={[typography.body, { color: palette.textSecondary }]}>{label}</Text>
      <ToggleSwitch testID={testID} accessibilityLabel={label} value={value} onValueChange={onChange} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: 52,
    paddingHorizontal: spacing.md,
  },
});
