// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setWindowWidth } from '../../../tests/support/window/pageLayout';
import { lightTheme } from '../../ground/theme/themeTokens';
import { NumberStepper } from './NumberStepper';

// Unmounts the rendered tree, so that the next case finds a single field labelled Trials.
afterEach(cleanup);

/**
 * Shared by all tests and cleared before each, because they compare the whole list of calls.
 */
const onChange = vi.fn();

beforeEach(() => {
  onChange.mockClear();
  // Wide enough for the desktop form, where the value can be typed.
  setWindowWidth(1280);
});

/**
 * Plays the parent form: a reported value comes back as the `value` prop, so the field shows what
 * was accepted. Without `min` the range is 0 to 10.
 */
function Stepper({
  initial,
  nullDefault,
}: {
  readonly initial: number | null;
  readonly nullDefault?: number;
}) {
  const [value, setValue] = useState(initial);
  const [isExpanded, setIsExpanded] = useState(false);
  return (
    <NumberStepper
      label="Trials"
      value={value}
      max={10}
      nullDefault={nullDefault}
      theme={lightTheme}
      isExpanded={isExpanded}
      onToggle={() => setIsExpanded(!isExpanded)}
      onChange={(next) => {
        onChange(next);
        setValue(next);
      }}
    />
  );
}

// Columns are the typed text, the number reported and the note shown. "15" is held to 10 and
// noted, while "007" means the same as 7 and needs no note. Null in the second column stands for
// text that is refused.
test.each([
  ['7', 7, null],
  ['007', 7, null],
  ['15', 10, '15 → 10'],
  ['-5', 5, '-5 → 5'],
  ['a1b2', 10, 'a1b2 → 10'],
  ['6.7', 7, '6.7 → 7'],
  ['2,4', 2, '2,4 → 2'],
  ['.5', 1, '.5 → 1'],
  ['1,000', 10, '1,000 → 10'],
  ['4/5', null, null],
  ['4 of 5', null, null],
  ['1:30', null, null],
  ['2–3', null, null],
  ['abc', null, null],
  ['', null, null],
])('typing %j reports %j with the note %j', (typed, reported, note) => {
  render(<Stepper initial={3} />);
  const input = screen.getByLabelText<HTMLInputElement>('Trials, editable value');
  fireEvent.focus(input);
  fireEvent.change(input, { target: { value: typed } });
  fireEvent.blur(input);
  expect(onChange.mock.calls).toEqual(reported === null ? [] : [[reported]]);
  // After refused text the field is back at the initial 3.
  expect(input.value).toBe(String(reported ?? 3));
  expect(screen.queryByText(/→/)?.textContent ?? null).toBe(note);
});

test('a number goes on that was half typed as another program came to the front', async () => {
  render(<Stepper initial={3} />);
  const input = screen.getByLabelText<HTMLInputElement>('Trials, editable value');
  // Lets a timer turn pass, so that a selection made shortly after the focus has happened before
  // the caret is read.
  const selected = () => new Promise((resolve) => setTimeout(resolve));
  act(() => input.focus());
  await selected();
  fireEvent.change(input, { target: { value: '1' } });
  // The dispatched event leaves the input as the document's active element, just as when the whole
  // window loses the focus.
  fireEvent.blur(input);
  fireEvent.focus(input);
  await selected();
  expect(onChange).not.toHaveBeenCalled();
  // A caret at 1 stands behind the typed digit; a selected text would start at 0.
  expect([input.value, input.selectionStart]).toEqual(['1', 1]);
});

test('a value outside the range stays selectable, and opening an empty field takes its default', () => {
  render(<Stepper initial={12} />);
  fireEvent.click(screen.getByRole('button', { name: 'Trials, open picker' }));
  const options = [...screen.getByRole('combobox', { name: 'Trials' }).querySelectorAll('option')];
  // The range gives 0 to 10, and the current 12 follows as an extra option.
  expect(options.map((option) => option.textContent)).toEqual([...Array(11).keys(), 12].map(String));
  cleanup();
  render(<Stepper initial={null} nullDefault={4} />);
  fireEvent.click(screen.getByRole('button', { name: 'Trials, open picker' }));
  // Opening the field that held 12 reported nothing, so the single call comes from the empty one.
  expect(onChange.mock.calls).toEqual([[4]]);
});
