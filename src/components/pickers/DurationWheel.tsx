// A duration as hours, minutes and seconds side by side; each change reports the whole.

import { StyleSheet, Text, View } from 'react-native';
import { spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { hmsToSeconds, splitSeconds } from '../../shared/time/durations';
import { useEventCallback } from '../hooks/useEventCallback';
import { countOptions } from './countOptions';
import { DrumPicker } from './DrumPicker';

export interface DurationWheelProps {
  readonly valueSecs: number;
  readonly onChange: (seconds: number) => void;
  readonly theme: ThemePalette;
  readonly accessibilityPrefix?: string;
  readonly columnLabels?: readonly [hours: string, minutes: string, seconds: string];
}

const HOUR_OPTIONS = countOptions(24);
const MINUTE_OPTIONS = countOptions(60);
const SECOND_OPTIONS = MINUTE_OPTIONS;
const COLUMN_LABELS = ['hr', 'min', 'sec'] as const;

export function DurationWheel(props: DurationWheelProps) {
  const { valueSecs, theme, accessibilityPrefix = '', columnLabels = COLUMN_LABELS } = props;
  const { hours, minutes, seconds } = splitSeconds(valueSecs, true);
  // Through stable callbacks that read the parts as last shown, so that the pickers need not render again.
  const setHours = useEventCallback((next: number) => props.onChange(hmsToSeconds(next, minutes, seconds)));
  const setMinutes = useEventCallback((next: number) => props.onChange(hmsToSeconds(hours, next, seconds)));
  const setSeconds = useEventCallback((next: number) => props.onChange(hmsToSeconds(hours, minutes, next)));
  const columns = [
    { name: 'hours', value: hours, options: HOUR_OPTIONS, onChange: setHours },
    { name: 'minutes', value: minutes, options: MINUTE_OPTIONS, onChange: setMinutes },
    { name: 'seconds', value: seconds, options: SECOND_OPTIONS, onChange: setSeconds },
  ];
  return (
    <View style={styles.columns}>
      {columns.map(({ name, value, options, onChange }, index) => (
        <View key={name} style={styles.column}>
          <Text style={[typography.caption1, { color: theme.textTertiaryStronger }]}>
            {columnLabels[index]}
          </Text>
          <DrumPicker
            options={options}
            selectedValue={value}
            onValueChange={onChange}
            theme={theme}
            width={80}
            accessibilityLabel={accessibilityPrefix ? `${accessibilityPrefix} ${name}` : name}
          />
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', gap: spacing.sm },
  column: { flex: 1, alignItems: 'center', gap: spacing.xs },
});
