/*
 * Draws a centred button that is only text, wrapping Touchable and taking its colour from the
 * current palette: the strong error tone when `destructive` is set, the strong primary tone
 * otherwise. `disabled` goes to Touchable and to the accessibility state, and fades the button to
 * 45% opacity.
 */
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { spacing, typography } from '../../ground/theme/themeTokens';

export interface TextButtonProps {
  readonly label: string;
  readonly onPress: () => void;
  readonly disabled?: boolean;
  readonly destructive?: boolean;
  /**
   * Read out in place of `label`. Only a missing value falls back to the label, since `??` lets an
   * empty string through.
   */
  readonly accessibilityLabel?: string;
  readonly testID?: string;
}

/** The quiet way past a screen's other choices. */
export function TextButton({ label, disabled = false, destructive = false, ...props }: TextButtonProps) {
  const palette = usePalette();
  return (
    <Touchable
      testID={props.testID}
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel ?? label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={props.onPress}
      style={[styles.button, disabled && styles.disabled]}
    >
      <Text
        style={[
          typography.callout,
          { color: destructive ? palette.errorTextStrong : palette.primaryTextStrong },
        ]}
      >
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * The minimum height keeps the touch target 44 high even though a single line of text is shorter.
 */
const styles = StyleSheet.create({
  button: { alignSelf: 'center', justifyContent: 'center', minHeight: 44, paddingHorizontal: spacing.md },
  disabled: { opacity: 0.45 },
});
