// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CaretFollowingScrollView } from './CaretFollowingScrollView';
import { CaretTrackedTextInput } from './CaretTrackedTextInput';

test('back from another program the area stays where it was scrolled to, until something is typed', async () => {
  render(
    <CaretFollowingScrollView testID="area">
      <CaretTrackedTextInput aria-label="Notes" />
    </CaretFollowingScrollView>,
  );
  const area = screen.getByTestId('area');
  const field = screen.getByLabelText('Notes');
  vi.spyOn(field, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 500, 100, 20));
  const scrolledAfter = async (change: () => void) => {
    area.scrollTop = 0;
    act(change);
    await new Promise(requestAnimationFrame);
    return area.scrollTop;
  };
  expect(await scrolledAfter(() => field.focus())).toBeGreaterThan(500);
  fireEvent.blur(field);
  expect(await scrolledAfter(() => void fireEvent.focus(field))).toBe(0);
  expect(await scrolledAfter(() => void fireEvent.keyUp(field, { key: 'Alt' }))).toBe(0);
  expect(await scrolledAfter(() => void fireEvent.change(field, { target: { value: 'a' } }))).toBeGreaterThan(
    500,
  );
});
