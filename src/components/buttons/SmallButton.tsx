/*
 * Draws an outlined button whose border, text and spinner take their colours from the current
 * palette. The outer view limits the width and takes the caller's style, while the inner Touchable
 * carries the outline, the press and the accessibility props. Loading replaces icon and label with
 * a spinner and blocks presses. The minimum height comes from PrimaryActionButton, so a change
 * there alters this button too.
 */
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { borderRadius, spacing, typography } from '../../ground/theme/themeTokens';
import { Spinner } from '../display/Spinner';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';
import { useNarrowColumnStyle } from '../page/layoutHooks';
import { ACTION_BUTTON_MIN_HEIGHT } from './PrimaryActionButton';
import { Touchable } from './Touchable';

export interface SmallButtonProps {
  readonly label: string;
  readonly onPress: () => void;
  /** Glyph before the label. */
  readonly icon?: string;
  readonly disabled?: boolean;
  readonly loading?: boolean;
  /** Style of the wrapper around the button. */
  readonly style?: StyleProp<ViewStyle>;
  readonly accessibilityLabel?: string;
  readonly accessibilityHint?: string;
  readonly testID?: string;
}

/** The outlined secondary action beside or under a `PrimaryActionButton`. */
export function SmallButton(props: SmallButtonProps) {
  // The label as default keeps a spoken name on the button while loading, when the visible text is
  // gone.
  const { label, onPress, loading = false, style, accessibilityLabel = label, accessibilityHint } = props;
  // Because loading defaults to false, an omitted disabled gives false here and not undefined, so
  // the accessibility state gets a definite value.
  const disabled = props.disabled || loading;
  const palette = usePalette();
  const narrowColumn = useNarrowColumnStyle();
  // The caller's style reaches the wrapper, not the outlined box, so a margin or flex works, but a
  // border colour set there wouldn't change the outline.
  return (
    <View style={[narrowColumn, style]}>
      <Touchable
        activeOpacity={0.7}
        accessibilityRole="button"
        accessibilityLabel={accessibilityLabel}
        accessibilityHint={accessibilityHint}
        accessibilityState={{ disabled, busy: loading }}
        testID={props.testID}
        disabled={disabled}
        onPress={onPress}
        style={[styles.button, { borderColor: palette.border }, disabled && styles.disabled]}
      >
        {loading ? (
          <Spinner size="small" color={palette.text} />
        ) : (
          <View style={styles.content}>
            {props.icon ? <Icon name={props.icon} size={18} color={palette.text} /> : null}
            <Text style={[styles.label, { color: palette.text }]}>{label}</Text>
          </View>
        )}
      </Touchable>
    </View>
  );
}

/**
 * The border colour is missing here because it depends on the palette and is added at render.
 * React Native counts the border within minHeight, so the outline adds nothing to the minimum of
 * 50.
 */
const styles = StyleSheet.create({
  button: {
    minHeight: ACTION_BUTTON_MIN_HEIGHT,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderWidth: 1,
    borderRadius: borderRadius.lg,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disabled: { opacity: 0.45 },
  content: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  label: { ...typography.headline, fontWeight: '600', textAlign: 'center' },
});
