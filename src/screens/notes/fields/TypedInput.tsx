// The fields that are answered by typing. Without `onChange` they only show the answer.
import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { maxLengthFor } from '../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { isNumberText } from '../../../services/notes/fields/fieldPrintedValue';
import type { ConfiguredField } from '../../../services/notes/template/configuredNoteTemplate';
import { NoteTextBox, NoteTextLine, TEXT_AREA_MIN_HEIGHT } from '../controls/NoteTextBox';
import { cleanNumberEntry, FIELD_TEXT_LIMITS } from './typedAnswers';

export interface TypedInputProps {
  /**
   * Its type decides which input is drawn and which length limit applies.
   */
  readonly field: ConfiguredField;
  readonly name: string;
  /** As shown. */
  readonly text: string;
  /** Gets nothing when the text was emptied. */
  readonly onChange?: (text: string | undefined) => void;
}

/**
 * Holds no text itself: what is typed goes out through `onChange` and must come back as `text` to
 * be seen.
 */
export function TypedInput(props: TypedInputProps) {
  const { field, name, text, onChange } = props;
  const limit = FIELD_TEXT_LIMITS[field.type];
  // The prompt serves as placeholder and hint only while the field can be answered, so a read-only
  // field shows no invitation to type.
  const common = {
    value: text,
    editable: Boolean(onChange),
    // An empty string is reported as undefined, which callers take as the answer being withdrawn.
    onChangeText: (typed: string) => onChange?.(typed || undefined),
    accessibilityLabel: name,
    placeholder: onChange && field.prompt,
    accessibilityHint: onChange && field.prompt,
    testID: `configured-input-${name}`,
    maxLength: limit === undefined ? undefined : maxLengthFor(limit, text),
  };
  // Numbers take the plain props instead of `common`, as they clean their own input and use
  // neither prompt nor length limit.
  if (field.type === 'numeric') return <NumberInput {...props} />;
  if (field.type !== 'freeText') return <NoteTextBox {...common} style={styles.area} />;
  // With a prompt, a one-line answer still uses the growing box, which measures its placeholder
  // too, so a long prompt has room to wrap. Line breaks are turned into spaces there.
  return field.prompt ? <NoteTextBox {...common} isOneLine /> : <NoteTextLine {...common} />;
}

const NUMBER_HINT = 'Enter a number, such as 12 or 3.5. This is not saved until it is one.';

/**
 * Each change is cleaned and reported at once; leaving the field then tidies what only makes sense
 * when the entry is finished.
 */
function NumberInput({ name, text, onChange }: TypedInputProps) {
  const palette = usePalette();
  // Holds the error back during typing, when an entry may be only half written.
  const [isFocused, setIsFocused] = useState(false);
  const leave = () => {
    setIsFocused(false);
    // A comma that sets off no thousands sets off decimals, and a hyphen at the end sets off nothing.
    const number = text.trim().replace(',', '.').replace(/-$/, '');
    // Reports only a real change that is a number. "5-" becomes "5", but "1,5,2" becomes "1.5,2",
    // since `replace` with a string changes the first comma only; that is no number, so the entry
    // stays as typed.
    if (number !== text && isNumberText(number)) onChange?.(number);
  };
  // An empty field is unanswered, not invalid. The text is trimmed first, so spaces around a
  // number raise no error.
  const isInvalid = !isFocused && text !== '' && !isNumberText(text.trim());
  return (
    <>
      <NoteTextLine
        value={text}
        editable={Boolean(onChange)}
        onChangeText={(typed) => onChange?.(cleanNumberEntry(typed) || undefined)}
        onFocus={() => setIsFocused(true)}
        onBlur={leave}
        inputMode="decimal"
        accessibilityLabel={name}
        accessibilityHint={isInvalid ? NUMBER_HINT : undefined}
        aria-invalid={isInvalid}
        testID={`configured-input-${name}`}
        style={isInvalid && { borderColor: palette.error }}
      />
      {isInvalid ? (
        <Text aria-live="polite" style={[styles.error, { color: palette.errorTextStrong }]}>
          {NUMBER_HINT}
        </Text>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  area: { minHeight: TEXT_AREA_MIN_HEIGHT },
  error: { ...typography.caption1, marginTop: spacing.xs },
});
