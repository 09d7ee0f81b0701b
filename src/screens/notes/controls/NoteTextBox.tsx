// The text inputs of the note screens: a box that grows with its text, and a single line.
import { type StyleProp, StyleSheet, type TextInputProps, type TextStyle } from 'react-native';
import { CaretTrackedTextInput } from '../../../components/fields/CaretTrackedTextInput';
import { useAutoGrowTextArea } from '../../../components/hooks/useAutoGrowTextArea';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { collapseLineBreaks } from '../../../shared/text/displayText';

/**
 * Both inputs share these props. `value` comes from the caller, and neither component keeps a copy
 * of the text.
 */
export interface NoteTextBoxProps {
  readonly value: string;
  readonly onChangeText?: (text: string) => void;
  readonly accessibilityLabel: string;
  readonly accessibilityHint?: string;
  readonly placeholder?: string;
  /**
   * Undefined counts as editable; an explicit false also switches the background to the secondary
   * surface.
   */
  readonly editable?: boolean;
  readonly maxLength?: number;
  readonly style?: StyleProp<TextStyle>;
  readonly testID?: string;
}

/**
 * TypedInput uses this for its tall text area, where it replaces the 44 of the base style.
 */
export const TEXT_AREA_MIN_HEIGHT = 100;

/** With `isOneLine`, line breaks become spaces and Return ends the editing. */
export function NoteTextBox({
  value,
  onChangeText,
  isOneLine = false,
  style,
  ...props
}: NoteTextBoxProps & { readonly isOneLine?: boolean }) {
  const boxStyle = useInputStyle(props.editable, style);
  // The input below is given no `style` directly, so the box's look can reach it only through what
  // this hook returns. The result is spread after `props` and wins over props of the same name.
  const growing = useAutoGrowTextArea({ value, style: boxStyle, measurePlaceholder: true });
  return (
    <CaretTrackedTextInput
      {...props}
      {...growing}
      multiline
      value={value}
      onChangeText={(text) => onChangeText?.(isOneLine ? collapseLineBreaks(text) : text)}
      placeholderTextColor={usePalette().textTertiaryStrong}
      textAlignVertical="top"
      {...(isOneLine && { submitBehavior: 'blurAndSubmit', blurOnSubmit: true, returnKeyType: 'done' })}
    />
  );
}

/**
 * Accepts all of TextInputProps, so a caller can add `onFocus` or `inputMode`. The style and
 * placeholder colour come after the spread, so a caller's `placeholderTextColor` has no effect.
 */
export function NoteTextLine({ style, ...props }: NoteTextBoxProps & TextInputProps) {
  return (
    <CaretTrackedTextInput
      {...props}
      style={useInputStyle(props.editable, style)}
      placeholderTextColor={usePalette().textTertiaryStrong}
    />
  );
}

function useInputStyle(editable = true, style: StyleProp<TextStyle>): StyleProp<TextStyle> {
  const palette = usePalette();
  const backgroundColor = editable ? palette.surface : palette.surfaceSecondary;
  // The caller's style stands last and wins, which is how an invalid number gets its error border
  // in place of the palette's.
  return [styles.input, { color: palette.text, borderColor: palette.border, backgroundColor }, style];
}

const styles = StyleSheet.create({
  input: {
    ...typography.subhead,
    width: '100%',
    minHeight: 44,
    paddingHorizontal: spacing.smd,
    paddingVertical: 10,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
  },
});
