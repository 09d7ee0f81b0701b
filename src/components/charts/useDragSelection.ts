// A band across the plot, drawn with the mouse or, after a long press, with a finger. Whoever lets go chooses it.
import { useEffect, useRef, useState } from 'react';
import type { GestureResponderEvent, ViewProps } from 'react-native';
import { useEventCallback } from '../hooks/useEventCallback';
import { hasFinePointer } from '../page/platformChecks';

/**
 * Turns pointer events into a band with a fixed start `x0` and a moving end `x1`, which is the
 * smaller one when the drag goes left. A mouse starts the band at once through the responder; a
 * finger starts it when the press timer fires, and the next move then makes the plot the
 * responder. Both paths finish in `end`, which clears everything and reports the band only on a
 * release.
 */
export interface DragSelection {
  readonly x0: number;
  readonly x1: number;
}

const LONG_PRESS_MS = 350;
const STILL_WITHIN = 8;

export function useDragSelection(isEnabled: boolean, onSelect: (x0: number, x1: number) => void) {
  const [selection, setSelection] = useState<DragSelection | null>(null);
  /** The band as it is now; the drawn one may be older. */
  const band = useRef<DragSelection | null>(null);
  /** The gesture is the plot's own; until then a finger that lifts ends it without a choice. */
  const isDragging = useRef(false);
  const press = useRef<{ pageX: number; pageY: number; timer: ReturnType<typeof setTimeout> } | null>(null);

  // The ref changes at once, so handlers that run before the next render see the new band.
  const select = (next: DragSelection | null) => {
    band.current = next;
    setSelection(next);
  };
  const forgetPress = () => {
    clearTimeout(press.current?.timer);
    press.current = null;
  };
  const end = useEventCallback((isChosen: boolean) => {
    // Read first, because `select(null)` below empties the ref.
    const chosen = band.current;
    isDragging.current = false;
    forgetPress();
    select(null);
    if (isChosen && chosen) onSelect(chosen.x0, chosen.x1);
  });
  // Otherwise a press still waiting at unmount would set state afterwards.
  useEffect(() => () => clearTimeout(press.current?.timer), []);

  const start = ({ nativeEvent }: GestureResponderEvent) => {
    isDragging.current = true;
    select({ x0: nativeEvent.locationX, x1: nativeEvent.locationX });
  };
  // During a drag this must leave the band alone, since `onResponderRelease` still needs it.
  const liftFinger = () => {
    if (!isDragging.current) end(false);
  };
  const startPress = (event: GestureResponderEvent) => {
    const [touch, second] = event.nativeEvent.touches;
    forgetPress();
    // A second finger means a pinch, so no band is prepared.
    if (!touch || second) return;
    const x = touch.pageX - plotLeft(event.currentTarget);
    const timer = setTimeout(() => select({ x0: x, x1: x }), LONG_PRESS_MS);
    press.current = { pageX: touch.pageX, pageY: touch.pageY, timer };
  };
  const followPress = ({ nativeEvent }: GestureResponderEvent) => {
    const [touch, second] = nativeEvent.touches;
    if (!press.current || band.current) return;
    const { pageX, pageY } = press.current;
    const isStill =
      touch && Math.abs(touch.pageX - pageX) <= STILL_WITHIN && Math.abs(touch.pageY - pageY) <= STILL_WITHIN;
    // Moving 5 pixels across and 9 down ends the wait, as either direction over 8 is taken for a
    // scroll.
    if (second || !isStill) forgetPress();
  };

  const responder: ViewProps = {
    onStartShouldSetResponder: ({ nativeEvent }) =>
      isEnabled && hasFinePointer() && !nativeEvent.type?.startsWith('touch'),
    onMoveShouldSetResponder: () => band.current !== null,
    // Once there is a band, no other view, such as the surrounding scroll view, gets the gesture
    // on request.
    onResponderTerminationRequest: () => band.current === null,
    onResponderGrant: start,
    onResponderMove: ({ nativeEvent }) => {
      if (band.current) select({ x0: band.current.x0, x1: nativeEvent.locationX });
    },
    // A click without a move also arrives here, with `x0` equal to `x1`; `onSelect` has to cope
    // with a band of no width.
    onResponderRelease: () => end(true),
    onResponderTerminate: () => end(false),
  };
  const longPress: ViewProps = isEnabled
    ? { onTouchStart: startPress, onTouchMove: followPress, onTouchEnd: liftFinger }
    : {};
  const isSelecting = useEventCallback(() => band.current !== null);
  return { selection, isSelecting, handlers: { ...responder, ...longPress } };
}

function plotLeft(plot: unknown): number {
  return plot instanceof Element ? plot.getBoundingClientRect().left + window.scrollX : 0;
}
