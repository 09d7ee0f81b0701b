// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { TextInputProps } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { CaretFollowingScrollView } from './CaretFollowingScrollView';
import { CaretTrackedTextInput } from './CaretTrackedTextInput';

// Both tests render the same test ID and label, so the first tree must be gone before the second
// is queried.
afterEach(cleanup);

function renderNotes(props?: TextInputProps) {
  render(
    <CaretFollowingScrollView testID="area">
      <CaretTrackedTextInput {...props} aria-label="Notes" />
    </CaretFollowingScrollView>,
  );
  const area = screen.getByTestId('area');
  const field = screen.getByLabelText('Notes');
  // jsdom does no layout and reports zeros for the area, so the field is given a place: its bottom
  // at 520 plus the margin of 8 asks for a scroll of 528.
  vi.spyOn(field, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 500, 100, 20));
  // Starts from 0 each time and waits a frame, because the area scrolls in an animation frame and
  // not in the event itself.
  const scrolledAfter = async (change: () => void) => {
    area.scrollTop = 0;
    act(change);
    await new Promise(requestAnimationFrame);
    return area.scrollTop;
  };
  const type = (value: string) => scrolledAfter(() => void fireEvent.change(field, { target: { value } }));
  return { field, scrolledAfter, type };
}

// The fired blur leaves the field as the document's active element, just as when the whole window
// loses the focus. The released Alt key changes neither text nor caret, so it must not scroll
// either.
test('back from another program the area stays where it was scrolled to, until something is typed', async () => {
  const { field, scrolledAfter, type } = renderNotes();
  expect(await scrolledAfter(() => field.focus())).toBeGreaterThan(500);
  fireEvent.blur(field);
  expect(await scrolledAfter(() => void fireEvent.focus(field))).toBe(0);
  expect(await scrolledAfter(() => void fireEvent.keyUp(field, { key: 'Alt' }))).toBe(0);
  expect(await type('a')).toBeGreaterThan(500);
});

// With "ab" the caret isn't at the limit of 3 and the margin stays 8; with "abc" it is, and the
// room grows to 48, which is 40 more.
test('the end of a full text has room for its counter', async () => {
  const { field, scrolledAfter, type } = renderNotes({ multiline: true, maxLength: 3 });
  const usual = await scrolledAfter(() => field.focus());
  expect(await type('ab')).toBe(usual);
  expect(await type('abc')).toBeGreaterThan(usual + 20);
});
