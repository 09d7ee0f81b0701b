// Picks one value out of a list: the page's own select, or the wheel on a phone.
import { type ChangeEvent, type CSSProperties, memo } from 'react';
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
  const choose = (event: ChangeEvent<HTMLSelectElement>) => {
    const chosen = options[event.target.selectedIndex - (current === String(index) ? 0 : 1)];
    if (chosen) onValueChange(chosen.value);
  };
  const colours = { color: theme.text, backgroundColor: theme.surface, borderColor: theme.border };
  return (
    <select
      aria-label={props.accessibilityLabel}
      value={current}
      onChange={choose}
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
