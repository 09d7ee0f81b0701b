// @vitest-environment jsdom
import { cleanup, fireEvent, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestWindow } from '../../../tests/support/screens/TestWindow';
import { lightTheme } from '../../ground/theme/themeTokens';
import { DatePickerModal } from '../modals/DatePickerModal';
import { MonthCalendar, type MonthCalendarProps } from './MonthCalendar';

// Today is a Wednesday in every test. Only Date is faked; real timers go on running.
beforeEach(() => void vi.useFakeTimers({ now: new Date('2031-05-14T12:00:00'), toFake: ['Date'] }));
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * A function, because the fixed date holds only once beforeEach has run.
 */
const today = () => new Date();
const show = (props: Partial<MonthCalendarProps>) =>
  render(
    <MonthCalendar
      displayedDate={today()}
      selectedDate={null}
      theme={lightTheme}
      onDayPress={() => {}}
      {...props}
    />,
  );
/**
 * The year in the label picks out the day buttons and leaves out the month arrows. Days with
 * tabindex -1 can't be reached by Tab.
 */
const reachable = () =>
  [...document.querySelectorAll<HTMLButtonElement>('button[aria-label*="2031"]:not([tabindex="-1"])')].map(
    (day) => day.ariaLabel,
  );

// In the third case today lies past the maximum, so the first of May is taken. In the fourth no
// day of May is open, but the grid runs from April 27 to June 7 and so holds June 2.
test.each([
  ['the selected day', { selectedDate: new Date('2031-05-20T09:00:00') }, 'Tuesday, May 20, 2031'],
  ['today', {}, 'Wednesday, May 14, 2031'],
  ['a day that can be chosen', { maximumDate: new Date('2031-05-13T09:00:00') }, 'Thursday, May 1, 2031'],
  ['a day of the next month', { minimumDate: new Date('2031-06-02T09:00:00') }, 'Monday, June 2, 2031'],
])('the keyboard comes to %s', (_name, props, day) => {
  show(props);
  expect(reachable()).toEqual([day]);
});

test('a date picker begins its weeks on Sunday when no other day is given', () => {
  render(<DatePickerModal visible value={today()} onConfirm={() => {}} onCancel={() => {}} />, {
    wrapper: TestWindow,
  });
  // The first match in the document is the top left cell of the grid.
  expect(document.querySelector('button[aria-label*="2031"]')?.ariaLabel).toMatch(/^Sunday/);
});

test('arrow keys go on into the next month, but not beyond the last day', () => {
  // June 7 is the last cell of May's grid, so the first step stays in it. June 14 needs the next
  // month to be shown, and June 21 would pass the maximum, so the focus stays.
  show({ selectedDate: new Date('2031-05-31T09:00:00'), maximumDate: new Date('2031-06-15T09:00:00') });
  document.querySelector<HTMLElement>('[aria-label="Saturday, May 31, 2031"]')?.focus();
  const focusedAfter = (key: string) => {
    if (document.activeElement) fireEvent.keyDown(document.activeElement, { key });
    return document.activeElement?.getAttribute('aria-label');
  };
  expect(focusedAfter('ArrowDown')).toBe('Saturday, June 7, 2031');
  expect(focusedAfter('ArrowDown')).toBe('Saturday, June 14, 2031');
  expect(focusedAfter('ArrowDown')).toBe('Saturday, June 14, 2031');
});
