// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import type { GestureResponderEvent, LayoutChangeEvent } from 'react-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useSignatureSheet } from './useSignatureSheet';

/**
 * No layout is measured at first, so the sheet may reach 656: 680 less the 24 of its handle.
 */
const OPTIONS = {
  openHeight: 60,
  minHeight: 60,
  signingHeight: 336,
  expandedSheetMaxHeight: 680,
  handleBlock: 24,
  compactBelow: 160,
  enabled: true,
  held: false,
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * A rerender lays its options over OPTIONS afresh, so an override from an earlier rerender is gone
 * unless it is passed again.
 */
const open = () =>
  renderHook((options: Partial<typeof OPTIONS>) => useSignatureSheet({ ...OPTIONS, ...options }), {
    initialProps: {},
  });
type Sheet = ReturnType<typeof open>;

/** Where the panel comes to rest. */
function heightOf({ result }: Sheet): number {
  // 400 ms outlast both the 180 ms of a move and the 250 ms after a drag in which a press is
  // ignored.
  act(() => void vi.advanceTimersByTime(400));
  let height = 0;
  result.current.panelHeight.stopAnimation((value) => {
    height = value;
  });
  return height;
}
const press = ({ result }: Sheet) => act(() => result.current.toggle());
const layout = (y: number, height: number) =>
  ({ nativeEvent: { layout: { y, height } } }) as LayoutChangeEvent;

function drag({ result }: Sheet, dy: number) {
  const at = (pageY: number) => ({ nativeEvent: { pageY } }) as GestureResponderEvent;
  act(() => result.current.dragHandlers.onResponderGrant(at(500)));
  act(() => result.current.dragHandlers.onResponderMove(at(500 + dy)));
  act(() => result.current.dragHandlers.onResponderRelease(at(500 + dy)));
}

it('rises to where a pad shows, then to its full height, and back', () => {
  const sheet = open();
  expect([heightOf(sheet), sheet.result.current.isCompact]).toEqual([60, true]);
  press(sheet);
  expect([heightOf(sheet), sheet.result.current.isCompact]).toEqual([336, false]);
  press(sheet);
  expect([heightOf(sheet), sheet.result.current.isExpanded]).toEqual([656, true]);
  press(sheet);
  expect(heightOf(sheet)).toBe(336);
  // The page starts at 50 and the sheet ends at 250 + 100 = 350, which leaves 300; less the
  // handle, 276 caps the signing height of 336.
  act(() => {
    sheet.result.current.onPageLayout(layout(50, 400));
    sheet.result.current.onSheetLayout(layout(250, 100));
  });
  expect(heightOf(sheet)).toBe(276);
});

it('stays where it is dragged, and takes the end of a drag for no press', () => {
  const sheet = open();
  press(sheet);
  // Lets the rise end first, as a drag starts from the height that the panel has at that moment.
  heightOf(sheet);
  drag(sheet, -100);
  press(sheet);
  expect(heightOf(sheet)).toBe(436);
  // 436 - 99.5 = 336.5 lies within 1 of the signing height, so the sheet snaps to it and follows
  // when it becomes 300.
  drag(sheet, 99.5);
  sheet.rerender({ signingHeight: 300 });
  expect(heightOf(sheet)).toBe(300);
});

it('stays where a drag left it that the window cut off, which has no place', () => {
  const sheet = open();
  press(sheet);
  heightOf(sheet);
  const { dragHandlers } = sheet.result.current;
  const at = (pageY?: number) => ({ nativeEvent: { pageY } }) as GestureResponderEvent;
  act(() => dragHandlers.onResponderGrant(at(500)));
  // Without a place the last known one counts: here the start, so no drag took place; below it is
  // 400, which makes 336 + 100.
  act(() => dragHandlers.onResponderTerminate(at()));
  expect(heightOf(sheet)).toBe(336);
  act(() => dragHandlers.onResponderGrant(at(500)));
  act(() => dragHandlers.onResponderMove(at(400)));
  act(() => dragHandlers.onResponderTerminate(at()));
  expect(heightOf(sheet)).toBe(436);
});

it('stays down while there is nothing to sign', () => {
  const sheet = open();
  press(sheet);
  sheet.rerender({ held: true });
  press(sheet);
  act(() => sheet.result.current.raise());
  expect(heightOf(sheet)).toBe(60);
  // Holding only overrides the height: the mode set by the first press is kept, and applies again
  // on release.
  sheet.rerender({});
  expect(heightOf(sheet)).toBe(336);
});
