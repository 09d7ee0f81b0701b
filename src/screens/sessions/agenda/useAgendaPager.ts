// Moves the agenda from period to period: a sideways swipe slides the next or the previous panel in.
import { useLayoutEffect, useRef, useState } from 'react';
import { Animated, PanResponder } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';

export interface AgendaPagerOptions {
  readonly panelWidth: number;
  readonly isEnabled: boolean;
  readonly onSwipeStart: () => void;
  readonly onPage: (direction: 1 | -1) => void;
}

const SWIPE_FROM = 15;
const PAGE_FROM = 50;
const SLIDE_MS = 200;
const SPRING = { tension: 120, friction: 8, useNativeDriver: false } as const;

export function useAgendaPager(options: AgendaPagerOptions) {
  const { panelWidth } = options;
  const [offset] = useState(() => new Animated.Value(-panelWidth));
  const isSwiping = useRef(false);
  useLayoutEffect(() => {
    if (!isSwiping.current) offset.setValue(-panelWidth);
  }, [offset, panelWidth]);

  const claims = useEventCallback(
    (across: number, down: number) =>
      options.isEnabled && Math.abs(across) > SWIPE_FROM && Math.abs(across) > 2 * Math.abs(down),
  );
  const start = useEventCallback(() => {
    isSwiping.current = true;
    options.onSwipeStart();
  });
  const follow = useEventCallback((across: number) => offset.setValue(across - panelWidth));
  const finish = useEventCallback((across: number) => {
    if (Math.abs(across) <= PAGE_FROM) {
      Animated.spring(offset, { toValue: -panelWidth, ...SPRING }).start(({ finished }) => {
        // Otherwise the next swipe has begun.
        if (finished) isSwiping.current = false;
      });
      return;
    }
    const direction = across < 0 ? 1 : -1;
    const toValue = -panelWidth * (1 + direction);
    Animated.timing(offset, { toValue, duration: SLIDE_MS, useNativeDriver: false }).start(() => {
      isSwiping.current = false;
      options.onPage(direction);
      // The panel that slid in now stands in the middle.
      offset.setValue(-panelWidth);
    });
  });

  const [responder] = useState(() =>
    PanResponder.create({
      onMoveShouldSetPanResponderCapture: (_event, { dx, dy }) => claims(dx, dy),
      onPanResponderGrant: start,
      onPanResponderMove: (_event, { dx }) => follow(dx),
      onPanResponderRelease: (_event, { dx }) => finish(dx),
      onPanResponderTerminate: () => finish(0),
    }),
  );
  /** With a mouse, the end of a swipe also counts as a click on the session below it. */
  const ignoresPress = () => isSwiping.current;
  return { offset, panHandlers: responder.panHandlers, ignoresPress };
}
