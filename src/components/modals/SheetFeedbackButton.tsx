// The "Share feedback" button inside sheets and dialogs, which cover the one of the window. It shows nothing while
// another part of the window carries a feedback control.
import { StyleSheet, View } from 'react-native';
import { lightTheme, spacing, tapTarget } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { Spinner } from '../display/Spinner';
import { Icon } from '../icons/Icon';
import {
  FEEDBACK_BUTTON_ICON,
  SHARE_FEEDBACK_BUTTON_PROPS,
  useFeedbackHost,
  useShareFeedbackButton,
} from './feedbackHost';

export interface SheetFeedbackButtonProps {
  /** Above a sheet at its end, over its bottom end corner, or in a slot of its header. */
  readonly placement: 'above' | 'bottomEnd' | 'inSlot';
  readonly testID?: string;
}

const HOLDER_SIZE = 36;

export function SheetFeedbackButton({
  placement,
  testID = 'sheet-feedback-button',
}: SheetFeedbackButtonProps) {
  const { hasFeedbackHost } = useFeedbackHost();
  const { onPress, isCapturing } = useShareFeedbackButton();
  if (hasFeedbackHost) return null;
  return (
    <View
      testID={testID}
      dataSet={{ skipsFirstFocus: 'true' }}
      style={[styles.holder, PLACEMENTS[placement]]}
    >
      <Touchable
        {...SHARE_FEEDBACK_BUTTON_PROPS}
        hitSlop={12}
        disabled={isCapturing}
        onPress={onPress}
        style={[tapTarget, styles.button]}
      >
        {isCapturing ? (
          <Spinner size="small" color={lightTheme.primary} />
        ) : (
          <Icon name={FEEDBACK_BUTTON_ICON} size={20} color={lightTheme.primary} />
        )}
      </Touchable>
    </View>
  );
}

const styles = StyleSheet.create({
  holder: {
    width: HOLDER_SIZE,
    height: HOLDER_SIZE,
    borderRadius: HOLDER_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(91,79,196,0.15)',
  },
  button: { borderRadius: HOLDER_SIZE / 2 },
  above: { alignSelf: 'flex-end', marginRight: spacing.sm, marginBottom: spacing.sm },
  bottomEnd: { position: 'absolute', right: spacing.sm, bottom: spacing.sm, zIndex: 1 },
});

const PLACEMENTS = { above: styles.above, bottomEnd: styles.bottomEnd, inSlot: null } as const;
