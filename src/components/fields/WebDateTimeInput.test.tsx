// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { WebDateTimeInput } from './WebDateTimeInput';

test('the space in "9:00 PM" opens no list of the engine: it would take the PM', () => {
  render(<WebDateTimeInput mode="time" value={new Date(2026, 7, 5, 9)} onChange={vi.fn()} />);
  // fireEvent returns false once a handler has called preventDefault: the space must be stopped,
  // while the P of PM must still reach the input.
  const isLeftToEngine = (key: string) => fireEvent.keyDown(screen.getByLabelText('Time'), { key });
  expect([' ', 'P'].map(isLeftToEngine)).toEqual([false, true]);
});
