// A form row whose value is one of a few options, chosen in a picker that opens under it.

import { usePalette } from '../../../../components/hooks/usePalette';
import { DrumPicker } from '../../../../components/pickers/DrumPicker';
import { PickerToggleField } from '../../../../components/pickers/PickerToggleField';
import { type InlinePickerProps, SELECT_LABEL } from './inlinePicker';

export interface PickerFieldOption<Value extends string | number> {
  readonly label: string;
  readonly value: Value;
}

export interface OptionPickerFieldProps<Value extends string | number> extends InlinePickerProps {
  /**
   * Null shows "Select". So does a value that matches no option, but opening the row doesn't
   * replace that one.
   */
  readonly value: Value | null;
  readonly onChange: (value: Value) => void;
  /**
   * The order matters beyond display, as the first entry becomes the value when an unset field is
   * opened.
   */
  readonly options: readonly PickerFieldOption<Value>[];
}

export function OptionPickerField<Value extends string | number>(props: OptionPickerFieldProps<Value>) {
  const { label, value, onChange, options, isExpanded } = props;
  const palette = usePalette();
  // Matched with strict equality, so the number 1 doesn't find an option whose value is the string
  // '1'.
  const chosen = options.find((option) => option.value === value);
  const toggle = () => {
    const [first] = options;
    // With the options Low and High and a null value, opening reports Low before the row expands,
    // and closing without a turn keeps it. An empty list reports nothing and the value stays null.
    if (!isExpanded && value === null && first) onChange(first.value);
    props.onToggle();
  };
  return (
    <PickerToggleField
      label={label}
      displayValue={chosen?.label ?? SELECT_LABEL}
      isExpanded={isExpanded}
      onToggle={toggle}
      theme={palette}
      disabled={props.disabled}
    >
      <DrumPicker
        options={options}
        selectedValue={value}
        onValueChange={onChange}
        theme={palette}
        width={220}
        accessibilityLabel={label}
      />
    </PickerToggleField>
  );
}
