// A field that is answered by choosing among options. Without `onChange` it only shows the answer.
import { Fragment } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing } from '../../../ground/theme/themeTokens';
import { hasDetailBox, takesSeveralOptions } from '../../../services/notes/fields/noteFields';
import type { NoteResponse } from '../../../services/notes/fields/noteResponses';
import type { ConfiguredField } from '../../../services/notes/template/configuredNoteTemplate';
import { choiceRows, pressChoice } from './choices';
import { OptionDetailInput } from './OptionDetailInput';
import { OptionRow } from './OptionRow';

/**
 * The answer belongs to the caller: a press only reports the next value, and the marks change once
 * that value comes back in as `value`.
 */
export interface ChoiceInputProps {
  readonly field: ConfiguredField;
  readonly name: string;
  readonly value?: NoteResponse;
  /** Gets nothing when the answer was taken back. */
  readonly onChange?: (value: NoteResponse | undefined) => void;
  /** The field stands alone in its section. */
  readonly hideLabel?: boolean;
  /** By option. */
  readonly details?: Readonly<Record<string, string>>;
  /**
   * Called with the option itself, not its label, because `details` is looked up by the same key.
   */
  readonly onDetailChange?: (option: string, text: string | undefined) => void;
}

export function ChoiceInput(props: ChoiceInputProps) {
  // The empty default lets `details[option]` be read without a check; an option with no text then
  // shows as ''.
  const { field, name, value, onChange, hideLabel, details = {}, onDetailChange } = props;
  const palette = usePalette();
  // One role serves the container and its rows, so a group of radios is announced as a radiogroup
  // and checkboxes as a plain group.
  const role = takesSeveralOptions(field) ? 'checkbox' : 'radio';
  // The frame goes only when the label is hidden and the field can be answered. A read-only field
  // keeps it even with `hideLabel`.
  const isFramed = !(hideLabel && onChange);
  // Each press builds the new answer from the current `value` through pressChoice. Without
  // `onChange` the rows get no `onPress`, which disables them. A detail input exists only under a
  // checked option, so its row must be checked before a text can be added.
  return (
    <View
      testID={`configured-options-${field.id}`}
      role={role === 'radio' ? 'radiogroup' : 'group'}
      accessibilityLabel={name}
      style={isFramed && [styles.frame, { borderColor: palette.border }]}
    >
      {choiceRows(field, value, Boolean(onChange)).map(({ option, label, checked }, index) => (
        <Fragment key={option}>
          {index > 0 ? <View style={[styles.divider, { backgroundColor: palette.separator }]} /> : null}
          <OptionRow
            label={label}
            checked={checked}
            role={role}
            onPress={onChange && (() => onChange(pressChoice(field, value, option)))}
          />
          {checked && hasDetailBox(field, option) ? (
            <OptionDetailInput
              label={label}
              value={details[option] ?? ''}
              onChange={onDetailChange && ((text) => onDetailChange(option, text))}
            />
          ) : null}
        </Fragment>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { paddingHorizontal: spacing.smd, borderWidth: 1, borderRadius: borderRadius.sm },
  divider: { height: StyleSheet.hairlineWidth },
});
