// @vitest-environment jsdom
import { act, cleanup, render, renderHook } from '@testing-library/react';
import type { PointerEvent } from 'react-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { hasUnsavedForms } from '../../../ground/platform/unsavedForms';
import { SignaturePad } from './SignaturePad';
import { useSignatureDrawing } from './useSignatureDrawing';

const FIRST = '2026-03-02T10:00:00.000Z';
const SECOND = '2026-03-02T10:05:00.000Z';

beforeEach(() => void vi.useFakeTimers({ now: new Date(FIRST) }));
afterEach(() => {
  cleanup();
  resetAllStores();
  vi.useRealTimers();
});

const PEN = 1;
const PALM = 2;
type Point = [number, number];

/** The engine tells all moves of a frame as one, which lies where the last of them ended. */
const at = (points: readonly Point[], pointerId = PEN) => {
  const moves = points.map(([offsetX, offsetY]) => ({ offsetX, offsetY }));
  return {
    currentTarget: { setPointerCapture: () => {} },
    nativeEvent: { ...moves.at(-1), pointerId, button: 0, getCoalescedEvents: () => moves },
  } as unknown as PointerEvent;
};

const open = (key = 'note 1') =>
  renderHook((name: string) => useSignatureDrawing(name), { initialProps: key });
type Pad = ReturnType<typeof open>;

const begin = ({ result }: Pad, point: Point, pointerId?: number) =>
  act(() => result.current.touchHandlers.onPointerDown(at([point], pointerId)));
const moveInOneFrame = ({ result }: Pad, points: readonly Point[], pointerId?: number) =>
  act(() => result.current.touchHandlers.onPointerMove(at(points, pointerId)));
const move = (pad: Pad, point: Point, pointerId?: number) => moveInOneFrame(pad, [point], pointerId);
const end = ({ result }: Pad, pointerId?: number) =>
  act(() => result.current.touchHandlers.onPointerUp(at([[0, 0]], pointerId)));

function draw(pad: Pad, start: Point, ...moves: Point[]) {
  begin(pad, start);
  for (const point of moves) move(pad, point);
  end(pad);
}

it('keeps strokes as they were drawn, a dot beside them too, with the time at which the last one ended', () => {
  const pad = open();
  act(() => pad.result.current.setCanvasWidth(327.5));
  draw(pad, [1.25, 2], [30, 4.5]);
  vi.setSystemTime(new Date(SECOND));
  draw(pad, [9, 9]);
  expect(pad.result.current).toMatchObject({
    signedAtIso: SECOND,
    isDrawing: false,
    drawing: { paths: ['M1.25 2 L30 4.5', 'M9 9 L9 9'], canvasWidth: 327.5, canvasHeight: 120 },
  });
});

it('keeps the form of a stroke that is drawn faster than the page draws its pictures', () => {
  const pad = open();
  begin(pad, [10, 10]);
  moveInOneFrame(pad, [
    [20, 40],
    [30, 12],
    [40, 40],
  ]);
  end(pad);
  expect(pad.result.current.paths).toEqual(['M10 10 L20 40 L30 12 L40 40']);
});

it.each<[string, Point[]]>([
  ['a click', []],
  [
    'a press that slips',
    [
      [50, 61],
      [50, 50],
    ],
  ],
])('takes %s on an empty pad for no signature', (_case, moves) => {
  const pad = open();
  draw(pad, [50, 50], ...moves);
  draw(pad, [50, 50], ...moves);
  expect(pad.result.current).toMatchObject({ paths: [], currentPath: '', signedAtIso: null });
  draw(pad, [50, 50], [50, 62]);
  expect(pad.result.current.paths).toEqual(['M50 50 L50 62']);
});

it('draws with the pointer that began the stroke, while a hand touches the pad as well', () => {
  const pad = open();
  begin(pad, [200, 90], PALM);
  move(pad, [203, 90], PALM);
  begin(pad, [10, 10]);
  move(pad, [40, 40]);
  move(pad, [240, 90], PALM);
  end(pad, PALM);
  begin(pad, [200, 90], PALM);
  move(pad, [70, 10]);
  end(pad);
  end(pad, PALM);
  expect(pad.result.current.paths).toEqual(['M10 10 L40 40 L70 10']);
});

it('keeps what was drawn when the pad goes away under the hand', () => {
  const pad = open();
  const shown = render(<SignaturePad padLabel="" onCanvasLayout={() => {}} {...pad.result.current} />);
  begin(pad, [10, 10]);
  move(pad, [40, 40]);
  shown.unmount();
  expect(pad.result.current).toMatchObject({ paths: ['M10 10 L40 40'], isDrawing: false });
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
  draw(pad, [870, 2], [890, 4]);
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
  draw(pad, [1, 1], [20, 20]);
  vi.setSystemTime(new Date(SECOND));
  expect([drawing(), drawing('note 2')]).toEqual([FIRST, null]);
  pad.rerender('note 2');
  expect(pad.result.current.paths).toEqual([]);
  pad.rerender('note 1');
  expect(pad.result.current.paths).toEqual(['M1 1 L20 20']);

  act(() => pad.result.current.forget());
  expect(drawing()).toBeNull();
  draw(pad, [2, 2], [50, 5]);
  expect(drawing()).toBe(SECOND);
  act(() => pad.result.current.onClear());
  expect(drawing()).toBeNull();
  draw(pad, [3, 3], [50, 5]);
  act(resetAllStores);
  expect(drawing()).toBeNull();
});

it('shows one drawing in two tabs: what is cleared or saved in one can not be signed with in the other', () => {
  const [first, second] = [open(), open()];
  draw(first, [1, 1], [30, 9]);
  expect(second.result.current.paths).toEqual(['M1 1 L30 9']);
  act(() => first.result.current.forget());
  expect(second.result.current.paths).toEqual([]);
});

it('takes no stroke for a note that was changed under the drawing hand', () => {
  const pad = open('note 2');
  draw(pad, [1, 1], [30, 9]);
  pad.rerender('note 1');
  begin(pad, [20, 20]);
  pad.rerender('note 2');
  move(pad, [40, 40]);
  end(pad);
  expect(pad.result.current.paths).toEqual(['M1 1 L30 9']);
});
