// Picks one value out of a list: the page's own select, or the wheel on a phone.
import { type CSSProperties, type FocusEvent, type KeyboardEvent, memo, useRef } from 'react';
import { flushSync } from 'react-dom';
import { Platform } from 'react-native';
import { borderRadius, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { roundTypedNumber } from '../../shared/text/typedText';
import { FOCUSABLE } from '../modals/FocusReturn';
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
  /** Takes a number as it is typed, in place of the list's nearest entry. */
  readonly onTyped?: (text: string, isNew: boolean) => void;
}

const UNSET_MARKER = '__drum-picker-unset__';
const NO_MATCH = 'none';
/** Digits that follow each other within it are one number. */
const DIGIT_PAUSE_MS = 1000;
const NUMBER_KEY = /^([\d.,:/-]|Backspace)$/;
const NOTHING_TYPED = { text: '', at: 0 };

function DrumPickerBase<Value extends string | number>(props: DrumPickerProps<Value>) {
  if (Platform.OS !== 'web') {
    const { unsetLabel: _unsetLabel, ...wheel } = props;
    return <DrumPickerWheel {...(wheel as unknown as DrumPickerProps)} />;
  }
  return <PageSelect {...props} />;
}

function PageSelect<Value extends string | number>(props: DrumPickerProps<Value>) {
  const { options, selectedValue, onValueChange, theme, width = 160, unsetLabel, onTyped } = props;
  const index = options.findIndex((option) => option.value === selectedValue);
  const current = unsetLabel ? UNSET_MARKER : index < 0 ? NO_MATCH : String(index);
  const choose = (position: string) => {
    const chosen = options[Number(position)];
    if (chosen) onValueChange(chosen.value);
  };
  const typed = useRef(NOTHING_TYPED);
  /** For the engine a digit that comes twice asks for the next entry that begins with it: 11 would be 10. */
  const takeTyped = (event: KeyboardEvent<HTMLSelectElement>) => {
    const { key, timeStamp: at, currentTarget: list } = event;
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const isOpen = event.target !== list;
    if (isOpen && key === 'Tab') leaveOpenList(list, event.shiftKey ? -1 : 1);
    const numbers = options.map(({ label }) => Number.parseInt(label, 10));
    if (!NUMBER_KEY.test(key) || numbers.some(Number.isNaN)) return;
    event.preventDefault();
    const isAnother = at - typed.current.at > DIGIT_PAUSE_MS && /\d\d$/.test(typed.current.text + key);
    const before = isAnother ? '' : typed.current.text;
    if (!before && key === 'Backspace') return;
    const text = key === 'Backspace' ? before.slice(0, -1) : before + key;
    typed.current = { text, at };
    flushSync(() => {
      if (onTyped) return onTyped(text, !before);
      const nearest = roundTypedNumber(text || '0', Math.min(...numbers), Math.max(...numbers));
      choose(String(numbers.indexOf(nearest ?? Number.NaN)));
    });
    // Enter takes the entry that has the focus.
    if (isOpen) list.selectedOptions[0]?.focus();
  };
  const forgetTyped = ({ currentTarget, relatedTarget }: FocusEvent<Element>) => {
    if (!currentTarget.contains(relatedTarget)) typed.current = NOTHING_TYPED;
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
      onKeyDown={takeTyped}
      onFocus={chooseReached}
      onBlur={forgetTyped}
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

/** With the Tab key the engine only closes the list: the next number would replace the one in it. */
function leaveOpenList(list: HTMLElement, step: 1 | -1): void {
  const focusBeside = () => {
    const controls = [...document.querySelectorAll<HTMLElement>(FOCUSABLE)];
    // What isn't displayed takes no focus.
    for (let at = controls.indexOf(list); controls[at] && document.activeElement === list; at += step) {
      controls[at + step]?.focus();
    }
  };
  list.addEventListener('focus', focusBeside, { once: true });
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
    previous.onTyped === next.onTyped &&
    sameOptions(previous.options, next.options)
  );
}

/** Re-renders only when something it shows or calls has changed. */
export const DrumPicker = memo(DrumPickerBase, sameProps as never) as typeof DrumPickerBase;
