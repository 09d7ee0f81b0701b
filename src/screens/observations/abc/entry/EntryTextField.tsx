/*
 * Draws a text box with a row beneath it for an optional caption, a "Required" mark and a
 * character counter. It holds no text itself: `value` comes from the parent and each edit goes
 * back through `onChangeText`. One `maxLength` feeds both the box and the counter, so the two
 * can't disagree about the limit.
 */
import { StyleSheet, Text, View } from 'react-native';
import { CharacterCounter } from '../../../../components/fields/CharacterCounter';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { NoteTextBox, TEXT_AREA_MIN_HEIGHT } from '../../../notes/controls/NoteTextBox';

export interface EntryTextFieldProps {
  /**
   * Read out by screen readers, with ", required" added where that applies. It isn't drawn, so
   * sighted users see just the placeholder and whatever heading the parent provides.
   */
  readonly label: string;
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  readonly placeholder: string;
  readonly maxLength: number;
  /**
   * Marks the field and nothing more. Whether an empty text blocks saving is decided by
   * `isComplete`.
   */
  readonly isRequired?: boolean;
  readonly isTall?: boolean;
  /**
   * Fills the free width of the foot row; without it the mark and the counter are still pushed to
   * the end by `justifyContent`.
   */
  readonly caption?: string;
  readonly testID: string;
}

/** A text of an observation, with what is left of its length. */
export function EntryTextField(props: EntryTextFieldProps) {
  const { label, value, maxLength, isRequired = false, isTall = false, caption, testID } = props;
  const palette = usePalette();
  return (
    <View style={styles.field}>
      <NoteTextBox
        value={value}
        onChangeText={props.onChangeText}
        placeholder={props.placeholder}
        maxLength={maxLength}
        accessibilityLabel={isRequired ? `${label}, required` : label}
        testID={testID}
        style={isTall && styles.tall}
      />
      <View style={styles.foot}>
        {caption ? (
          <Text style={[typography.caption1, styles.caption, { color: palette.textTertiaryStronger }]}>
            {caption}
          </Text>
        ) : null}
        {isRequired ? (
          <Text testID={`${testID}-required`} style={[styles.required, { color: palette.warningTextOnTint }]}>
            Required
          </Text>
        ) : null}
        <CharacterCounter length={value.length} maxLength={maxLength} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  field: { gap: spacing.xs },
  tall: { minHeight: TEXT_AREA_MIN_HEIGHT },
  foot: { flexDirection: 'row', justifyContent: 'flex-end', gap: spacing.sm },
  caption: { flex: 1 },
  required: { ...typography.caption1, fontWeight: '600' },
});
