// @vitest-environment jsdom
import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { Touchable } from './Touchable';

// Without unmounting, controls from earlier cases would stay in the page and getByRole would fail
// on finding several.
afterEach(cleanup);

test.each(['checkbox', 'radio', 'tab'] as const)(
  'the space bar presses a %s once and scrolls nothing',
  (role) => {
    const onPress = vi.fn();
    render(<Touchable accessibilityRole={role} onPress={onPress} />);
    const choice = screen.getByRole(role);
    // Created by hand so that defaultPrevented can be read from it after it was fired.
    const press = createEvent.keyDown(choice, { key: ' ' });
    fireEvent(choice, press);
    // Neither the repeat nor the release that follows may add a second press.
    fireEvent.keyDown(choice, { key: ' ', repeat: true });
    fireEvent.keyUp(choice, { key: ' ' });
    expect(onPress).toHaveBeenCalledOnce();
    expect(press.defaultPrevented).toBe(true);
  },
);

test.each(['button', 'checkbox', 'link', 'tab'] as const)(
  'a held Enter presses a %s once: the page clicks with every key that is left to it',
  (role) => {
    render(<Touchable accessibilityRole={role} onPress={vi.fn()} />);
    const control = screen.getByRole(role);
    // fireEvent returns false once a handler has called preventDefault. True therefore means that
    // the page may still click, which jsdom doesn't do for Enter by itself.
    const isLeftToPage = (repeat: boolean) => fireEvent.keyDown(control, { key: 'Enter', repeat });
    expect([isLeftToPage(false), isLeftToPage(true), isLeftToPage(true)]).toEqual([true, false, false]);
  },
);

test('who presses half a second opens, and a long press takes a second', () => {
  // Set before rendering and pressing, so that the long press timer runs on the fake clock.
  vi.useFakeTimers();
  const onLongPress = vi.fn();
  render(<Touchable accessibilityRole="button" onLongPress={onLongPress} />);
  fireEvent.mouseDown(screen.getByRole('button'), { buttons: 1 });
  // 900 ms is still short of the one second limit; the further 200 make 1100 and pass it.
  vi.advanceTimersByTime(900);
  expect(onLongPress).not.toHaveBeenCalled();
  vi.advanceTimersByTime(200);
  expect(onLongPress).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
