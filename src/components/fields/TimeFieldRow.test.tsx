// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { setWindowWidth } from '../../../tests/support/window/pageLayout';
import { releaseCoveredFocus, rememberCoveredFocus } from '../page/focusHandoff';
import { TimeFieldRow } from './TimeFieldRow';

afterEach(cleanup);

/**
 * The wide window brings up the row that can be typed into; 13:15 appears there as "1:15 PM".
 */
function renderStartTime() {
  setWindowWidth(1280);
  render(
    <TimeFieldRow
      label="Start time"
      time={new Date(2026, 7, 5, 13, 15)}
      enabled
      onChange={vi.fn()}
      onOpenPicker={vi.fn()}
    />,
  );
  const input = screen.getByLabelText<HTMLInputElement>('Start time input');
  // Waits a timer turn for a delayed selection, then returns the selected text. An empty string
  // means a bare caret.
  const selected = async () => {
    await new Promise((resolve) => setTimeout(resolve));
    return input.value.slice(input.selectionStart ?? 0, input.selectionEnd ?? 0);
  };
  return { input, selected };
}

test('what is typed first replaces the committed time, and goes on after a lock', async () => {
  const { input, selected } = renderStartTime();
  act(() => input.focus());
  expect(await selected()).toBe('1:15 PM');
  fireEvent.change(input, { target: { value: '9:3' } });
  // Has to come before the blur, which would otherwise count as leaving the field.
  rememberCoveredFocus();
  act(() => input.blur());
  act(() => releaseCoveredFocus());
  expect(document.activeElement).toBe(input);
  // The half-typed text is not selected, so the next key adds to it.
  expect(await selected()).toBe('');
});

test.each(['6', '1:15 PM'])(
  '"%s", typed at once, is not selected for the next letter to replace',
  async (text) => {
    const { input, selected } = renderStartTime();
    act(() => input.focus());
    // Typed before the timer turn has passed. The second text equals the committed one, so a
    // comparison of texts alone could not tell that something was typed.
    input.setRangeText(text, 0, input.value.length, 'end');
    fireEvent.input(input);
    expect(await selected()).toBe('');
  },
);
