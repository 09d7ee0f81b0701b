// A date that is typed. What can't be read, or lies outside the allowed days, is dropped and the committed date stays.
import { startOfDay } from 'date-fns';
import { useCallback } from 'react';
import { type StyleProp, StyleSheet, TextInput, type TextStyle } from 'react-native';
import { selectTextOnFocus } from '../../../components/fields/selectTextOnFocus';
import { usePalette } from '../../../components/hooks/usePalette';
import { useTypedDraft } from '../../../components/hooks/useTypedDraft';
import { useFocusHandoffCommit } from '../../../components/page/focusHandoff';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { setAriaDescription } from '../../../components/page/setAriaDescription';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { parseTypedDate } from './parseTypedDate';

export interface DateTextInputProps {
  /**
   * With null the committed text is empty and the placeholder shows.
   */
  readonly value: Date | null;
  readonly display: (date: Date) => string;
  readonly enabled?: boolean;
  /** Inclusive, by calendar day. */
  readonly minimumDate?: Date;
  /**
   * Also settles the year of a date typed without one, see commit.
   */
  readonly maximumDate?: Date;
  /**
   * Gets local midnight of the typed day, after the bounds were checked. It is called on submit or
   * blur, not while typing, and also when the same day was typed again.
   */
  readonly onChange: (date: Date) => void;
  /** For a date that may be missing: its text was deleted. */
  readonly onClear?: () => void;
  readonly accessibilityLabel: string;
  readonly placeholder?: string;
  readonly style?: StyleProp<TextStyle>;
}

const HINT = 'Type a date, for example 8/11/2026';

/**
 * Shows the draft while there is one and the committed text otherwise. The owner keeps the date: a
 * commit drops the draft and reports the day, and the new text appears once the owner passes the
 * new value back.
 */
export function DateTextInput(props: DateTextInputProps) {
  const { value, display, enabled = true, onChange, placeholder = 'M/D/YYYY' } = props;
  const palette = usePalette();
  const isWide = useIsDesktop();
  const committedText = value ? display(value) : '';
  // The date goes in as a number, because two Date objects of the same moment are not equal when
  // compared.
  const { draft, type, clear } = useTypedDraft({ over: value?.getTime(), committedText, isWide, enabled });

  const commit = () => {
    // Null means that nothing was typed, which is not the same as an emptied field, whose draft is
    // ''. Leaving an untouched field therefore reports nothing.
    if (draft === null) return;
    // Dropped before the text is judged, so that a refused text gives way to the committed one.
    // The lines below still read the typed text from this render's `draft`.
    clear();
    // Clearing counts just when there was a date to remove. The empty text then parses to null, so
    // onChange doesn't follow.
    if (value && draft.trim() === '') props.onClear?.();
    // With a maximum of August 5, 2026 a typed "8/6" becomes August 6, 2025. Without a maximum a
    // text that lacks its year is dropped.
    const date = parseTypedDate(draft, props.maximumDate);
    // The bounds are still needed after parsing: a typed year may lie past the maximum, and a year
    // that was stepped back may lie before the minimum.
    if (date && isWithin(date, props)) onChange(date);
  };
  // Kept stable, because React calls a new ref function again after every render, first the old
  // one with null and then the new one with the node.
  const describe = useCallback((node: TextInput | null) => setAriaDescription(node, HINT), []);
  return (
    <TextInput
      ref={describe}
      value={draft ?? committedText}
      onChangeText={type}
      onSubmitEditing={commit}
      onBlur={useFocusHandoffCommit(commit)}
      // What is typed replaces the date; one that was half typed before a lock goes on.
      onFocus={draft === null ? selectTextOnFocus : undefined}
      editable={enabled}
      aria-disabled={!enabled}
      placeholder={enabled ? placeholder : '—'}
      placeholderTextColor={palette.textTertiaryStronger}
      returnKeyType="done"
      accessibilityLabel={props.accessibilityLabel}
      accessibilityHint={HINT}
      style={[styles.input, { color: palette.text, borderColor: palette.separator }, props.style]}
    />
  );
}

/**
 * Expects `date` at local midnight, as parseTypedDate returns it. Both bounds are cut to the start
 * of their day, so a minimum of August 4, 17:00 still admits August 4. A missing bound doesn't
 * limit.
 */
function isWithin(date: Date, { minimumDate, maximumDate }: DateTextInputProps): boolean {
  if (minimumDate && date < startOfDay(minimumDate)) return false;
  return !maximumDate || date <= startOfDay(maximumDate);
}

const styles = StyleSheet.create({
  input: {
    ...typography.body,
    minWidth: 116,
    minHeight: 32,
    paddingHorizontal: spacing.sm,
    borderWidth: 1,
    borderRadius: borderRadius.xs,
    textAlign: 'right',
  },
});
