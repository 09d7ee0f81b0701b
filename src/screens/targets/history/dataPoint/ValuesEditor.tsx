// The values of a data point while it is entered: single trials or episodes, or one number.
import type { ComponentType } from 'react';
import { NumberStepper } from '../../../../components/fields/NumberStepper';
import { usePalette } from '../../../../components/hooks/usePalette';
import type { ObservationComponent } from '../../../../services/observations/scores';
import type { EntryKind } from '../../../../shared/measures/entries';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { rateUnitLabel } from '../../../../shared/targets/rates';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { useExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { DurationPickerField } from '../../config/pickers/DurationPickerField';
import { DttEntries, DurationEntries, PromptEntries, type ValuesEditorProps } from './EntryLists';
import { newEntry } from './newEntry';
import { TrialsEditor } from './TrialsEditor';

/**
 * The upper limit of both count fields, the plain count and the count of a rate.
 */
const MAX_COUNT = 999;

/**
 * The type demands an editor for each EntryKind, so a new kind doesn't compile until it has one
 * here. The functions below can be used this early because function declarations are hoisted.
 */
const EDITORS: Readonly<Record<EntryKind, ComponentType<ValuesEditorProps>>> = {
  trial: TrialEditor,
  promptedTrial: PromptEntries,
  steps: StepTrialsEditor,
  episode: DurationEntries,
  period: RateEditor,
  event: CountEditor,
  // Such a target has no data points of this kind.
  choices: () => null,
};

export function ValuesEditor(props: ValuesEditorProps) {
  // The name needs its capital letter, as JSX takes a lower-case tag for a built-in element. The
  // components come from a fixed table, so a new render with the same kind keeps the state of the
  // editor.
  const Editor = EDITORS[measureOf(props.target).entry];
  return <Editor {...props} />;
}

function StepTrialsEditor({ target, values, onChange }: ValuesEditorProps) {
  return (
    <TrialsEditor
      target={target}
      trials={values.trials}
      onChange={(trials) => onChange({ ...values, trials })}
    />
  );
}

/** The percentage alone serves where the trials aren't known one by one. */
function TrialEditor(props: ValuesEditorProps) {
  // The percentage is kept in values.total and offered only while there are no entries. Adding the
  // first trial hides the field, and removing the last one brings it back.
  const { values, onChange } = props;
  const palette = usePalette();
  const field = useExpandedField();
  return (
    <>
      <DttEntries {...props} />
      {values.entries.length === 0 ? (
        <FormSection title="OR">
          <NumberStepper
            {...field.of('percent')}
            label="Percent Correct"
            valueSuffix="%"
            max={100}
            nullDefault={0}
            value={values.total}
            onChange={(total) => onChange({ ...values, total })}
            theme={palette}
          />
        </FormSection>
      ) : null}
    </>
  );
}

/**
 * The count is the total itself. The spread keeps the other values as they are.
 */
function CountEditor({ values, onChange }: ValuesEditorProps) {
  const palette = usePalette();
  const field = useExpandedField();
  return (
    <FormSection title="DATA">
      <NumberStepper
        {...field.of('count')}
        label="Count"
        max={MAX_COUNT}
        nullDefault={0}
        value={values.total}
        onChange={(total) => onChange({ ...values, total })}
        theme={palette}
      />
    </FormSection>
  );
}

/**
 * A rate is held as a single entry with a count in value and the time in durationMs. The picker
 * works in whole seconds: 90500 ms shows as 90, and choosing 45 stores 45000. A missing duration
 * is passed as null, not as zero.
 */
function RateEditor({ target, values, onChange }: ValuesEditorProps) {
  const palette = usePalette();
  const field = useExpandedField();
  const [period] = values.entries;
  // Merges one part into the entry, so that setting the count keeps the time and the other way
  // round. The first change creates the entry: a count of 5 makes one with sequence 1 and value 5,
  // and choosing 600 seconds then adds 600000 ms under the same id. The result is a list of
  // exactly one entry.
  const change = (part: Partial<ObservationComponent>) =>
    onChange({ ...values, entries: [{ ...(period ?? newEntry(target, 0)), ...part }] });
  return (
    <FormSection title={`RATE ${rateUnitLabel(target.ratePeriod).toUpperCase()}`}>
      <NumberStepper
        {...field.of('count')}
        label="Count"
        max={MAX_COUNT}
        nullDefault={0}
        value={period?.value ?? null}
        onChange={(value) => change({ value })}
        theme={palette}
      />
      <DurationPickerField
        {...field.of('time')}
        label="Observed Time"
        valueSecs={period?.durationMs === undefined ? null : Math.floor(period.durationMs / 1000)}
        onChange={(seconds) => change({ durationMs: seconds * 1000 })}
      />
    </FormSection>
  );
}
