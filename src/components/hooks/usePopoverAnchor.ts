// Where a desktop popover opens: at the mouse press that opened it. Opened any other way it has no anchor,
// and the caller centres its panel.
import { useRef } from 'react';
import { Dimensions } from 'react-native';
import { useIsDesktop } from '../page/layoutHooks';

export interface PopoverAnchor {
  readonly left: number;
  readonly top: number;
}

const RECENT_PRESS_MS = 3000;
const WINDOW_MARGIN = 8;
const POINTER_OVERLAP = 24;
const POINTER_GAP = 10;

let lastMouseDown: { readonly x: number; readonly y: number; readonly time: number } | undefined;

if (typeof document !== 'undefined') {
  // In the capture phase, so that a control that stops the event is recorded too.
  document.addEventListener(
    'mousedown',
    (event) => {
      lastMouseDown = { x: event.clientX, y: event.clientY, time: Date.now() };
    },
    true,
  );
}

export function usePopoverAnchor(visible: boolean, width: number, height: number): PopoverAnchor | null {
  const isDesktop = useIsDesktop();
  const wasVisible = useRef(false);
  const anchor = useRef<PopoverAnchor | null>(null);
  if (visible !== wasVisible.current) {
    wasVisible.current = visible;
    if (visible) anchor.current = isDesktop ? anchorAtLastPress(width, height) : null;
  }
  return anchor.current;
}

function anchorAtLastPress(width: number, height: number): PopoverAnchor | null {
  if (!lastMouseDown || Date.now() - lastMouseDown.time >= RECENT_PRESS_MS) return null;
  const window = Dimensions.get('window');
  return {
    left: keepInside(lastMouseDown.x - width + POINTER_OVERLAP, width, window.width),
    top: keepInside(lastMouseDown.y + POINTER_GAP, height, window.height),
  };
}

function keepInside(start: number, size: number, windowSize: number): number {
  return Math.min(Math.max(WINDOW_MARGIN, start), Math.max(WINDOW_MARGIN, windowSize - size - WINDOW_MARGIN));
}
