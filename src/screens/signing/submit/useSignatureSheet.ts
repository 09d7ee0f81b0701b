// The height of the sheet that holds the signature pads: a low strip at first, raised by a press to where a whole pad shows,
// dragged to any height in between, and held down while there is nothing to sign.
import { useEffect, useRef, useState } from 'react';
import { Animated, type GestureResponderEvent, type LayoutChangeEvent } from 'react-native';

/** All heights in points. */
export interface SignatureSheetOptions {
  readonly openHeight: number;
  readonly minHeight: number;
  readonly signingHeight: number;
  readonly expandedSheetMaxHeight: number;
  /** Of the row by which the sheet is dragged. */
  readonly handleBlock: number;
  /** Below this height no pad fits; 0 when that is never so. */
  readonly compactBelow: number;
  readonly enabled: boolean;
  readonly held: boolean;
}

/** A number is the height at which a drag left the sheet. */
type SheetMode = 'open' | 'signing' | number;

const MOVE_MS = 180;
const DRAG_SLOP = 4;
const SNAP_DISTANCE = 1;
/** The release of a drag may also arrive as a press. */
const PRESS_AFTER_DRAG_MS = 250;

export function useSignatureSheet(options: SignatureSheetOptions) {
  const { enabled, held } = options;
  const [mode, setMode] = useState<SheetMode>('open');
  const [pageTop, setPageTop] = useState(0);
  const [sheetBottom, setSheetBottom] = useState(0);
  /** Null while nobody drags. */
  const [isDragCompact, setIsDragCompact] = useState<boolean | null>(null);
  const dragEndedAt = useRef(Number.NEGATIVE_INFINITY);
  const heights = sheetHeights(options, sheetBottom - pageTop);
  const { largest, signing, compactBelow, clamp } = heights;
  const target = held ? options.minHeight : heights.of(mode);
  const [panelHeight] = useState(() => new Animated.Value(target));

  useEffect(() => {
    const move = Animated.timing(panelHeight, { toValue: target, duration: MOVE_MS, useNativeDriver: false });
    move.start();
    return () => move.stop();
  }, [panelHeight, target]);
  useEffect(() => {
    if (!enabled) setMode('open');
  }, [enabled]);

  const dragHandlers = useDrag(panelHeight, {
    canStart: () => !held,
    clamp,
    onMove: (height) => setIsDragCompact(height < compactBelow),
    onEnd(height) {
      dragEndedAt.current = Date.now();
      setIsDragCompact(null);
      setMode(Math.abs(height - signing) <= SNAP_DISTANCE ? 'signing' : height);
    },
  });
  return {
    panelHeight,
    isExpanded: target > signing,
    isLowered: target < signing,
    isCompact: isDragCompact ?? target < compactBelow,
    dragHandlers,
    toggle() {
      if (held || Date.now() - dragEndedAt.current < PRESS_AFTER_DRAG_MS) return;
      setMode(target === signing ? largest : 'signing');
    },
    raise() {
      if (!held && target < signing) setMode('signing');
    },
    onPageLayout: ({ nativeEvent: { layout } }: LayoutChangeEvent) => setPageTop(Math.round(layout.y)),
    onSheetLayout: ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
      setSheetBottom(Math.round(layout.y + layout.height)),
  };
}

export type SignatureSheetControls = ReturnType<typeof useSignatureSheet>;

/** `available`: from the top of the page to the bottom of the sheet; 0 until both were measured. */
function sheetHeights(options: SignatureSheetOptions, available: number) {
  const { minHeight, openHeight, expandedSheetMaxHeight, handleBlock } = options;
  const highest = available > 0 ? Math.min(expandedSheetMaxHeight, available) : expandedSheetMaxHeight;
  const largest = Math.max(minHeight, highest - handleBlock);
  const clamp = (height: number) => Math.min(largest, Math.max(minHeight, height));
  const compactBelow = Math.min(options.compactBelow, largest);
  const signing = clamp(Math.max(options.signingHeight, compactBelow));
  const of = (mode: SheetMode): number => {
    if (mode === 'signing') return signing;
    return clamp(mode === 'open' ? openHeight : mode);
  };
  return { largest, signing, compactBelow, clamp, of };
}

interface DragOptions {
  readonly canStart: () => boolean;
  readonly clamp: (height: number) => number;
  readonly onMove: (height: number) => void;
  readonly onEnd: (height: number) => void;
}

/**
 * Dragging up makes the panel higher. The row takes every touch from its start, as a fast mouse has left it with its first
 * move; a press on the row's button still arrives, as the page's click.
 */
function useDrag(panelHeight: Animated.Value, options: DragOptions) {
  const startY = useRef(0);
  const lastY = useRef(0);
  /** Null until the touch has become a drag. */
  const startHeight = useRef<number | null>(null);
  const follow = ({ nativeEvent }: GestureResponderEvent): number | null => {
    // A touch that the window cuts off ends without a place.
    const pageY = nativeEvent.pageY ?? lastY.current;
    lastY.current = pageY;
    if (startHeight.current === null) {
      if (Math.abs(pageY - startY.current) <= DRAG_SLOP) return null;
      panelHeight.stopAnimation((height) => {
        startHeight.current = height;
      });
    }
    const height = options.clamp((startHeight.current ?? 0) - (pageY - startY.current));
    panelHeight.setValue(height);
    return height;
  };
  const finish = (event: GestureResponderEvent) => {
    const height = follow(event);
    if (height !== null) options.onEnd(height);
  };
  return {
    onStartShouldSetResponderCapture: options.canStart,
    onResponderTerminationRequest: () => false,
    onResponderGrant({ nativeEvent }: GestureResponderEvent) {
      startY.current = nativeEvent.pageY;
      lastY.current = nativeEvent.pageY;
      startHeight.current = null;
    },
    onResponderMove(event: GestureResponderEvent) {
      const height = follow(event);
      if (height !== null) options.onMove(height);
    },
    onResponderRelease: finish,
    onResponderTerminate: finish,
  };
}
