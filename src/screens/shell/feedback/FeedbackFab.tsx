// The floating feedback button of the phone layout. Any modal, and any other feedback control of the window, hides it.
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import {
  FEEDBACK_BUTTON_ICON,
  SHARE_FEEDBACK_BUTTON_PROPS,
  useFeedbackHost,
  useShareFeedbackButton,
} from '../../../components/modals/feedbackHost';

export interface FeedbackFabProps {
  readonly visible?: boolean;
  /** Height of what the app itself keeps at the bottom. */
  readonly bottomChrome?: number;
}

const SIZE = 36;
/**
 * Least distance from the safe area when the bottom chrome is low or absent.
 */
const MIN_BOTTOM = 24;

export function FeedbackFab({ visible = true, bottomChrome = 0 }: FeedbackFabProps) {
  const { topModalId, hasFeedbackHost } = useFeedbackHost();
  const { onPress, isCapturing } = useShareFeedbackButton();
  const palette = usePalette();
  const insets = useSafeAreaInsets();
  // Comes after the hooks, which must run on every render, hidden or not.
  if (!visible || topModalId !== null || hasFeedbackHost) return null;
  // Places the button's centre on the upper edge of the bottom chrome. With a chrome of 60 that is
  // 60 - 18 = 42 above the inset; with none, -18 loses to the minimum and it sits at 24. The inset
  // is added on top in both cases.
  const bottom = insets.bottom + Math.max(bottomChrome - SIZE / 2, MIN_BOTTOM);
  return (
    <View style={styles.layer}>
      <Touchable
        {...SHARE_FEEDBACK_BUTTON_PROPS}
        testID="feedback-fab"
        accessibilityState={{ disabled: isCapturing, busy: isCapturing }}
        disabled={isCapturing}
        onPress={() => void onPress()}
        style={[styles.button, { bottom }]}
      >
        {isCapturing ? (
          <Spinner size="small" color={palette.primary} />
        ) : (
          <Icon name={FEEDBACK_BUTTON_ICON} size={18} color={palette.primary} />
        )}
      </Touchable>
    </View>
  );
}

/**
 * The layer fills the window above the screens; 'box-none' lets touches through everywhere except
 * on the button. Without it the whole screen beneath would stop responding.
 */
const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFillObject, zIndex: 998, pointerEvents: 'box-none' },
  button: {
    position: 'absolute',
    right: 8,
    width: SIZE,
    height: SIZE,
    borderRadius: SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(91,79,196,0.15)',
  },
});
