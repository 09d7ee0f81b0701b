// Picks one value out of a list: the page's own select, or the wheel on a phone.
import { type CSSProperties, type FocusEvent, type KeyboardEvent, memo, useRef } from 'react';
import { Platform } from 'react-native';
import { borderRadius, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { DrumPickerWheel, type PickerOption } from './DrumPickerWheel';

export interface DrumPickerProps<Value extends string | number = string | number> {
  readonly options: readonly PickerOption<Value>[];
  readonly selectedValue: Value | null | undefined;
  readonly onValueChange: (value: Value) => void;
  readonly theme: ThemePalette;
  readonly width?: number;
  readonly accessibilityLabel?: string;
  /** Shown as the current choice while nothing is set; choosing any entry still reports it. */
  readonly unsetLabel?: string;
}

const UNSET_MARKER = '__drum-picker-unset__';
const NO_MATCH = 'none';
/** Digits that follow each other within it are one number. */
const DIGIT_PAUSE_MS = 1000;

function DrumPickerBase<Value extends string | number>(props: DrumPickerProps<Value>) {
  if (Platform.OS !== 'web') {
    const { unsetLabel: _unsetLabel, ...wheel } = props;
    return <DrumPickerWheel {...(wheel as unknown as DrumPickerProps)} />;
  }
  return <PageSelect {...props} />;
}

function PageSelect<Value extends string | number>(props: DrumPickerProps<Value>) {
  const { options, selectedValue, onValueChange, theme, width = 160, unsetLabel } = props;
  const index = options.findIndex((option) => option.value === selectedValue);
  const current = unsetLabel ? UNSET_MARKER : index < 0 ? NO_MATCH : String(index);
  const choose = (position: string) => {
    const chosen = options[Number(position)];
    if (chosen) onValueChange(chosen.value);
  };
  const typed = useRef({ digits: '', at: 0 });
  /** For the engine a digit that comes twice asks for the next entry that begins with it: 11 would be 10. */
  const chooseTyped = (event: KeyboardEvent<HTMLSelectElement>) => {
    if (!/^\d$/.test(event.key) || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    const { digits, at } = typed.current;
    const number = event.timeStamp - at < DIGIT_PAUSE_MS ? digits + event.key : event.key;
    typed.current = { digits: number, at: event.timeStamp };
    const entry = [...event.currentTarget.options].find(
      ({ text }) => Number.parseInt(text, 10) === Number(number),
    );
    if (!entry) return;
    const isOpen = event.target !== event.currentTarget;
    if (isOpen && event.target !== entry) entry.focus();
    else choose(entry.value);
  };
  /** What keys reach in the open list counts at once: whoever then presses beside the list has chosen it. */
  const chooseReached = ({ target, relatedTarget }: FocusEvent<Element>) => {
    if (!(target instanceof HTMLOptionElement && relatedTarget instanceof HTMLOptionElement)) return;
    // A press may still slip off.
    if (!target.matches(':active')) choose(target.value);
  };
  const colours = { color: theme.text, backgroundColor: theme.surface, borderColor: theme.border };
  return (
    <select
      aria-label={props.accessibilityLabel}
      value={current}
      onChange={({ target }) => choose(target.value)}
      onKeyDown={chooseTyped}
      onFocus={chooseReached}
      style={{ ...SELECT_STYLE, ...colours, width }}
    >
      {unsetLabel ? (
        <option value={UNSET_MARKER} disabled>
          {unsetLabel}
        </option>
      ) : null}
      {current === NO_MATCH ? <option value={NO_MATCH} disabled hidden /> : null}
      {options.map((option, position) => (
        <option key={`${option.value}`} value={position}>
          {option.label}
        </option>
      ))}
    </select>
  );
}

const SELECT_STYLE: CSSProperties = {
  height: 36,
  maxWidth: '100%',
  alignSelf: 'center',
  alignItems: 'center',
  boxSizing: 'border-box',
  padding: '0 8px',
  borderWidth: 1,
  borderStyle: 'solid',
  borderRadius: borderRadius.sm - 2,
  fontFamily: 'inherit',
  fontSize: typography.body.fontSize,
};

function sameOptions(first: readonly PickerOption[], second: readonly PickerOption[]): boolean {
  return (
    first.length === second.length &&
    first.every(
      (option, index) => option.label === second[index]?.label && option.value === second[index]?.value,
    )
  );
}

function sameProps(previous: DrumPickerProps, next: DrumPickerProps): boolean {
  return (
    previous.selectedValue === next.selectedValue &&
    previous.onValueChange === next.onValueChange &&
    previous.theme === next.theme &&
    previous.width === next.width &&
    previous.accessibilityLabel === next.accessibilityLabel &&
    previous.unsetLabel === next.unsetLabel &&
    sameOptions(previous.options, next.options)
  );
}

/** Re-renders only when something it shows or calls has changed. */
export const DrumPicker = memo(DrumPickerBase, sameProps as never) as typeof DrumPickerBase;
