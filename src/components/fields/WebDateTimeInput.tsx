// The date and time input of the page, with the change contract of the platform's date-time picker.
import { format, isValid } from 'date-fns';
import { type ChangeEvent, type CSSProperties, useState } from 'react';
import { borderRadius, colors, typography } from '../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../stores/useAppearanceStore';

export type DateTimeMode = 'date' | 'time' | 'datetime';

export interface DateTimeChangeEvent {
  readonly type: 'set';
  readonly nativeEvent: { readonly timestamp: number };
}

export interface WebDateTimeInputProps {
  readonly value: Date | null | undefined;
  readonly mode?: DateTimeMode;
  readonly onChange: (event: DateTimeChangeEvent, date: Date) => void;
  readonly minimumDate?: Date | null;
  readonly maximumDate?: Date | null;
  readonly disabled?: boolean;
  readonly accessibilityLabel?: string;
}

const INPUT_TYPES: Readonly<Record<DateTimeMode, string>> = {
  date: 'date',
  datetime: 'datetime-local',
  time: 'time',
};
const VALUE_FORMATS: Readonly<Record<DateTimeMode, string>> = {
  date: 'yyyy-MM-dd',
  datetime: "yyyy-MM-dd'T'HH:mm",
  time: 'HH:mm',
};
const SPOKEN_MODES: Readonly<Record<DateTimeMode, string>> = {
  date: 'Date',
  datetime: 'Date and time',
  time: 'Time',
};

export function WebDateTimeInput(props: WebDateTimeInputProps) {
  const { value, mode = 'date', onChange, disabled = false } = props;
  const scheme = useAppColorScheme();
  const palette = colors[scheme];
  const minimum = validDate(props.minimumDate);
  const maximum = validDate(props.maximumDate);
  const working = validDate(value) ?? new Date();
  // After the 0 of 01 the input has no value. Given the last one back, it would forget the 0.
  const [isHalfTyped, setHalfTyped] = useState(false);
  const change = (event: ChangeEvent<HTMLInputElement>) => {
    const text = event.target.value;
    setHalfTyped(!text);
    if (!text) return;
    let date = applyInputValue(working, text, mode);
    if (minimum && date < minimum) date = new Date(minimum);
    if (maximum && date > maximum) date = new Date(maximum);
    onChange({ type: 'set', nativeEvent: { timestamp: date.getTime() } }, date);
  };
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: only dialogs show it, and a time may be typed while one still fades in
      autoFocus
      type={INPUT_TYPES[mode]}
      value={isHalfTyped ? '' : formatWebInputValue(working, mode)}
      min={minimum && formatWebInputValue(minimum, mode)}
      max={maximum && formatWebInputValue(maximum, mode)}
      disabled={disabled}
      aria-label={props.accessibilityLabel ?? SPOKEN_MODES[mode]}
      onChange={change}
      // At the space of 9:00 PM the engine opens a list of its own, which would take the PM.
      onKeyDown={(event) => event.key === ' ' && event.preventDefault()}
      onBlur={() => setHalfTyped(false)}
      style={{
        ...INPUT_STYLE,
        colorScheme: scheme,
        color: palette.text,
        backgroundColor: palette.surface,
        borderColor: palette.border,
      }}
    />
  );
}

/** The input's text for a date; an invalid one counts as the present time. */
export function formatWebInputValue(date: Date, mode: DateTimeMode): string {
  return format(validDate(date) ?? new Date(), VALUE_FORMATS[mode]);
}

function applyInputValue(working: Date, text: string, mode: DateTimeMode): Date {
  const date = new Date(working);
  if (mode === 'datetime') return validDate(new Date(text)) ?? date;
  const [first = 0, second = 0, third = 0] = text.split(/[-:]/).map(Number);
  if (mode === 'time') date.setHours(first, second, 0, 0);
  else date.setFullYear(first, second - 1, third);
  return date;
}

function validDate(date: Date | null | undefined): Date | undefined {
  return date && isValid(date) ? date : undefined;
}

const INPUT_STYLE: CSSProperties = {
  boxSizing: 'border-box',
  width: '100%',
  height: 40,
  padding: '0 12px',
  borderWidth: 1,
  borderStyle: 'solid',
  borderRadius: borderRadius.sm,
  fontFamily: 'inherit',
  fontSize: typography.body.fontSize,
};
