// Chooses the time of a new session on a day of the timeline: press and hold, or press and drag with a mouse, then drag to the
// other end. Until the drag has begun, scrolling and paging may take the gesture over.
import { useEffect, useRef, useState } from 'react';
import type { GestureResponderEvent, ViewProps } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { hasFinePointer } from '../../../components/page/platformChecks';
import { TIMELINE_HOUR_HEIGHT } from '../../../ground/theme/timelineGeometry';
import { MINUTES_PER_DAY, type MinuteRange, SNAP_MINUTES } from './timelineMinutes';

export interface DragToCreateOptions {
  readonly onCreate: (startMin: number, endMin: number) => void;
  readonly onDragStart: () => void;
  readonly onDragEnd: () => void;
}

type ResponderProps = Pick<
  ViewProps,
  | 'onStartShouldSetResponder'
  | 'onMoveShouldSetResponder'
  | 'onResponderGrant'
  | 'onResponderMove'
  | 'onResponderRelease'
  | 'onResponderTerminate'
  | 'onResponderTerminationRequest'
>;

interface Press {
  /** Within the column. */
  readonly y: number;
  readonly pageX: number;
  readonly pageY: number;
}

const HOLD_MS = 400;
const MOUSE_DRAG_FROM = 6;
const GIVE_UP_FROM = 10;

export function useDragToCreate(options: DragToCreateOptions) {
  const [selection, setSelection] = useState<MinuteRange | null>(null);
  const press = useRef<Press | null>(null);
  const hold = useRef<ReturnType<typeof setTimeout> | undefined>(undefined);
  /** The quarter hour where the drag began; null before it has. */
  const anchor = useRef<number | null>(null);
  /** The selection may be drawn later than the gesture ends. */
  const selected = useRef<MinuteRange | null>(null);

  const select = (movedBy: number) => {
    if (anchor.current === null || !press.current) return;
    selected.current = selectedRange(anchor.current, minuteAt(press.current.y + movedBy));
    setSelection(selected.current);
  };
  const beginDrag = useEventCallback(() => {
    clearTimeout(hold.current);
    if (!press.current || anchor.current !== null) return;
    anchor.current = minuteAt(press.current.y);
    options.onDragStart();
    select(0);
  });
  const end = useEventCallback((chosen: MinuteRange | null) => {
    clearTimeout(hold.current);
    const wasDragging = anchor.current !== null;
    anchor.current = null;
    press.current = null;
    selected.current = null;
    setSelection(null);
    if (!wasDragging) return;
    if (chosen) options.onCreate(chosen.startMin, chosen.endMin);
    options.onDragEnd();
  });
  // A day that goes away in the middle of a drag gives scrolling and paging back.
  useEffect(() => () => end(null), [end]);

  const move = ({ nativeEvent }: GestureResponderEvent) => {
    if (!press.current) return;
    const across = Math.abs(nativeEvent.pageX - press.current.pageX);
    const down = nativeEvent.pageY - press.current.pageY;
    const isMouse = hasFinePointer() && !nativeEvent.type?.startsWith('touch');
    if (anchor.current !== null) {
      select(down);
    } else if (isMouse && Math.abs(down) > MOUSE_DRAG_FROM && Math.abs(down) >= across) {
      beginDrag();
      select(down);
    } else if (Math.max(across, Math.abs(down)) > GIVE_UP_FROM) {
      clearTimeout(hold.current);
      press.current = null;
    }
  };

  const responder: ResponderProps = {
    onStartShouldSetResponder: () => true,
    onMoveShouldSetResponder: () => anchor.current !== null,
    onResponderTerminationRequest: () => anchor.current === null,
    onResponderGrant: ({ nativeEvent }) => {
      press.current = {
        y: nativeEvent.locationY,
        pageX: nativeEvent.pageX,
        pageY: nativeEvent.pageY,
      };
      hold.current = setTimeout(beginDrag, HOLD_MS);
    },
    onResponderMove: move,
    onResponderRelease: () => end(selected.current),
    onResponderTerminate: () => end(null),
  };
  return { selection, responder };
}

/** The nearest quarter hour at a height of the column. */
export function minuteAt(y: number): number {
  const minutes = (y * 60) / TIMELINE_HOUR_HEIGHT;
  const snapped = Math.round(minutes / SNAP_MINUTES) * SNAP_MINUTES;
  return Math.min(Math.max(snapped, 0), MINUTES_PER_DAY);
}

/** Always covers the quarter hour where the drag began. */
export function selectedRange(anchor: number, current: number): MinuteRange {
  return {
    startMin: Math.min(anchor, current),
    endMin: Math.min(Math.max(anchor, current) + SNAP_MINUTES, MINUTES_PER_DAY),
  };
}
