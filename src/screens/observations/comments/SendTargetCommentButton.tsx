/*
 * Draws the send icon as a square button as high as a one-line input, so that the two line up. The
 * caller decides whether it can be pressed: `canSend` sets the disabled state and the icon's
 * colour together, and the press is passed on unchanged.
 */
import { StyleSheet } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { ONE_LINE_HEIGHT } from './commentInputStyles';

export interface SendTargetCommentButtonProps {
  readonly canSend: boolean;
  /**
   * Told to assistive technology only. It doesn't block presses, so a caller that wants none
   * during a save also passes `canSend` as false.
   */
  readonly busy: boolean;
  readonly onPress: () => void;
}

/** Saves the comment that stands beside it. */
export function SendTargetCommentButton({ canSend, busy, onPress }: SendTargetCommentButtonProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel="Send target comment"
      accessibilityHint="Saves the comment"
      accessibilityState={{ busy, disabled: !canSend }}
      disabled={!canSend}
      testID="target-comment-send"
      // Leaving the field saves as well, which would disable the button under the focus.
      tabIndex={-1}
      onPress={onPress}
      style={styles.button}
    >
      <Icon name="send" size={20} color={canSend ? palette.primary : palette.textQuaternary} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: { width: ONE_LINE_HEIGHT, height: ONE_LINE_HEIGHT, alignItems: 'center', justifyContent: 'center' },
});
