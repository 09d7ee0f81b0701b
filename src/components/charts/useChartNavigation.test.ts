// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { historyOf, type SampleEntry } from '../../../tests/support/screens/historySamples';
import { colors } from '../../ground/theme/themeTokens';
import { DAY_MS } from './chartConstants';
import { reportRangeOf } from './chartWindow';
import { computeScoreChartLayout } from './computeScoreChartLayout';
import { pinchSteps } from './PinchZoom';
import { useChartNavigation } from './useChartNavigation';

const VIEWPORT = 300;
const ONE_MONTH = 1;
/**
 * Day 1 is 1 March 2024, so these are 8 July, 16 October and 25 December of the same year.
 */
const history = historyOf([130, 230, 300].map((day) => ({ day, score: '4' })));

afterEach(cleanup);

/** A chart whose owner takes every range that it is asked for. */
function openChart(report?: [start: string, end: string], firstHistory = history) {
  let historyItems = firstHistory;
  const layoutAt = (rangeIdx: number) =>
    computeScoreChartLayout({
      historyItems,
      measure: 'Count',
      isTotalDuration: false,
      rangeIdx,
      viewportWidth,
      reportRange: reportRangeOf(report?.[0], report?.[1]),
      isTaskAnalysis: false,
      palette: colors.light,
    });
  let rangeIdx = ONE_MONTH;
  let viewportWidth = VIEWPORT;
  // Reports the new position back to the hook, as a real scroll view does. It reads `chart`, which
  // has no value until `renderHook` returns, so the first render must not scroll; that is why it
  // starts with `isLaidOut` false.
  const scrollTo = vi.fn(({ x }: { x: number }) => chart.result.current.onScroll(x, viewportWidth));
  const onRangeChange = (next: number) => {
    rangeIdx = next;
  };
  const chart = renderHook(
    ({ isLaidOut }) => {
      const layout = layoutAt(rangeIdx);
      const navigation = useChartNavigation({
        layout,
        viewportWidth,
        isLaidOut,
        rangeIdx,
        onRangeChange,
      });
      // No scroll view is rendered, so the mock is put in during the render, before the layout
      // effect that scrolls looks for it.
      navigation.scrollView.current = { scrollTo } as never;
      return { layout, ...navigation };
    },
    { initialProps: { isLaidOut: false } },
  );
  const settle = () => chart.rerender({ isLaidOut: true });
  settle();
  const shown = () => {
    const x = scrollTo.mock.lastCall?.[0].x ?? 0;
    const { canvasStartMs, pxPerMs } = chart.result.current.layout;
    return {
      x,
      startMs: canvasStartMs + x / pxPerMs,
      centreMs: canvasStartMs + (x + viewportWidth / 2) / pxPerMs,
      endMs: canvasStartMs + (x + viewportWidth) / pxPerMs,
    };
  };
  const resize = (width: number) => {
    // The page itself scrolls back what no longer fills the view.
    if (width > viewportWidth) chart.result.current.onScroll(0, width);
    // The width changes only after the report above, so the hook still has the old one and ignores
    // the jump to 0 instead of taking it for the user's choice.
    viewportWidth = width;
    settle();
  };
  return {
    chart: chart.result,
    settle,
    resize,
    shown,
    scrollTo,
    rangeIdx: () => rangeIdx,
    setRange: onRangeChange,
    load: (entries: readonly SampleEntry[]) => {
      historyItems = historyOf(entries);
      settle();
    },
  };
}

it('opens at the newest data, and a report at its first day', () => {
  const { chart, shown } = openChart();
  expect(shown().x).toBeCloseTo(chart.current.layout.canvasWidth - VIEWPORT, 3);
  expect(chart.current.years).toBe('2024');
  const report = openChart(['2024-03-10', '2024-04-08']);
  expect(report.shown().startMs).toBeCloseTo(new Date(2024, 2, 10).getTime(), -3);
  expect(report.chart.current.years).toBe('2024');
  // Nobody has moved the view, so the new width places it at the report's start again.
  report.resize(700);
  expect(report.shown().startMs).toBeCloseTo(new Date(2024, 2, 10).getTime(), -3);
});

it('has the newest data in sight, however long after them the target changed, until somebody moves the view', () => {
  const data = [1, 10, 20].map((day) => ({ day, score: '4' }));
  // The change comes 70 days after the last score, so at one month a view that ends at the change
  // would show no data.
  const entries: SampleEntry[] = [...data, { day: 90, type: 'phaseChange', changeLabel: 'On hold' }];
  const { chart, shown, settle, resize, rangeIdx, load } = openChart(undefined, historyOf(entries));
  const isInSight = (day: number) => {
    const ms = new Date(2024, 2, day).getTime();
    return shown().startMs <= ms && ms <= shown().endMs;
  };
  expect(isInSight(20)).toBe(true);
  resize(700);
  expect(isInSight(20)).toBe(true);
  // The hook counts from the range of its last render. Without `settle` in the loop it would ask
  // for range 2 again and again, and the loop would not end.
  while (rangeIdx() < 6) {
    act(() => void chart.current.zoom(1));
    settle();
    expect(isInSight(20)).toBe(true);
  }

  load([...entries, { day: 91, score: '4' }]);
  expect(isInSight(91)).toBe(true);
  // Paging counts as moving the view, so the load that follows must leave the first moment in
  // sight where it was.
  act(() => chart.current.page(-1));
  const before = shown().startMs;
  load([...entries, { day: 91, score: '4' }, { day: 120, score: '4' }]);
  expect(shown().startMs).toBeCloseTo(before, -3);
});

it('shows all data as "All", although the target changed some days after them', () => {
  const entries: SampleEntry[] = [1, 200, 400].map((day) => ({ day, score: '4' }));
  const { chart, shown, settle, rangeIdx } = openChart(
    undefined,
    historyOf([...entries, { day: 412, type: 'phaseChange', changeLabel: 'Mastered' }]),
  );
  while (rangeIdx() < 6) {
    act(() => void chart.current.zoom(1));
    settle();
  }
  expect(shown().startMs).toBeLessThan(new Date(2024, 2, 1).getTime());
  expect(shown().endMs).toBeGreaterThan(new Date(2024, 2, 400).getTime());
});

it('keeps what was in the middle of the view there when it zooms, up to either end of the ranges', () => {
  const { chart, shown, settle, rangeIdx, setRange } = openChart();
  act(() => chart.current.page(-1));
  const before = shown().centreMs;
  act(() => void chart.current.zoom(-1));
  settle();
  expect(rangeIdx()).toBe(0);
  expect(shown().centreMs).toBeCloseTo(before, -3);
  // At the narrowest range the step is refused before the owner is asked.
  expect(chart.current.zoom(-1)).toBe(false);

  // A view that goes on beyond the data still shows their year.
  setRange(5);
  settle();
  act(() => void chart.current.zoom(1));
  settle();
  expect(chart.current.years).toBe('2024');

  // Reaching "All" made the hook forget the middle that paging had set, so a narrower range opens
  // at the newest data again.
  setRange(3);
  settle();
  expect(shown().x).toBeCloseTo(chart.current.layout.canvasWidth - VIEWPORT, 3);
});

it('names the years of the days in sight', () => {
  // Day 306 is 31 December: 300 still lies in 2024, while 320 is 14 January 2025.
  const overNewYear = historyOf([130, 300, 320].map((day) => ({ day, score: '4' })));
  const { chart } = openChart(undefined, overNewYear);
  const years = () => chart.current.years;
  expect(years()).toBe('2024 – 2025');
  act(() => chart.current.page(-1));
  expect(years()).toBe('2024');
  // This reports only where the view came to rest. The hook doesn't scroll, yet the years must
  // follow.
  act(() => chart.current.onScrollEnd(chart.current.layout.canvasWidth - VIEWPORT));
  expect(years()).toBe('2024 – 2025');
  const report = openChart(['2025-01-01', '2025-01-14'], overNewYear);
  expect(report.chart.current.years).toBe('2025');

  const openAtNewYear = openChart(undefined, historyOf([{ day: 300, score: '4' }]));
  // Day 310 is 4 January 2025. No scroll end is reported, so the years have to follow from the
  // hook's own scroll to the new opening.
  openAtNewYear.load([300, 310].map((day) => ({ day, score: '4' })));
  expect(openAtNewYear.chart.current.years).toBe('2024 – 2025');
});

it('shows the same days in a window of another width', () => {
  const { chart, shown, resize } = openChart();
  resize(700);
  expect(shown().x).toBeCloseTo(chart.current.layout.canvasWidth - 700, 3);
  act(() => chart.current.page(-1));
  const before = shown().endMs;
  resize(VIEWPORT);
  // The hook keeps the middle; the end stays too only because the scale changes with the width.
  expect(shown().endMs).toBeCloseTo(before, -3);
});

// 45 days need the range after one month, and 400 exceed the limited ranges, which leaves "All".
// 20 days fit the current range, so the view only scrolls to their middle. 2 days are narrower
// than the 24 pixels that count as a drag, so nothing happens.
it.each([
  [45, 2],
  [400, 6],
  [20, ONE_MONTH],
  [2, ONE_MONTH],
])('shows the range that holds a drag over %i days', (days, expected) => {
  const { chart, shown, settle, rangeIdx, scrollTo } = openChart();
  const { pxPerMs, canvasStartMs } = chart.current.layout;
  const [x0, width] = [400, days * DAY_MS * pxPerMs];
  // Opening the chart has already scrolled once, which would spoil the check that a tiny drag
  // doesn't scroll.
  scrollTo.mockClear();
  // The direction of the drag doesn't matter.
  act(() => chart.current.zoomTo(x0 + width, x0));
  settle();
  expect(rangeIdx()).toBe(expected);
  if (days === 2) expect(scrollTo).not.toHaveBeenCalled();
  if (days === 20) expect(shown().centreMs).toBeCloseTo(canvasStartMs + (x0 + width / 2) / pxPerMs, -3);
});

it('takes a step for each fifth of a pinch, and none that leads nowhere', () => {
  const zoom = vi.fn(() => true);
  const pinch = pinchSteps(zoom);
  pinch.start();
  for (const scale of [1.1, 1.25, 1.4, 1.6]) pinch.update(scale);
  expect(zoom.mock.calls).toEqual([[-1], [-1]]);
  // A refused step is not counted as taken: 0.75 asks again, although the fingers have opened a
  // little since 0.7.
  zoom.mockClear().mockReturnValue(false);
  pinch.start();
  pinch.update(0.7);
  pinch.update(0.75);
  expect(zoom.mock.calls).toEqual([[1], [1]]);
});
