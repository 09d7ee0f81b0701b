// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import type { GestureResponderEvent } from 'react-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { hasUnsavedForms } from '../../../ground/platform/unsavedForms';
import { useSignatureDrawing } from './useSignatureDrawing';

const FIRST = '2026-03-02T10:00:00.000Z';
const SECOND = '2026-03-02T10:05:00.000Z';

beforeEach(() => void vi.useFakeTimers({ now: new Date(FIRST) }));
afterEach(() => {
  cleanup();
  resetAllStores();
  vi.useRealTimers();
});

const at = (locationX: number, locationY: number) =>
  ({ nativeEvent: { locationX, locationY } }) as GestureResponderEvent;

const open = (key = 'note 1') =>
  renderHook((name: string) => useSignatureDrawing(name), { initialProps: key });
type Pad = ReturnType<typeof open>;

function draw({ result }: Pad, ...points: [number, number][]) {
  const [[x, y] = [0, 0], ...moves] = points;
  act(() => result.current.touchHandlers.onResponderGrant(at(x, y)));
  for (const move of moves) act(() => result.current.touchHandlers.onResponderMove(at(...move)));
  act(() => result.current.touchHandlers.onResponderRelease());
}

it('keeps strokes as they were drawn, a dot beside them too, with the time at which the last one ended', () => {
  const pad = open();
  act(() => pad.result.current.setCanvasWidth(327.5));
  draw(pad, [1.25, 2], [3, 4.5]);
  vi.setSystemTime(new Date(SECOND));
  draw(pad, [9, 9]);
  expect(pad.result.current).toMatchObject({
    signedAtIso: SECOND,
    isDrawing: false,
    drawing: { paths: ['M1.25 2 L3 4.5', 'M9 9 L9 9'], canvasWidth: 327.5, canvasHeight: 120 },
  });
});

it.each<[string, [number, number][]]>([
  ['a click', [[50, 50]]],
  [
    'a click with a trembling hand',
    [
      [50, 50],
      [50, 51],
      [50, 50],
    ],
  ],
])('takes %s on an empty pad for no signature', (_case, points) => {
  const pad = open();
  draw(pad, ...points);
  draw(pad, ...points);
  expect(pad.result.current).toMatchObject({ paths: [], currentPath: '', signedAtIso: null });
});

it('counts as unsaved for as long as it stands on its pad', () => {
  const pad = open();
  expect(hasUnsavedForms()).toBe(false);
  draw(pad, [1, 2], [30, 40]);
  expect(hasUnsavedForms()).toBe(true);
  act(() => pad.result.current.onClear());
  expect(hasUnsavedForms()).toBe(false);
  draw(pad, [1, 2], [30, 40]);
  pad.unmount();
  expect(hasUnsavedForms()).toBe(false);
});

it('cuts nothing off when the pad becomes narrower between two strokes', () => {
  const pad = open();
  act(() => pad.result.current.setCanvasWidth(900));
  draw(pad, [880, 2], [890, 4]);
  act(() => pad.result.current.setCanvasWidth(400));
  draw(pad, [9, 9]);
  expect(pad.result.current.drawing.canvasWidth).toBe(900);
});

it('shows the drawing again until it was saved, cleared, or the account has gone', () => {
  const drawing = (key?: string) => {
    const { result, unmount } = open(key);
    const { paths, signedAtIso } = result.current;
    unmount();
    return paths.length > 0 ? signedAtIso : null;
  };
  const pad = open();
  draw(pad, [1, 1], [2, 2]);
  vi.setSystemTime(new Date(SECOND));
  expect([drawing(), drawing('note 2')]).toEqual([FIRST, null]);
  pad.rerender('note 2');
  expect(pad.result.current.paths).toEqual([]);
  pad.rerender('note 1');
  expect(pad.result.current.paths).toEqual(['M1 1 L2 2']);

  act(() => pad.result.current.forget());
  expect(drawing()).toBeNull();
  draw(pad, [2, 2], [5, 5]);
  expect(drawing()).toBe(SECOND);
  act(() => pad.result.current.onClear());
  expect(drawing()).toBeNull();
  draw(pad, [3, 3], [5, 5]);
  act(resetAllStores);
  expect(drawing()).toBeNull();
});

it('shows one drawing in two tabs: what is cleared or saved in one can not be signed with in the other', () => {
  const [first, second] = [open(), open()];
  draw(first, [1, 1], [9, 9]);
  expect(second.result.current.paths).toEqual(['M1 1 L9 9']);
  act(() => first.result.current.forget());
  expect(second.result.current.paths).toEqual([]);
});

it('takes no stroke for a note that was changed under the drawing hand', () => {
  const pad = open('note 2');
  draw(pad, [1, 1], [9, 9]);
  pad.rerender('note 1');
  const { touchHandlers } = pad.result.current;
  act(() => touchHandlers.onResponderGrant(at(20, 20)));
  pad.rerender('note 2');
  act(() => pad.result.current.touchHandlers.onResponderMove(at(40, 40)));
  act(() => pad.result.current.touchHandlers.onResponderRelease());
  expect(pad.result.current.paths).toEqual(['M1 1 L9 9']);
});
