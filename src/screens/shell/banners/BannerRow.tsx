// The strip that a lasting state of the app puts above everything else, and its bordered button.
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Touchable } from '../../../components/buttons/Touchable';
import { lightTheme, spacing, typography } from '../../../ground/theme/themeTokens';

export interface BannerRowProps {
  readonly testID: string;
  readonly color: string;
  /** Keeps clear of what the system draws at the top of the window. */
  readonly ownsTopInset?: boolean;
  /**
   * Applied last, so it can override the row's own layout, its colour and the top padding.
   */
  readonly style?: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/**
 * With `ownsTopInset` the top padding becomes the inset plus the usual `spacing.sm`: an inset of
 * 47 gives 47 + `spacing.sm`. The background is drawn under the inset too. Without it the row
 * keeps its normal padding, which suits a banner that has something else above it.
 */
export function BannerRow({ testID, color, ownsTopInset = false, style, children }: BannerRowProps) {
  const { top } = useSafeAreaInsets();
  return (
    <View
      testID={testID}
      style={[
        styles.row,
        { backgroundColor: color },
        ownsTopInset && { paddingTop: top + spacing.sm },
        style,
      ]}
    >
      {children}
    </View>
  );
}

export interface BannerButtonProps {
  readonly label: string;
  readonly accessibilityLabel?: string;
  readonly onPress: () => void;
  /**
   * Blocks presses, dims the button and tells assistive technology that it is both disabled and
   * busy.
   */
  readonly busy?: boolean;
  /**
   * Leaves out the visible border, for the less important of two buttons.
   */
  readonly plain?: boolean;
  readonly testID?: string;
}

export function BannerButton(props: BannerButtonProps) {
  // The spoken label falls back to the visible one. Pass it separately where the visible text is
  // too short to stand alone or changes during work.
  const { label, accessibilityLabel = label, onPress, busy = false, plain = false, testID } = props;
  return (
    <Touchable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ disabled: busy, busy }}
      disabled={busy}
      onPress={onPress}
      style={[styles.button, !plain && styles.bordered, busy && styles.busy]}
    >
      <Text numberOfLines={1} style={styles.buttonLabel}>
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * Exported so that a banner's own texts match the label colour of its buttons.
 */
export const bannerText = { ...typography.subhead, color: lightTheme.surface };

/**
 * The button has a border of 1 even when it is transparent, so switching between bordered, plain
 * and busy doesn't shift the layout. `busy` comes after `bordered` in the style list, and its
 * transparent border therefore wins.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  button: {
    minWidth: 72,
    minHeight: 44,
    paddingHorizontal: spacing.smd,
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  bordered: { borderColor: lightTheme.surface },
  busy: { opacity: 0.7, borderColor: 'transparent' },
  buttonLabel: { ...typography.callout, color: lightTheme.surface },
});
