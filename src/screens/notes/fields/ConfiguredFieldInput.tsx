// One field of a configured note: its label, the input of its kind, and what the note form adds beneath it. Without
// `onChange` it only shows the answer.
import { useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { RequiredMark } from '../../../components/fields/RequiredMark';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { FieldDetailsContext } from '../../../services/notes/fields/FieldDetailsContext';
import { generatedFieldText } from '../../../services/notes/fields/fieldPrintedValue';
import {
  hasDataParts,
  hasNoOptions,
  isChoiceField,
  isDataField,
} from '../../../services/notes/fields/noteFields';
import { type NoteResponse, responseText } from '../../../services/notes/fields/noteResponses';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import { ComposedSentenceBox } from '../sentence/ComposedSentenceBox';
import { ChoiceInput, type ChoiceInputProps } from './ChoiceInput';
import { showsRequiredMark } from './requiredFields';
import { TypedInput } from './TypedInput';
import { FIELD_TEXT_LIMITS } from './typedAnswers';

/**
 * Leaves out `name` because ConfiguredFieldInput works it out itself and passes it down.
 */
export interface FieldInputProps extends Omit<ChoiceInputProps, 'name'> {
  readonly items?: SessionDataSentences;
  /** The formatting of a retyped sentence. */
  readonly fmt?: NoteResponse;
  /**
   * Used by the composed sentence only; the other inputs have no formatting to report.
   */
  readonly onFmtChange?: (fmt: string | undefined) => void;
  readonly sectionTitle?: string;
}

/**
 * The shown text is worked out once and given to both the control and the counter, so the counted
 * length is that of the text in the input.
 */
export function ConfiguredFieldInput(props: FieldInputProps) {
  const { field, onChange, hideLabel = false, sectionTitle } = props;
  // `||` skips empty strings as well as undefined: a label of '' with the prompt 'How long?' gives
  // 'How long?'. The name is still needed when no label is drawn, since the inputs use it as their
  // accessibility label.
  const name = field.label || field.prompt || sectionTitle || '';
  // The context may supply a function that draws something extra under the field; with none,
  // nothing is added.
  const renderDetails = useContext(FieldDetailsContext);
  const text = shownText(props);
  // Undefined for a read-only field or a type without a limit, and then no counter is drawn.
  const limit = onChange && FIELD_TEXT_LIMITS[field.type];
  return (
    <View style={!hideLabel && styles.field}>
      {hideLabel || !field.label ? null : (
        <FieldLabel label={field.label} isRequired={Boolean(onChange) && showsRequiredMark(field)} />
      )}
      <FieldControl {...props} name={name} text={text} />
      {limit ? <LengthCounter fieldId={field.id} length={text.length} limit={limit} /> : null}
      {renderDetails?.(field, name)}
    </View>
  );
}

function shownText({ field, value, onChange, items }: FieldInputProps): string {
  // Only undefined means that a data field has not been retyped. An empty string is an answer of
  // its own and shows as empty, not as the generated text.
  if (isDataField(field) && value === undefined) return generatedFieldText(field, items);
  // While the field can be edited, a string is shown exactly as stored, so typing isn't
  // reformatted. Other values, and read-only answers, go through responseText.
  return onChange && typeof value === 'string' ? value : responseText(value);
}

/**
 * The order of the checks matters: a field without options is caught before ChoiceInput could draw
 * an empty group, and everything below the isDataField check may rely on having a data field.
 */
function FieldControl(props: FieldInputProps & { readonly name: string; readonly text: string }) {
  const { field, name, text, value, onChange, items } = props;
  if (hasNoOptions(field)) return <FixedText text="No options configured" name={name} />;
  if (isChoiceField(field) || field.type === 'yesNo') return <ChoiceInput {...props} />;
  if (!isDataField(field)) return <TypedInput {...props} />;
  // A data field without a handler gets fixed text in place of an input: a general remark for
  // session data or fields with data parts, the generated text for the rest.
  if (!onChange) {
    const isFilledIn = field.type === 'sessionData' || hasDataParts(field);
    return <FixedText text={isFilledIn ? 'Filled in from session data' : generatedFieldText(field, items)} />;
  }
  // The sentence box gets the stored value and its formatting separately, rather than the finished
  // `text` that TypedInput takes.
  if (field.type === 'composedSentence') {
    return (
      <ComposedSentenceBox
        field={field}
        name={name}
        value={value}
        fmt={props.fmt}
        onChange={onChange}
        onFmtChange={props.onFmtChange}
        items={items}
      />
    );
  }
  const generated = generatedFieldText(field, items);
  // Typing the generated text back in reports undefined, so the field follows the session data
  // again. Emptying the box arrives as undefined and becomes '', because undefined would bring the
  // generated text straight back. If the generated text is itself empty, clearing does report
  // undefined.
  const retype = (typed: NoteResponse = '') => onChange(typed === generated ? undefined : typed);
  // `onChange` has to come after the spread, or the caller's handler would replace `retype`.
  return <TypedInput {...props} text={text} onChange={retype} />;
}

function FieldLabel({ label, isRequired }: { readonly label: string; readonly isRequired: boolean }) {
  const palette = usePalette();
  return (
    <View style={styles.labelRow}>
      <Text testID={`configured-label-${label}`} style={[styles.label, { color: palette.text }]}>
        {label}
      </Text>
      {isRequired ? <RequiredMark /> : null}
    </View>
  );
}

/** Stands where nothing can be answered. */
function FixedText({ text, name }: { readonly text: string; readonly name?: string }) {
  const palette = usePalette();
  // Read as a single element, such as "Mood, No options configured". Without a name no label is
  // set, and the inner text speaks for itself.
  return (
    <View
      accessible
      aria-disabled
      role="group"
      accessibilityLabel={name === undefined ? undefined : `${name}, ${text}`}
      style={[styles.fixed, { borderColor: palette.border, backgroundColor: palette.surfaceSecondary }]}
    >
      <Text style={[typography.subhead, { color: palette.textTertiaryStrong }]}>{text}</Text>
    </View>
  );
}

interface LengthCounterProps {
  readonly fieldId: string;
  /**
   * A string's `length`, so an emoji can count as two or more.
   */
  readonly length: number;
  readonly limit: number;
}

function LengthCounter({ fieldId, length, limit }: LengthCounterProps) {
  const palette = usePalette();
  // The error colour starts at the limit, not past it: with a limit of 500, 499 is still plain and
  // 500 is not.
  return (
    <Text
      testID={`configured-counter-${fieldId}`}
      accessibilityLabel={`${length} of ${limit} characters`}
      style={[
        styles.counter,
        { color: length >= limit ? palette.errorTextStrong : palette.textTertiaryStrong },
      ]}
    >
      {`${length} / ${limit}`}
    </Text>
  );
}

const styles = StyleSheet.create({
  field: { marginBottom: spacing.md },
  labelRow: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs, marginBottom: spacing.sm },
  label: { ...typography.callout, flexShrink: 1 },
  fixed: { padding: spacing.smd, borderWidth: 1, borderRadius: borderRadius.sm },
  counter: { ...typography.caption1, alignSelf: 'flex-end', marginTop: spacing.xs },
});
