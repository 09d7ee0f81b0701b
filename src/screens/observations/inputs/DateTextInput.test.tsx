// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { format } from 'date-fns';
import { afterEach, expect, test, vi } from 'vitest';
import { releaseCoveredFocus, rememberCoveredFocus } from '../../../components/page/focusHandoff';
import { DateTextInput, type DateTextInputProps } from './DateTextInput';
import { parseTypedDate } from './parseTypedDate';

// Unmounts what a test rendered, so that the label "Day" finds just the field of the running test.
afterEach(cleanup);

// Each text carries a year, so no second argument is needed. The field's own text form is among
// them: "8/5/26" gets its two digits filled up to 2026.
test.each([
  '8/5/26',
  '8-5-2026',
  '2026-8-5',
  'aug 5 2026',
  ' August 5th, 2026 ',
  'Wednesday, August 5, 2026',
  'Aug. 5, 2026',
])('"%s" is August 5, 2026', (text) => {
  expect(parseTypedDate(text)).toEqual(new Date(2026, 7, 5));
});

// The year is missing, so the year of the second argument is tried first. December 31, 2026 lies
// after August 5, 2026 and falls back to 2025, while "8-5" is midnight of the same day, before
// nine o'clock, and stays in 2026.
test.each([
  ['3/9', new Date(2026, 2, 9)],
  ['8-5', new Date(2026, 7, 5)],
  ['12/31', new Date(2025, 11, 31)],
  ['Aug 6', new Date(2025, 7, 6)],
  ['4/31', null],
])('"%s" on August 5, 2026 is the last one so far', (text, day) => {
  expect(parseTypedDate(text, new Date(2026, 7, 5, 9))).toEqual(day);
});

// They fail at different places: "Sept" is neither an abbreviation nor a full month name,
// "8/5/202" has a year of three digits and matches no form, and year 50 lies below the first year
// that is accepted.
test.each([
  'Sept 5 2026',
  '5 August 2026',
  '2/29/2027',
  '4/31/2026',
  '13/1/2026',
  '8/5/202',
  // Of a day that may lie ahead, nobody knows the year.
  '8/5',
  '0050-01-01',
  '',
])('"%s" is no date', (text) => {
  expect(parseTypedDate(text)).toBeNull();
});

function renderField(props: Partial<DateTextInputProps> = {}) {
  const onChange = vi.fn();
  render(
    <DateTextInput
      value={new Date(2026, 7, 5)}
      display={(date) => format(date, 'M/dd/yy')}
      onChange={onChange}
      accessibilityLabel="Day"
      {...props}
    />,
  );
  return { onChange, input: screen.getByLabelText<HTMLInputElement>('Day') };
}

/**
 * The blur is what commits, so the text has to be changed before it.
 */
function typeInto(text: string, props: Partial<DateTextInputProps> = {}) {
  const { onChange, input } = renderField(props);
  fireEvent.focus(input);
  fireEvent.change(input, { target: { value: text } });
  fireEvent.blur(input);
  return { onChange, input };
}

// The bounds are given with hours on purpose: a typed day is midnight, which lies before 17:00 of
// the same day and would be refused if the raw times were compared.
test('a typed day within the bounds is committed, whatever their time of day', () => {
  const { onChange } = typeInto('8/4/2026', {
    minimumDate: new Date(2026, 7, 4, 17),
    maximumDate: new Date(2026, 7, 4, 9),
  });
  expect(onChange.mock.calls).toEqual([[new Date(2026, 7, 4)]]);
});

// A day after the maximum, an unreadable text and an empty one end alike: no change is reported
// and the field shows its committed text again.
test.each(['8/6/2026', 'soon', ''])('typing "%s" restores the committed day', (text) => {
  const { onChange, input } = typeInto(text, { maximumDate: new Date(2026, 7, 5, 9) });
  expect(onChange).not.toHaveBeenCalled();
  expect(input.value).toBe('8/05/26');
});

test('what is typed first replaces the committed day, and goes on after a lock', async () => {
  const { input } = renderField();
  // Waits one timer turn before reading, so that a selection made shortly after the focus event
  // counts too.
  const selected = async () => {
    await new Promise((resolve) => setTimeout(resolve));
    return input.value.slice(input.selectionStart ?? 0, input.selectionEnd ?? 0);
  };
  act(() => input.focus());
  expect(await selected()).toBe('8/05/26');
  fireEvent.change(input, { target: { value: '8/1' } });
  // Has to come before the blur, which then keeps the draft "8/1" instead of committing it. With a
  // draft present the returning focus selects nothing, hence the empty selection at the end.
  rememberCoveredFocus();
  act(() => input.blur());
  act(() => releaseCoveredFocus());
  expect(document.activeElement).toBe(input);
  expect(await selected()).toBe('');
});
