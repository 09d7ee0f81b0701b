// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import type { GestureResponderEvent } from 'react-native';
import { expect, test, vi } from 'vitest';
import { useDragToCreate } from './useDragToCreate';

// Both rows run as if a mouse were present, so the event type alone tells the pointers apart.
vi.mock('../../../components/page/platformChecks', () => ({ hasFinePointer: () => true }));

test.each([
  ['mouse', [[540, 615]]],
  ['touch', []],
])('on a laptop with both, a quick drag by %s plans %j', (pointer, planned) => {
  const onCreate = vi.fn();
  const options = { onCreate, onDragStart() {}, onDragEnd() {} };
  const { result } = renderHook(() => useDragToCreate(options));
  const event = (type: string, pageY: number) =>
    ({ nativeEvent: { type: pointer + type, pageX: 0, pageY, locationY: pageY } }) as GestureResponderEvent;
  act(() => {
    const { responder } = result.current;
    responder.onResponderGrant?.(event('start', 540));
    // From 540, the move to 548 is past the mouse's 6, so a drag begins; a touch gives up at 570.
    for (const y of [548, 570, 600]) responder.onResponderMove?.(event('move', y));
    responder.onResponderRelease?.(event('end', 600));
  });
  // The mouse range runs from 540 to 600 plus the quarter hour there, so to 615.
  expect(onCreate.mock.calls).toEqual(planned);
});
