// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { rightClickProps } from './rightClickProps';

test('a right click opens the menu, and a finger that stays a little longer on the row doesn’t', () => {
  const open = vi.fn();
  render(<View testID="row" {...rightClickProps(open)} />);
  const row = screen.getByTestId('row');
  // Each pointer gets its own `clientX`, so the recorded call tells which of them reached the
  // handler.
  for (const [pointerType, clientX] of [
    ['touch', 1],
    ['pen', 2],
    ['mouse', 3],
  ] as const) {
    // `fireEvent` returns false once a cancelable event has had its default prevented, so
    // `cancelable` is needed for the check below.
    const event = new MouseEvent('contextmenu', { clientX, cancelable: true });
    // Nor does the engine's own.
    expect(fireEvent(row, Object.assign(event, { pointerType }))).toBe(false);
  }
  // The 0 is `clientY`, which the event leaves at its default.
  expect(open.mock.calls).toEqual([[3, 0]]);
});
