// Events of the page that no component passes on: the wheel zooms a chart, and the end of a scroll tells its years.
import { type RefObject, useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useEventCallback } from '../hooks/useEventCallback';

export interface ChartPageEvents {
  /** Without it the wheel scrolls the page as anywhere else. */
  readonly canZoom: boolean;
  /** False when there is no further range. */
  readonly zoom: (step: 1 | -1) => boolean;
  readonly onScrollEnd: (x: number) => void;
  /** A finger draws a band and must not scroll the chart. */
  readonly isSelecting: () => boolean;
}

const ZOOM_PAUSE_MS = 200;

/** `row` holds the axes and the scroll area. */
export function useChartPageEvents(row: RefObject<View | null>, events: ChartPageEvents): void {
  const { canZoom } = events;
  const lastZoom = useRef(0);
  const onWheel = useEventCallback((event: WheelEvent) => {
    if (event.shiftKey || Math.abs(event.deltaX) > Math.abs(event.deltaY)) return;
    event.preventDefault();
    const now = Date.now();
    if (event.deltaY === 0 || now - lastZoom.current < ZOOM_PAUSE_MS) return;
    if (events.zoom(event.deltaY < 0 ? -1 : 1)) lastZoom.current = now;
  });
  const onTouchMove = useEventCallback((event: TouchEvent) => {
    if (events.isSelecting() && event.cancelable) event.preventDefault();
  });
  const onScrollEnd = useEventCallback(({ target }: Event) => {
    if (target instanceof Element) events.onScrollEnd(target.scrollLeft);
  });

  useEffect(() => {
    const node: unknown = row.current;
    if (typeof HTMLElement === 'undefined' || !(node instanceof HTMLElement)) return undefined;
    const active = { passive: false };
    node.addEventListener('scrollend', onScrollEnd, true);
    if (canZoom) {
      node.addEventListener('wheel', onWheel, active);
      node.addEventListener('touchmove', onTouchMove, active);
    }
    return () => {
      node.removeEventListener('scrollend', onScrollEnd, true);
      node.removeEventListener('wheel', onWheel);
      node.removeEventListener('touchmove', onTouchMove);
    };
  }, [row, canZoom, onWheel, onTouchMove, onScrollEnd]);
}
