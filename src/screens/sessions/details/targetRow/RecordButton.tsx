// The buttons of a target's row that record data. Large enough to be hit without looking twice.
import { StyleSheet, Text, type ViewStyle } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { Icon } from '../../../../components/icons/Icon';
import { borderRadius, typography, whiteTextShade } from '../../../../ground/theme/themeTokens';

export interface RecordButtonProps {
  readonly label: string;
  /**
   * Icon and sign are tested separately and both would be drawn, so a caller gives one of them.
   */
  readonly icon?: string;
  /** Takes the place of an icon. */
  readonly sign?: string;
  readonly color: string;
  /**
   * Kept apart from the label because rows repeat the same words: a button that shows "Start" is
   * announced as "Start timer for Waves".
   */
  readonly accessibilityLabel: string;
  readonly accessibilityHint?: string;
  readonly onPress?: () => void;
  readonly disabled?: boolean;
  /**
   * Required, since the shared button style sets no width or height. It is applied last and so
   * wins over the shared look and the faded one.
   */
  readonly style: ViewStyle;
}

const ON_COLOR = '#FFFFFF';

export function RecordButton(props: RecordButtonProps) {
  // The default keeps the announced state a plain true or false when a caller leaves the prop out.
  const { label, icon, sign, color, disabled = false } = props;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel}
      accessibilityHint={props.accessibilityHint}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={props.onPress}
      style={[styles.button, { backgroundColor: color }, disabled && styles.disabled, props.style]}
    >
      {icon ? <Icon name={icon} size={18} color={ON_COLOR} /> : null}
      {sign ? <Text style={styles.sign}>{sign}</Text> : null}
      <Text numberOfLines={1} style={styles.label}>
        {label}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: borderRadius.sm,
    backgroundImage: whiteTextShade,
  },
  disabled: { opacity: 0.45 },
  sign: { ...typography.headline, lineHeight: 20, color: ON_COLOR },
  label: { ...typography.caption1, fontWeight: '600', color: ON_COLOR },
});
