// The second choice beside a screen's primary button: the same size, with an outline in place of the fill.
import { StyleSheet, Text } from 'react-native';
import { ACTION_BUTTON_MIN_HEIGHT } from '../../components/buttons/PrimaryActionButton';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { useNarrowColumnStyle } from '../../components/page/layoutHooks';
import { borderRadius, spacing, typography } from '../../ground/theme/themeTokens';

export interface OutlinedButtonProps {
  readonly label: string;
  readonly onPress: () => void;
  /**
   * Left out or empty, no icon is drawn and the label stands alone in the centre.
   */
  readonly icon?: string;
  readonly disabled?: boolean;
  /**
   * Falls back to the label when undefined. An empty string is not replaced, because the fallback
   * uses ?? and not a truth test.
   */
  readonly accessibilityLabel?: string;
  readonly accessibilityHint?: string;
  readonly testID?: string;
}

/**
 * The disabled flag goes to the Touchable twice: once to stop presses, and once in the
 * accessibility state so that screen readers announce it.
 */
export function OutlinedButton({ label, icon, disabled = false, ...props }: OutlinedButtonProps) {
  const palette = usePalette();
  // Placed after the base style and the colours, so its values win over theirs; the disabled style
  // comes last and dims the outline, icon and label together.
  const narrowColumn = useNarrowColumnStyle();
  return (
    <Touchable
      testID={props.testID}
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel ?? label}
      accessibilityHint={props.accessibilityHint}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={props.onPress}
      style={[
        styles.button,
        { borderColor: palette.primary, backgroundColor: palette.surface },
        narrowColumn,
        disabled && styles.disabled,
      ]}
    >
      {icon ? <Icon name={icon} size={20} color={palette.primaryTextStrong} /> : null}
      <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>{label}</Text>
    </Touchable>
  );
}

/**
 * The height is a minimum, shared with the primary button, so the two match side by side and still
 * grow with larger text.
 */
const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    minHeight: ACTION_BUTTON_MIN_HEIGHT,
    paddingHorizontal: spacing.md,
    borderWidth: 1,
    borderRadius: borderRadius.lg,
  },
  disabled: { opacity: 0.45 },
});
