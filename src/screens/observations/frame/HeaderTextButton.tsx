/*
 * Shows a word as a button in the target's header and leaves all state to the caller, which
 * decides when it is disabled. It takes its measures from CloseButton, so that a word and a cross
 * are equally high.
 */
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { HEADER_SLOT_WIDTH } from './CloseButton';

export interface HeaderTextButtonProps {
  readonly label: string;
  /**
   * Spoken in place of `label`, so it can stay the same while the word changes, as from "OK" to
   * "Saving...".
   */
  readonly accessibilityLabel: string;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/** A worded action at an end of the target's header. */
export function HeaderTextButton({
  label,
  accessibilityLabel,
  disabled = false,
  onPress,
}: HeaderTextButtonProps) {
  // Being disabled is passed on three ways: `disabled` stops the press, the accessibility state
  // tells screen readers, and the lower opacity shows it.
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={8}
      onPress={onPress}
      style={styles.button}
    >
      <Text style={[styles.label, { color: usePalette().primaryTextStrong }, disabled && styles.disabled]}>
        {label}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: {
    minWidth: HEADER_SLOT_WIDTH,
    height: HEADER_SLOT_WIDTH,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.xs,
  },
  label: { ...typography.headline, fontWeight: '600' },
  disabled: { opacity: 0.4 },
});
