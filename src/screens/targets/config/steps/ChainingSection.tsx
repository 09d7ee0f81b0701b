/*
 * Edits the chaining of a task analysis and the number of steps taught as one value, because the
 * second depends on the first. Going from an unchained to a chained code starts with 1 step, a
 * number already set survives a change between chained codes, and an unchained code sets it to
 * null. The stepper is shown only for a chained code.
 */
import { NumberStepper } from '../../../../components/fields/NumberStepper';
import { usePalette } from '../../../../components/hooks/usePalette';
import { isTaChained, TA_CHAINING_LABELS } from '../../../../config/taskAnalysis';
import type { ChainingSettings } from '../../../../queries/targets/saveTaskAnalysisSteps';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { useExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { OptionPickerField } from '../pickers/OptionPickerField';

interface ChainingSectionProps {
  readonly value: ChainingSettings;
  /**
   * Upper bound of the stepper. With 0 steps the bound is still 1, so that it doesn't fall below
   * the minimum.
   */
  readonly stepCount: number;
  readonly onChange: (value: ChainingSettings) => void;
}

/**
 * `Object.entries` returns the codes as strings; `Number` turns them back, '2' into 2, so that
 * they equal the numeric `chaining`.
 */
const CHAINING_OPTIONS = Object.entries(TA_CHAINING_LABELS).map(([code, label]) => ({
  label,
  value: Number(code),
}));

/** In which order the steps are taught, and how many of a chain so far. */
export function ChainingSection({ value, stepCount, onChange }: ChainingSectionProps) {
  const palette = usePalette();
  const field = useExpandedField();
  const { chaining, stepsTaught } = value;
  return (
    <FormSection title="TEACHING">
      <OptionPickerField
        {...field.of('chaining')}
        label="Chaining"
        value={chaining}
        options={CHAINING_OPTIONS}
        onChange={(code) =>
          onChange({ chaining: code, stepsTaught: isTaChained(code) ? (stepsTaught ?? 1) : null })
        }
      />
      {isTaChained(chaining) ? (
        <NumberStepper
          {...field.of('stepsTaught')}
          label="Steps Taught"
          min={1}
          max={Math.max(1, stepCount)}
          nullDefault={1}
          nullLabel="All"
          value={stepsTaught}
          onChange={(count) => onChange({ chaining, stepsTaught: count })}
          theme={palette}
        />
      ) : null}
    </FormSection>
  );
}
