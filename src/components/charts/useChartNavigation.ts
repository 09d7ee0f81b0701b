// Moves a score chart through time: where the view opens, what stays in sight when the zoom changes, and what buttons, wheel,
// pinch and drag do. The range itself belongs to the chart's owner; a step asks for another one.
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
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

const PAGE_PART = 0.8;
const SMALLEST_DRAG = 24;

export function useChartNavigation(options: ChartNavigationOptions): ChartNavigation {
  const { layout, viewportWidth, isLaidOut, rangeIdx, onRangeChange } = options;
  const { canvasWidth, canvasStartMs, pxPerMs, initialScrollX } = layout;
  const timeAt = (x: number) => canvasStartMs + x / pxPerMs;
  const centred = (ms: number) => (ms - canvasStartMs) * pxPerMs - viewportWidth / 2;
  const rightEnd = Math.max(canvasWidth - viewportWidth, 0);
  const onCanvas = (x: number) => Math.min(Math.max(x, 0), rightEnd);
  // A chart shows half a day before its first day and after its last one.
  const margin = (DAY_MS / 2) * pxPerMs;
  const newestDataX = layout.scoredPoints.at(-1)?.cx ?? 0;
  const endsAtData = rangeIdx === CHART_RANGE_ALL_INDEX || newestDataX < rightEnd;
  /** At the report's start, else at the right end, or at the newest data when there some would be out of sight. */
  const opening = initialScrollX ?? (endsAtData ? onCanvas(newestDataX + margin - viewportWidth) : rightEnd);
  const yearsAt = (x: number): string => {
    // What stands farthest to the right may be years old, and the canvas may go on after it.
    const lastX = Math.max(newestDataX, ...layout.changeMarkers.map(({ cx }) => cx));
    const first = new Date(timeAt(x + margin)).getFullYear();
    const last = new Date(timeAt(Math.min(x + viewportWidth, lastX))).getFullYear();
    return first < last ? `${first} – ${last}` : `${last}`;
  };
  const [restingX, setRestingX] = useState(opening);
  const scrollView = useRef<ScrollView>(null);
  /** The time in the middle of the view. Null where the chart opens: new data may move that place, and the view with it. */
  const middle = useRef<number | null>(null);
  const position = () => (middle.current === null ? opening : onCanvas(centred(middle.current)));

  const onScroll = useEventCallback((x: number, width: number) => {
    // A page that grows scrolls back by itself, before the canvas has grown as well.
    if (Math.round(width) !== viewportWidth) return;
    const isOpening = Math.abs(onCanvas(x) - opening) <= 1;
    middle.current = isOpening ? null : timeAt(x + viewportWidth / 2);
  });
  const scrollTo = (wanted: number, animated = false) => {
    const x = onCanvas(wanted);
    scrollView.current?.scrollTo({ x, y: 0, animated });
    onScroll(x, viewportWidth);
    setRestingX(x);
  };

  const place = useEventCallback(() => {
    if (isLaidOut) scrollTo(position());
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs whenever the same place lies elsewhere on the canvas
  useLayoutEffect(place, [isLaidOut, opening, canvasStartMs, pxPerMs]);

  const changeRange = (next: number) => {
    // Only where the chart opens are all data in sight.
    if (next === CHART_RANGE_ALL_INDEX) middle.current = null;
    onRangeChange(next);
  };
  const zoom = useEventCallback((step: 1 | -1) => {
    const next = Math.min(Math.max(rangeIdx + step, 0), CHART_RANGE_ALL_INDEX);
    if (next === rangeIdx) return false;
    // What is in the middle stays there, unless nobody chose it and it comes after all data.
    const centre = opening + viewportWidth / 2;
    if (centre <= newestDataX) middle.current ??= timeAt(centre);
    changeRange(next);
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
      middle.current = centre;
      changeRange(next);
    }
  });
  const page = useEventCallback((direction: 1 | -1) => {
    scrollTo(position() + direction * PAGE_PART * viewportWidth, true);
  });
  return {
    scrollView,
    years: yearsAt(restingX),
    onScroll,
    onScrollEnd: setRestingX,
    page,
    zoom,
    zoomTo,
  };
}
