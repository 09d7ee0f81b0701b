/*
 * Draws one pressable settings row by filling in a CardRow with an icon, a label and an optional
 * second line. Being destructive changes only the colours of icon and label. Being busy puts a
 * spinner at the trailing end and disables the row, so that what it started can't be started again
 * by a press.
 */
import { Text } from 'react-native';
import { Spinner } from '../../components/display/Spinner';
import { usePalette } from '../../components/hooks/usePalette';
import { typography } from '../../ground/theme/themeTokens';
import { CardRow } from './CardRow';

export interface SettingsRowProps {
  readonly icon: string;
  readonly label: string;
  /**
   * An empty string counts as none: no second line is drawn, and the accessibility label is the
   * label alone.
   */
  readonly sublabel?: string;
  readonly onPress: () => void;
  /**
   * Changes colours only. The row adds no question of its own, so onPress has to ask where that is
   * needed.
   */
  readonly destructive?: boolean;
  /** What the row started still runs. */
  readonly busy?: boolean;
  readonly testID?: string;
}

/** A row that leads to another screen or starts something. */
export function SettingsRow({ icon, label, sublabel, onPress, destructive, busy, testID }: SettingsRowProps) {
  const palette = usePalette();
  return (
    <CardRow
      testID={testID}
      icon={icon}
      iconColor={destructive ? palette.error : undefined}
      trailing={busy ? <Spinner size="small" color={palette.primary} /> : undefined}
      onPress={onPress}
      disabled={busy}
      accessibilityLabel={sublabel ? `${label}. ${sublabel}` : label}
      accessibilityState={busy === undefined ? undefined : { disabled: busy }}
    >
      <Text style={[typography.body, { color: destructive ? palette.errorTextStrong : palette.text }]}>
        {label}
      </Text>
      {sublabel ? (
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>{sublabel}</Text>
      ) : null}
    </CardRow>
  );
}
