// The compact action of desktop toolbars and headers, drawn in the scheme of the toolbar around it.
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { colors, desktopChrome, whiteTextShade, zeplinColors } from '../../ground/theme/themeTokens';
import type { ColorScheme } from '../../stores/useAppearanceStore';
import { Spinner } from '../display/Spinner';
import { useToolbarScheme } from '../headers/toolbarContext';
import { Touchable } from './Touchable';

export type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'destructive';

export interface ButtonProps {
  readonly label: string;
  readonly onPress: () => void;
  readonly variant?: ButtonVariant;
  readonly disabled?: boolean;
  readonly loading?: boolean;
  /**
   * Replaces the visible label while loading; when it is undefined the normal label stays beside
   * the spinner. The spoken name doesn't change with it.
   */
  readonly loadingLabel?: string;
  readonly testID?: string;
  readonly accessibilityLabel?: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly scheme?: ColorScheme;
  readonly maxFontSizeMultiplier?: number;
}

/**
 * Colours the label and the spinner alike. Primary has the same text colour in both schemes
 * because its blue fill isn't overridden in the dark one. The Record types make a new variant fail
 * to compile until both schemes have a colour for it.
 */
export const BUTTON_VARIANT_TEXT_COLORS: Readonly<
  Record<ColorScheme, Readonly<Record<ButtonVariant, string>>>
> = {
  light: {
    primary: colors.light.surface,
    secondary: colors.light.textSecondary,
    ghost: desktopChrome.accent,
    destructive: desktopChrome.destructive,
  },
  dark: {
    primary: colors.light.surface,
    secondary: colors.dark.textSecondary,
    ghost: colors.dark.primary,
    destructive: colors.dark.error,
  },
};

export function Button(props: ButtonProps) {
  const { label, variant = 'secondary', disabled = false, loading = false, loadingLabel } = props;
  const scheme = useToolbarScheme(props.scheme);
  // Loading blocks presses just as disabled does, so a running action can't be started again from
  // here. Assistive technology is still told the difference, because busy follows loading alone.
  const blocked = disabled || loading;
  const color = BUTTON_VARIANT_TEXT_COLORS[scheme][variant];
  // Later styles win: base, variant, dark override, dimming, then the caller's style. A dark
  // secondary button thus starts with a white fill and a 1 wide outline, then gets the dark fill
  // and outline colour while keeping the width.
  return (
    <Touchable
      activeOpacity={0.75}
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel ?? label}
      accessibilityState={{ disabled: blocked, busy: loading }}
      testID={props.testID}
      disabled={blocked}
      onPress={props.onPress}
      style={[
        styles.button,
        styles[variant],
        scheme === 'dark' && darkStyles[variant],
        blocked && styles.disabled,
        props.style,
      ]}
    >
      <View style={styles.content}>
        {loading ? <Spinner size={14} color={color} /> : null}
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={props.maxFontSizeMultiplier}
          style={[styles.label, { color }]}
        >
          {loading ? (loadingLabel ?? label) : label}
        </Text>
      </View>
    </Touchable>
  );
}

const OUTLINE = 'rgba(60,60,67,0.22)';
const DESTRUCTIVE_OUTLINE = 'rgba(237,85,100,0.4)';

/**
 * The keys primary to destructive must match ButtonVariant, since the variant name is used to look
 * them up. The height is fixed, which fits the label being held to one line.
 */
const styles = StyleSheet.create({
  button: { height: 32, borderRadius: 8, overflow: 'hidden', justifyContent: 'center' },
  primary: { backgroundColor: zeplinColors.BLUE, backgroundImage: whiteTextShade },
  secondary: { backgroundColor: '#FFFFFF', borderWidth: 1, borderColor: OUTLINE },
  ghost: { backgroundColor: 'transparent' },
  destructive: { backgroundColor: '#FFFFFF', borderWidth: 1, borderColor: DESTRUCTIVE_OUTLINE },
  disabled: { opacity: 0.45 },
  content: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    paddingHorizontal: 14,
  },
  label: { fontSize: 13, lineHeight: 18, fontWeight: '600' },
});

/**
 * The empty entries keep the lookup by variant valid for all four names. Destructive changes its
 * fill but keeps the red outline of the base styles.
 */
const darkStyles = StyleSheet.create({
  primary: {},
  secondary: { backgroundColor: colors.dark.surface, borderColor: colors.dark.border },
  ghost: {},
  destructive: { backgroundColor: colors.dark.surface },
});
