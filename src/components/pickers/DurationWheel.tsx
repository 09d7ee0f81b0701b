// A duration as hours, minutes and seconds side by side; each change reports the whole.

import { useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { leadingNumber } from '../../shared/text/typedText';
import { hmsToSeconds, splitSeconds } from '../../shared/time/durations';
import { useEventCallback } from '../hooks/useEventCallback';
import { countOptions } from './countOptions';
import { DrumPicker } from './DrumPicker';

export interface DurationWheelProps {
  readonly valueSecs: number;
  readonly onChange: (seconds: number) => void;
  readonly theme: ThemePalette;
  readonly accessibilityPrefix?: string;
  /**
   * Only the visible headings change with these; the accessible names come from COLUMNS.
   */
  readonly columnLabels?: readonly [hours: string, minutes: string, seconds: string];
}

/**
 * The order runs from the largest unit to the smallest, and withTyped counts places by it. Each
 * name must also be a key of what splitSeconds returns.
 */
const COLUMNS = [
  { name: 'hours', options: countOptions(24) },
  { name: 'minutes', options: countOptions(60) },
  { name: 'seconds', options: countOptions(60) },
] as const;
const COLUMN_LABELS = ['hr', 'min', 'sec'] as const;
/**
 * 86399 seconds, the most that a typed duration can give.
 */
const MOST_SECS = hmsToSeconds(23, 59, 59);

export function DurationWheel(props: DurationWheelProps) {
  const { columnLabels = COLUMN_LABELS, theme } = props;
  return (
    <View style={styles.columns}>
      {COLUMNS.map(({ name }, index) => (
        <View key={name} style={styles.column}>
          <Text style={[typography.caption1, { color: theme.textTertiaryStronger }]}>
            {columnLabels[index]}
          </Text>
          <Column {...props} index={index as ColumnIndex} />
        </View>
      ))}
    </View>
  );
}

type ColumnIndex = 0 | 1 | 2;

/**
 * Turning changes one part of the present value, while typing works from the value before the
 * typing began. Both report the whole duration.
 */
function Column(props: DurationWheelProps & { readonly index: ColumnIndex }) {
  const { valueSecs, onChange, theme, accessibilityPrefix = '', index } = props;
  const { name, options } = COLUMNS[index];
  // Through stable callbacks that read the value as last shown, so that the picker need not render again.
  const choose = useEventCallback((part: number) => onChange(withPart(valueSecs, index, part)));
  /** What it was before the present number was typed. */
  const before = useRef(valueSecs);
  const type = useEventCallback((text: string, isNew: boolean) => {
    // Each further key starts again from this value, not from the last result. From 7:05, typing
    // 80 under seconds passes through 1:20, yet going back and typing 45 gives 7:45, with the 7
    // minutes restored.
    if (isNew) before.current = valueSecs;
    onChange(withTyped(before.current, index, text));
  });
  return (
    <DrumPicker
      options={options}
      selectedValue={splitSeconds(valueSecs, true)[name]}
      onValueChange={choose}
      onTyped={type}
      theme={theme}
      width={80}
      accessibilityLabel={accessibilityPrefix ? `${accessibilityPrefix} ${name}` : name}
    />
  );
}

/**
 * Replaces one column and keeps the other two: 425 seconds is 7:05, and minutes set to 12 gives
 * 725.
 */
function withPart(seconds: number, index: ColumnIndex, part: number): number {
  const parts = { ...splitSeconds(seconds, true), [COLUMNS[index].name]: part };
  return hmsToSeconds(parts.hours, parts.minutes, parts.seconds);
}

/** What isn't in the column's list is the whole duration: 90 seconds, 1.5 minutes, or 1:30. */
function withTyped(seconds: number, index: ColumnIndex, text: string): number {
  // Text deleted down to nothing passes too and counts as 0, so the column goes to zero while the
  // others stay.
  const isPart = /^\d*$/.test(text) && Number(text) < COLUMNS[index].options.length;
  if (isPart) return withPart(seconds, index, Number(text));
  const parts = text.split(':');
  // The column of the first typed part. It moves left when the parts would run past the seconds:
  // 1:30 under seconds has two parts, so it begins at min(2, 1), the minutes.
  const firstIndex = Math.min(index, COLUMNS.length - parts.length);
  // Reads the parts in base 60, so 1:30 becomes 90. A part without a readable number counts as 0.
  const total = parts.reduce((sum, part) => sum * 60 + (leadingNumber(part) ?? 0), 0);
  // Scales by the columns left to the right of the last part: 1:30 under hours leaves one, so 90 *
  // 60 is 5400 seconds, or 1:30:00. Under hours, 99 is cut to 23:59:59.
  return Math.min(MOST_SECS, Math.round(total * 60 ** (COLUMNS.length - firstIndex - parts.length)));
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', gap: spacing.sm },
  column: { flex: 1, alignItems: 'center', gap: spacing.xs },
});
