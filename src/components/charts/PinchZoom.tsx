// Turns a pinch into zoom steps. A long pinch takes several.
import { type ReactElement, useMemo } from 'react';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';

export interface PinchZoomProps {
  /** False when there is no further range. */
  readonly zoom: (step: 1 | -1) => boolean;
  readonly children: ReactElement;
}

const SPREAD = 1.2;
const PINCHED = 0.8;

export function PinchZoom({ zoom, children }: PinchZoomProps) {
  const pinch = useMemo(() => {
    const steps = pinchSteps(zoom);
    return Gesture.Pinch()
      .runOnJS(true)
      .onStart(steps.start)
      .onUpdate(({ scale }) => steps.update(scale));
  }, [zoom]);
  return (
    <GestureDetector gesture={pinch} touchAction="pan-y" userSelect="auto">
      {children}
    </GestureDetector>
  );
}

export function pinchSteps(zoom: PinchZoomProps['zoom']) {
  /** The scale at the last step. */
  let base = 1;
  return {
    start: () => {
      base = 1;
    },
    update: (scale: number) => {
      const ratio = scale / base;
      const step = ratio > SPREAD ? -1 : ratio < PINCHED ? 1 : null;
      if (step !== null && zoom(step)) base = scale;
    },
  };
}
