/*
 * Draws a round button with a white bar on a disc in the palette's error colour, and leaves the
 * removing to the caller's onPress.
 */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';

export interface RemoveCircleButtonProps {
  readonly onPress: () => void;
  /**
   * The drawing is hidden from screen readers, so this is the button's only name.
   */
  readonly accessibilityLabel: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** The red minus at the start of a row that can be removed. */
export function RemoveCircleButton({ onPress, accessibilityLabel, style }: RemoveCircleButtonProps) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      hitSlop={8}
      onPress={onPress}
      style={[styles.button, style]}
    >
      <svg width={20} height={20} viewBox="0 0 24 24" aria-hidden="true">
        <circle cx="12" cy="12" r="12" fill={usePalette().error} />
        <rect x="5.5" y="10.75" width="13" height="2.5" rx="1" fill="#FFFFFF" />
      </svg>
    </Touchable>
  );
}

/**
 * With a hitSlop of 8 on each side, the area asked for is 28 + 16 = 44 each way.
 */
const styles = StyleSheet.create({
  button: { width: 28, height: 28, alignItems: 'center', justifyContent: 'center' },
});
