// A form row for a small whole number: typed on the desktop, or picked from the list of its range.
import { useMemo } from 'react';
import type { ThemePalette } from '../../ground/theme/themeTokens';
import { roundTypedNumber } from '../../shared/text/typedText';
import { useEventCallback } from '../hooks/useEventCallback';
import { DrumPicker } from '../pickers/DrumPicker';
import type { PickerOption } from '../pickers/DrumPickerWheel';
import { PickerToggleField } from '../pickers/PickerToggleField';

export interface NumberStepperProps {
  readonly label: string;
  readonly value: number | null;
  /**
   * Reports numbers only: once a value is set, this row offers no way back to null.
   */
  readonly onChange: (value: number) => void;
  readonly min?: number;
  readonly max: number;
  /** Set as the value when the picker opens while there is none. */
  readonly nullDefault?: number;
  readonly isExpanded: boolean;
  readonly onToggle: () => void;
  readonly theme: ThemePalette;
  readonly disabled?: boolean;
  readonly nullLabel?: string;
  readonly accessibilityLabel?: string;
  readonly labelColor?: string;
  readonly valueSuffix?: string;
}

export function NumberStepper(props: NumberStepperProps) {
  const { label, value, min = 0, max, nullDefault, isExpanded, theme } = props;
  const { nullLabel = 'Select', valueSuffix = '' } = props;
  // The wheel, the typed input and the opening of an empty field all report through this one
  // callback.
  const onChange = useEventCallback(props.onChange);
  // The value is among the dependencies because one outside the range adds an option of its own.
  const options = useMemo(() => numberOptions(value, min, max, valueSuffix), [value, min, max, valueSuffix]);

  const toggle = () => {
    // The default is reported before the parent toggles, and only on opening. The strict null
    // check keeps 0 as a real value that is not replaced.
    if (!isExpanded && value === null && nullDefault !== undefined) onChange(nullDefault);
    props.onToggle();
  };
  const acceptTyped = (text: string) => {
    // Null means that the text holds no usable number. Nothing is reported then, and the value
    // stays as it was.
    const typed = roundTypedNumber(text, min, max);
    if (typed !== null) onChange(typed);
  };
  // With no value the row shows `nullLabel`, yet the wheel needs a position: it rests on
  // `nullDefault`, or else on `min`. The typed text leaves out the suffix, which is handed over
  // separately.
  return (
    <PickerToggleField
      label={label}
      labelColor={props.labelColor}
      displayValue={value === null ? nullLabel : `${value}${valueSuffix}`}
      isExpanded={isExpanded}
      onToggle={toggle}
      theme={theme}
      disabled={props.disabled}
      onTypedValue={acceptTyped}
      typedValue={value === null ? undefined : String(value)}
      typedSuffix={valueSuffix}
      typedRange={{ min, max }}
    >
      <DrumPicker
        options={options}
        selectedValue={value ?? nullDefault ?? min}
        onValueChange={onChange}
        theme={theme}
        width={160}
        accessibilityLabel={props.accessibilityLabel ?? label}
        unsetLabel={value === null ? nullLabel : undefined}
      />
    </PickerToggleField>
  );
}

/** The numbers of the range; a value outside it stays visible and selectable at its end. */
function numberOptions(
  value: number | null,
  min: number,
  max: number,
  suffix: string,
): PickerOption<number>[] {
  // Both ends belong to the range, hence the 1 added: 0 to 10 makes 11 numbers. A `max` below
  // `min` leaves the list empty.
  const numbers = Array.from({ length: Math.max(0, max - min + 1) }, (_, index) => min + index);
  // Without these two lines a stored 12 in a range up to 10 would have no option to match the
  // selection.
  if (value !== null && value < min) numbers.unshift(value);
  if (value !== null && value > max) numbers.push(value);
  return numbers.map((number) => ({ label: `${number}${suffix}`, value: number }));
}
