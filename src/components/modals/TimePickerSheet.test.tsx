// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { TestWindow } from '../../../tests/support/screens/TestWindow';
import { TimePickerSheet } from './TimePickerSheet';

// Renders the sheet open in time mode and presses Enter in its input, without changing the time
// first.
it('confirms with Enter, and leaves nothing of that key to what has the focus afterwards', async () => {
  const onConfirm = vi.fn();
  const value = new Date(2026, 2, 4, 13, 15);
  const sheet = <TimePickerSheet visible mode="time" {...{ value, onConfirm }} onCancel={() => {}} />;
  render(sheet, { wrapper: TestWindow });
  // `fireEvent` returns false when a listener prevented the key's default action, which is how the
  // sheet keeps Enter to itself.
  const isLeftToPage = fireEvent.keyDown(await screen.findByLabelText('Time'), { key: 'Enter' });
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith(value);
  expect(isLeftToPage).toBe(false);
});
