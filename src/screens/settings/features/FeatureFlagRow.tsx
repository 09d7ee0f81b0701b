/*
 * Lays out a title, a description and optional further lines beside a switch. It holds no state:
 * the switch shows the value passed in and a change is only reported through the callback, so the
 * owner has to pass the new value back.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface FeatureFlagRowProps {
  readonly title: string;
  readonly description: string;
  readonly value: boolean;
  readonly onChange: (isOn: boolean) => void;
  /**
   * Goes to the switch itself and not to the row around it, so a test that finds it can press it
   * directly.
   */
  readonly testID: string;
  /** Further lines under the description. */
  readonly children?: ReactNode;
}

/** A feature with the switch that turns it on for this device. */
export function FeatureFlagRow(props: FeatureFlagRowProps) {
  const { title, description, value, onChange, testID, children } = props;
  const palette = usePalette();
  return (
    <View style={styles.row}>
      <View style={styles.texts}>
        <Text style={[typography.body, { color: palette.text }]}>{title}</Text>
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>{description}</Text>
        {children}
      </View>
      <ToggleSwitch testID={testID} accessibilityLabel={title} value={value} onValueChange={onChange} />
    </View>
  );
}

/**
 * The text column takes the space the switch leaves, and its zero minimum width lets long texts
 * wrap instead of pushing the switch out.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
});
