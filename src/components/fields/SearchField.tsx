// The search bar with its clear button. The placeholder is a text of its own over the input, because an input cannot
// cut a long one with an ellipsis.
import type { Ref } from 'react';
import {
  type ReturnKeyTypeOptions,
  type StyleProp,
  StyleSheet,
  Text,
  TextInput,
  View,
  type ViewStyle,
} from 'react-native';
import {
  colors,
  lightTheme,
  spacing,
  type ThemePalette,
  tapTarget,
  typography,
} from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { Icon } from '../icons/Icon';

export interface SearchFieldProps {
  /**
   * Called with the typed text, and with an empty string by the clear button.
   */
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  readonly placeholder?: string;
  readonly accessibilityLabel?: string;
  readonly theme?: ThemePalette;
  /**
   * The pill has a fill and no border; the outlined form has the surface colour and a border.
   */
  readonly variant?: 'pill' | 'outlined';
  readonly inputRef?: Ref<TextInput>;
  readonly autoFocus?: boolean;
  readonly returnKeyType?: ReturnKeyTypeOptions;
  /**
   * Goes to the outer container, which holds the space around the bar; `barStyle` goes to the bar
   * itself.
   */
  readonly style?: StyleProp<ViewStyle>;
  readonly barStyle?: StyleProp<ViewStyle>;
  readonly compact?: boolean;
  /**
   * Applies to the placeholder and the input alike, so that both grow by the same measure.
   */
  readonly maxFontSizeMultiplier?: number;
}

/** The frame, not the input in it, shows that the input has the focus. */
export const FRAMES_FIELD = { framesField: 'true' };
/** For a frame that fills a clipping card. */
export const FRAMES_FIELD_INSIDE = { framesField: 'inside' };

/**
 * Used for the compact pill in light palettes only.
 */
const COMPACT_FILL = 'rgba(60,60,67,0.07)';

/**
 * An empty value shows the placeholder text, any other value the clear button, so the two never
 * appear together. The input keeps its own placeholder in a transparent colour, since a visible
 * one would be drawn beneath the text that stands in for it.
 */
export function SearchField(props: SearchFieldProps) {
  const { value, onChangeText, placeholder = 'Search', theme = lightTheme, compact = false } = props;
  // Shared by the placeholder and the input, so that typed text appears in the size of the text it
  // replaces.
  const fontSize = compact ? 13 : typography.body.fontSize;
  return (
    <View style={[styles.container, props.style]}>
      <View
        dataSet={FRAMES_FIELD}
        style={[styles.bar, compact && styles.compactBar, barFill(props), props.barStyle]}
      >
        <Icon name="search" size={compact ? 13 : 16} color={theme.textTertiary} />
        <View style={styles.field}>
          {value ? null : (
            <Text
              aria-hidden
              numberOfLines={1}
              maxFontSizeMultiplier={props.maxFontSizeMultiplier}
              style={[styles.placeholder, { fontSize, color: theme.textTertiaryStronger }]}
            >
              {placeholder}
            </Text>
          )}
          <TextInput
            ref={props.inputRef}
            value={value}
            onChangeText={onChangeText}
            placeholder={placeholder}
            placeholderTextColor="transparent"
            role="searchbox"
            accessibilityLabel={props.accessibilityLabel ?? 'Search'}
            autoCorrect={false}
            autoCapitalize="none"
            autoFocus={props.autoFocus}
            returnKeyType={props.returnKeyType ?? 'search'}
            maxFontSizeMultiplier={props.maxFontSizeMultiplier}
            style={[styles.input, { fontSize, color: theme.text }]}
          />
        </View>
        {value ? (
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Clear search"
            onPress={() => onChangeText('')}
            style={tapTarget}
          >
            <Icon name="close-circle" size={compact ? 14 : 16} color={theme.textTertiary} />
          </Touchable>
        ) : null}
      </View>
    </View>
  );
}

/**
 * Receives the raw props, so the defaults for the theme and the variant are repeated here. The
 * outlined form is decided first and looks the same whether compact or not. `barStyle` is applied
 * after the result and can override it.
 */
function barFill({ theme = lightTheme, variant = 'pill', compact }: SearchFieldProps): ViewStyle {
  if (variant === 'outlined')
    return { backgroundColor: theme.surface, borderWidth: 1, borderColor: theme.border };
  // The palette is recognised by its surface colour: one with any other surface counts as light.
  const dark = theme.surface === colors.dark.surface;
  // A compact bar in the dark palette falls back to the regular control fill.
  return { backgroundColor: compact && !dark ? COMPACT_FILL : theme.controlFill };
}

/**
 * `minWidth: 0` lets the field shrink beside the icons, and the placeholder, pinned to both its
 * sides, is cut at that width. The placeholder ignores presses, so a tap on it reaches the input
 * below.
 */
const styles = StyleSheet.create({
  container: { paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    height: 36,
    borderRadius: 10,
    paddingHorizontal: 8,
  },
  compactBar: { gap: 6, height: 32, borderRadius: 8, paddingHorizontal: 10 },
  field: { flex: 1, minWidth: 0, height: '100%', justifyContent: 'center' },
  placeholder: { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' },
  input: { height: '100%', borderRadius: 6 },
});
