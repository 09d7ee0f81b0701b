// @vitest-environment jsdom
import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { colors } from '../../ground/theme/themeTokens';
import { countOptions } from './countOptions';
import { DrumPicker } from './DrumPicker';

const onChoose = vi.fn();
afterEach(() => {
  cleanup();
  onChoose.mockClear();
});

/**
 * `onChoose` does not feed a choice back, so `selectedValue` stays as given and what has been
 * typed lives only in the picker.
 */
function open(value: number | null) {
  const options = countOptions(100);
  render(
    <DrumPicker options={options} selectedValue={value} onValueChange={onChoose} theme={colors.light} />,
  );
  return screen.getByRole<HTMLSelectElement>('combobox');
}

/** Pairs of a key and the seconds since the press before. */
function type(list: HTMLElement, digits: readonly (readonly [key: string, after: number])[]) {
  // Starts well above 0, the time the picker holds while nothing is typed. Each call of `type`
  // starts over from here.
  let at = 10_000;
  for (const [key, after] of digits) {
    at += after * 1000;
    const event = createEvent.keyDown(list, { key });
    // An event's own `timeStamp` comes from the real clock and can't be assigned, so it is
    // redefined; pauses are then exact without waiting.
    Object.defineProperty(event, 'timeStamp', { value: at });
    fireEvent(list, event);
  }
}

// The picker begins a new number when over 1000 ms have passed and the text would end in two
// digits. So 3 and, 1.5 s later, 4 give 4, while "1." followed as late by 5 stays one number, 1.5,
// taken as 2. Backspace continues the text after any pause: "12" becomes "1", then "15". And 555
// is held to the highest entry, 99.
it.each([
  [
    'the same digit twice',
    0,
    [
      ['1', 2],
      ['1', 0.5],
    ],
    11,
  ],
  ['a digit over a higher number', 12, [['7', 2]], 7],
  [
    'digits after a pause',
    0,
    [
      ['3', 2],
      ['4', 1.5],
    ],
    4,
  ],
  [
    'a digit that leads past the list',
    0,
    [
      ['5', 2],
      ['5', 0.5],
      ['5', 0.5],
    ],
    99,
  ],
  [
    'a decimal',
    0,
    [
      ['1', 2],
      ['.', 0.5],
      ['5', 1.5],
    ],
    2,
  ],
  [
    'a digit taken back',
    0,
    [
      ['1', 2],
      ['2', 0.5],
      ['Backspace', 2],
      ['5', 0.5],
    ],
    15,
  ],
] as const)('takes what is typed for one number: %s', (_what, value, digits, number) => {
  type(open(value), digits);
  // Each key reports at once, so 11 is preceded by a call with 1; only the last one counts.
  expect(onChoose).toHaveBeenLastCalledWith(number);
});

it('chooses what keys reach in the open list, and nothing as it opens', () => {
  const list = open(null);
  // With nothing selected a hidden entry comes first; the two after it are 0 and 1.
  const [, first, second] = list.options;
  if (!first || !second) throw new Error('The list is empty');
  // Focus that comes from the select itself is the list opening. Only a move from one entry to
  // another is a choice.
  fireEvent.focusIn(first, { relatedTarget: list });
  expect(onChoose).not.toHaveBeenCalled();
  fireEvent.focusIn(second, { relatedTarget: first });
  expect(onChoose.mock.calls).toEqual([[1]]);
});

it('takes nothing back that was not typed just now', () => {
  const list = open(12);
  // The 12 was set and not typed, so there is no text to shorten and the key does nothing.
  type(list, [['Backspace', 2]]);
  type(list, [['3', 2]]);
  // Leaving the field forgets the typed 3; otherwise the last Backspace would shorten it and
  // report another value.
  fireEvent.blur(list);
  type(list, [['Backspace', 2]]);
  expect(onChoose.mock.calls).toEqual([[3]]);
});

it('goes on to the next field by the Tab key, also from the open list', () => {
  render(
    <>
      <button type="button" id="before" />
      <DrumPicker options={countOptions(3)} selectedValue={0} onValueChange={onChoose} theme={colors.light} />
      <button type="button" disabled />
      <button type="button" id="after" />
    </>,
  );
  const list = screen.getByRole<HTMLSelectElement>('combobox');
  for (const [shiftKey, id] of [
    [false, 'after'],
    [true, 'before'],
  ] as const) {
    // Sent to an entry and not to the select, which is how the picker knows that the list is open.
    // The focus moves on only when the select gets it back, and passes over the disabled button.
    fireEvent.keyDown(list.options[0] as Element, { key: 'Tab', shiftKey });
    // As the engine does.
    list.focus();
    expect(document.activeElement?.id).toBe(id);
  }
});
