// Moves a score chart through time: where the view opens, what stays in sight when the zoom changes, and what buttons, wheel,
// pinch and drag do. The range itself belongs to the chart's owner; a step asks for another one.
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { ScrollView } from 'react-native';
import { useEventCallback } from '../hooks/useEventCallback';
import { CHART_RANGE_ALL_INDEX, CHART_RANGE_DAYS, DAY_MS } from './chartConstants';
import type { ScoreChartLayout } from './computeScoreChartLayout';

export interface ChartNavigationOptions {
  readonly layout: ScoreChartLayout;
  readonly viewportWidth: number;
  /** The width is the real one, and the canvas stands in the page. */
  readonly isLaidOut: boolean;
  readonly rangeIdx: number;
  readonly onRangeChange: (rangeIdx: number) => void;
}

export interface ChartNavigation {
  readonly scrollView: RefObject<ScrollView | null>;
  /** Those in sight. */
  readonly years: string;
  /** `width` is that of the view. */
  readonly onScroll: (x: number, width: number) => void;
  /** The view has come to rest. */
  readonly onScrollEnd: (x: number) => void;
  /** By 0.8 views; 1 is towards the newest data. */
  readonly page: (direction: 1 | -1) => void;
  /** 1 shows more time, -1 less. False at either end. */
  readonly zoom: (step: 1 | -1) => boolean;
  /** Shows the stretch between two places of the canvas. */
  readonly zoomTo: (x0: number, x1: number) => void;
}

const RANGE_CHANGE_SETTLE_MS = 50;
const PAGE_PART = 0.8;
const SMALLEST_DRAG = 24;

export function useChartNavigation(options: ChartNavigationOptions): ChartNavigation {
  const { layout, viewportWidth, isLaidOut, rangeIdx, onRangeChange } = options;
  const { canvasWidth, canvasStartMs, pxPerMs, initialScrollX } = layout;
  const timeAt = (x: number) => canvasStartMs + x / pxPerMs;
  /** Of what stands farthest to the right: it may be years old, and the canvas may go on after it. */
  const newestMs = () =>
    timeAt(Math.max(...[...layout.scoredPoints, ...layout.changeMarkers].map(({ cx }) => cx)));
  const rightEnd = Math.max(canvasWidth - viewportWidth, 0);
  const yearsAt = (x: number): string => {
    // A chart begins half a day before its first day, and may go on after its last one.
    const first = new Date(timeAt(x) + DAY_MS / 2).getFullYear();
    const last = new Date(Math.min(timeAt(x + viewportWidth), newestMs())).getFullYear();
    return first < last ? `${first} – ${last}` : `${last}`;
  };
  const [years, setYears] = useState(() => yearsAt(initialScrollX ?? rightEnd));
  const scrollView = useRef<ScrollView>(null);
  const position = useRef(0);
  /** The time that the next layout puts in the middle of the view. */
  const anchor = useRef<number | null>(null);
  const onNextFrame = useNextFrame();

  const centred = (ms: number) => Math.max((ms - canvasStartMs) * pxPerMs - viewportWidth / 2, 0);
  const scrollTo = (wanted: number, animated = false) => {
    const x = Math.min(wanted, rightEnd);
    position.current = x;
    setYears(yearsAt(x));
    scrollView.current?.scrollTo({ x, y: 0, animated });
  };

  // Opens at the report's start, else at the newest data.
  const isPlaced = useRef(false);
  const place = useEventCallback(() => {
    isPlaced.current = true;
    scrollTo(initialScrollX ?? rightEnd);
  });
  useEffect(() => {
    if (isLaidOut && !isPlaced.current) onNextFrame(place);
  }, [isLaidOut, onNextFrame, place]);

  // A range that the owner chose by itself: back to the newest data.
  const shownRange = useRef(rangeIdx);
  const showNewest = useEventCallback(() => scrollTo(rightEnd));
  useEffect(() => {
    if (shownRange.current === rangeIdx) return undefined;
    shownRange.current = rangeIdx;
    if (anchor.current !== null || initialScrollX !== null) return undefined;
    const timer = setTimeout(showNewest, RANGE_CHANGE_SETTLE_MS);
    return () => clearTimeout(timer);
  }, [rangeIdx, initialScrollX, showNewest]);

  // A zoom of the chart's own: what was in the middle stays there.
  const keepAnchor = useEventCallback(() => {
    const ms = anchor.current;
    if (ms === null) return;
    anchor.current = null;
    onNextFrame(() => scrollTo(centred(ms)));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for each new scale of time
  useEffect(keepAnchor, [canvasStartMs, pxPerMs, viewportWidth, rangeIdx]);

  // New data at the right end stay in sight, and in a window of another width the same days.
  const previous = useRef({ canvasWidth, rangeIdx, viewportWidth, timeAt });
  useLayoutEffect(() => {
    const before = previous.current;
    previous.current = { canvasWidth, rangeIdx, viewportWidth, timeAt };
    if (!isPlaced.current || rangeIdx !== before.rangeIdx || anchor.current !== null) return;
    const isResized = viewportWidth !== before.viewportWidth;
    const hasGrown = canvasWidth > before.canvasWidth && initialScrollX === null;
    if (position.current >= before.canvasWidth - before.viewportWidth - 1) {
      if (isResized || hasGrown) onNextFrame(showNewest);
    } else if (isResized) {
      const lastShownMs = before.timeAt(position.current + before.viewportWidth);
      onNextFrame(() => scrollTo(Math.max((lastShownMs - canvasStartMs) * pxPerMs - viewportWidth, 0)));
    }
  });

  const zoom = useEventCallback((step: 1 | -1) => {
    const next = Math.min(Math.max(rangeIdx + step, 0), CHART_RANGE_ALL_INDEX);
    if (next === rangeIdx) return false;
    anchor.current = timeAt(position.current + viewportWidth / 2);
    onRangeChange(next);
    return true;
  });
  const zoomTo = useEventCallback((x0: number, x1: number) => {
    if (Math.abs(x1 - x0) < SMALLEST_DRAG) return;
    const spanDays = Math.abs(x1 - x0) / pxPerMs / DAY_MS;
    const fitting = CHART_RANGE_DAYS.findIndex((days) => days !== null && days >= spanDays);
    const next = fitting < 0 ? CHART_RANGE_ALL_INDEX : fitting;
    const centre = timeAt((x0 + x1) / 2);
    if (next === rangeIdx) {
      scrollTo(centred(centre), true);
    } else {
      anchor.current = centre;
      onRangeChange(next);
    }
  });
  const page = useEventCallback((direction: 1 | -1) => {
    scrollTo(Math.max(position.current + direction * PAGE_PART * viewportWidth, 0), true);
  });
  const onScroll = useEventCallback((x: number, width: number) => {
    // A page that grows scrolls back by itself, before the canvas has grown as well.
    if (Math.round(width) === viewportWidth) position.current = x;
  });
  const onScrollEnd = useEventCallback((x: number) => setYears(yearsAt(x)));
  return { scrollView, years, onScroll, onScrollEnd, page, zoom, zoomTo };
}

/** Runs something once the page has drawn the current layout; a later call takes the place of an earlier one. */
function useNextFrame(): (work: () => void) => void {
  const frame = useRef(0);
  useEffect(() => () => cancelAnimationFrame(frame.current), []);
  return useEventCallback((work: () => void) => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(work);
  });
}
