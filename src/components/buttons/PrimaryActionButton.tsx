// The screen's main action: full width, in the brand gradient. Held in the narrow column on the desktop.
import { type LayoutChangeEvent, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { borderRadius, lightTheme, spacing, typography } from '../../ground/theme/themeTokens';
import { LinearGradient } from '../display/LinearGradient';
import { Spinner } from '../display/Spinner';
import { Icon } from '../icons/Icon';
import { useNarrowColumnStyle } from '../page/layoutHooks';
import { SEEN_FIRST, SEEN_LONG_FIRST } from '../page/restingHand';
import { Touchable } from './Touchable';

export interface PrimaryActionButtonProps {
  readonly label: string;
  readonly onPress: () => void;
  /** Glyph before the label. */
  readonly icon?: string;
  readonly disabled?: boolean;
  readonly loading?: boolean;
  /**
   * Shown beside the spinner while loading. Without it the spinner stands alone, and the spoken
   * name falls back to the label.
   */
  readonly loadingLabel?: string;
  /** What it does can't be taken back. */
  readonly isFinal?: boolean;
  /** Style of the wrapper around the button. */
  readonly style?: StyleProp<ViewStyle>;
  readonly accessibilityLabel?: string;
  readonly accessibilityHint?: string;
  readonly 'aria-describedby'?: string;
  readonly testID?: string;
  /**
   * Measures the button itself, not the wrapper that carries the column width and the caller's
   * style.
   */
  readonly onLayout?: (event: LayoutChangeEvent) => void;
}

/**
 * Shared with SmallButton, so that the two actions keep the same minimum height when they stand
 * together.
 */
export const ACTION_BUTTON_MIN_HEIGHT = 50;

/**
 * Both points lie at half the height, so the gradient runs straight across.
 */
const LEFT = { x: 0, y: 0.5 };
const RIGHT = { x: 1, y: 0.5 };

/**
 * The spoken name is the explicit accessibilityLabel if given, else loadingLabel while loading,
 * else label. With label "Save" and loadingLabel "Saving", it changes from "Save" to "Saving" as
 * loading starts. An empty loadingLabel falls through to the label.
 */
export function PrimaryActionButton(props: PrimaryActionButtonProps) {
  const { label, disabled = false, loading = false, loadingLabel } = props;
  const narrowColumn = useNarrowColumnStyle();
  // Either reason stops presses, dims the button and takes away its shadow, but busy is announced
  // for loading alone.
  const blocked = disabled || loading;
  // The wrapper has two tasks: it carries the data marker chosen by isFinal, and it limits the
  // width. The caller's style follows the column style and can therefore override it.
  return (
    <View dataSet={props.isFinal ? SEEN_LONG_FIRST : SEEN_FIRST} style={[narrowColumn, props.style]}>
      <Touchable
        activeOpacity={0.85}
        accessibilityRole="button"
        accessibilityLabel={props.accessibilityLabel ?? ((loading && loadingLabel) || label)}
        accessibilityHint={props.accessibilityHint}
        aria-describedby={props['aria-describedby']}
        accessibilityState={{ disabled: blocked, busy: loading }}
        disabled={blocked}
        onPress={props.onPress}
        testID={props.testID}
        onLayout={props.onLayout}
        style={[styles.button, blocked ? styles.disabled : styles.raised]}
      >
        <LinearGradient
          colors={[lightTheme.brandGradientStart, lightTheme.brandGradientEnd]}
          start={LEFT}
          end={RIGHT}
          style={styles.gradient}
        />
        {loading ? (
          <View style={styles.loading}>
            <Spinner size="small" color="#FFFFFF" />
            {loadingLabel ? (
              <Text adjustsFontSizeToFit numberOfLines={1} style={styles.loadingLabel}>
                {loadingLabel}
              </Text>
            ) : null}
          </View>
        ) : (
          <View style={styles.labelled}>
            {props.icon ? <Icon name={props.icon} size={20} color="#FFFFFF" /> : null}
            <Text style={styles.label}>{label}</Text>
          </View>
        )}
      </Touchable>
    </View>
  );
}

/**
 * A minimum height lets a label that wraps make the button taller, whereas the loading label is
 * held to one line and shrunk to fit. The solid background lies beneath the gradient. The gradient
 * needs the same radius as the button, which doesn't clip it, or its corners would show square.
 */
const styles = StyleSheet.create({
  button: {
    minHeight: ACTION_BUTTON_MIN_HEIGHT,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderRadius: borderRadius.lg,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: lightTheme.brandGradientEnd,
  },
  raised: { boxShadow: '0px 6px 10px rgba(80, 80, 80, 0.4)' },
  disabled: { opacity: 0.45 },
  gradient: { ...StyleSheet.absoluteFillObject, borderRadius: borderRadius.lg },
  label: { ...typography.headline, fontWeight: '700', color: '#FFFFFF', textAlign: 'center' },
  labelled: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  loading: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  loadingLabel: { ...typography.callout, color: '#FFFFFF', flexShrink: 1 },
});
