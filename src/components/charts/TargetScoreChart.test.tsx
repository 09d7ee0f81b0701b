// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { historyOf, type SampleEntry } from '../../../tests/support/screens/historySamples';
import { setWindowWidth, stubResizeObserver } from '../../../tests/support/window/pageLayout';
import { TA_CHAINING_FORWARD, TA_CHAINING_TOTAL_TASK } from '../../config/taskAnalysis';
import { colors } from '../../ground/theme/themeTokens';
import { overallLine, stepsTaughtText } from './chartLines';
import type { TaskAnalysisGraphData } from './stepSeries';
import { TargetScoreChart, type TargetScoreChartProps } from './TargetScoreChart';

// Vitest lifts this call above the imports, so the chart is loaded with the replacement already in
// place. Spreading the original keeps the module's other exports real.
vi.mock(import('../page/platformChecks'), async (original) => ({
  ...(await original()),
  // Holds for all tests below, including the one with a finger: having a mouse must not change
  // what touch does.
  hasFinePointer: () => true,
}));

stubResizeObserver();
setWindowWidth(700);
afterEach(cleanup);

/**
 * Shared by all tests and not reset between them. A test that counts calls, or expects none, has
 * to clear it first.
 */
const onRangeChange = vi.fn();

/**
 * Draws a chart from nothing. The cleanup lets a test call this several times: without it the
 * earlier chart would stay in the document and the getBy queries would find two. It also drops the
 * state of the earlier chart, such as its switches. `props` is spread last and so wins over the
 * defaults.
 */
function show(entries: readonly SampleEntry[], props: Partial<TargetScoreChartProps> = {}) {
  cleanup();
  render(
    <TargetScoreChart
      historyItems={historyOf(entries)}
      formOfMeasure="DTT"
      rangeIdx={1}
      onRangeChange={onRangeChange}
      theme={colors.light}
      {...props}
    />,
  );
}
const DATA: SampleEntry[] = [1, 2, 3].map((day) => ({ day, type: 'dtt', score: '4/5 (80%)' }));

it('says that there is nothing to graph, or stays away', () => {
  // A phase change alone holds no data, so the message is drawn in place of the card.
  show([{ day: 1, type: 'phaseChange', changeLabel: 'Active' }], { noDataMessage: 'Nothing yet.' });
  expect(screen.getByTestId('score-chart-empty').textContent).toContain('Nothing yet.');
  // Without a message the default is null, and the chart draws nothing at all.
  show([]);
  expect(document.body.textContent).toBe('');
});

it('marks the mastery criterion in place of its tick', () => {
  show(DATA, { masteryPercent: 80 });
  expect(screen.getByText('80%')).toBeTruthy();
  // A string has to match the whole text of an element, so the "80%" found above does not count as
  // "80" here.
  expect(screen.queryByText('80')).toBeNull();
  expect(screen.getByLabelText('Mastery criterion: 80%')).toBeTruthy();
});

it('offers zooming as far as it goes, and none over the days of a report', () => {
  // Index 0 is the shortest range, so only widening is left. The mock does not pass a new range
  // back, so the chart stays at 0 throughout.
  show(DATA, { rangeIdx: 0 });
  expect(screen.getByLabelText('Narrow date range').getAttribute('aria-disabled')).toBe('true');
  fireEvent.click(screen.getByLabelText('Widen date range'));
  expect(onRangeChange).toHaveBeenLastCalledWith(1);

  onRangeChange.mockClear();
  // Looks the canvas up at each turn, so it also works on the report chart drawn further down.
  // `fireEvent` returns false when a handler prevented the default action.
  const turnWheel = () => fireEvent.wheel(screen.getByTestId('score-chart-canvas'), { deltaY: 100 });
  // The event is cancelled, so that the page stays where it is.
  expect([turnWheel(), turnWheel()]).toEqual([false, false]);
  // Two turns in quick succession move the range by one step, not two.
  expect(onRangeChange).toHaveBeenCalledTimes(1);

  show(DATA, { reportStartDate: '2024-03-01', reportEndDate: '2024-03-14' });
  expect(screen.queryByLabelText('Widen date range')).toBeNull();
  // With its days fixed the chart leaves the wheel alone, and the page can scroll.
  expect(turnWheel()).toBe(true);
});

it('shows the days that a mouse is drawn over, and lets a finger on the same machine scroll', () => {
  show(DATA);
  const plot = screen.getByTestId('chart-plot-area');
  // A drag over 80 pixels of a month, index 1, asks for the week, index 0.
  fireEvent.mouseDown(plot, { clientX: 10, buttons: 1 });
  fireEvent.mouseMove(plot, { clientX: 90, buttons: 1 });
  fireEvent.mouseUp(plot, { clientX: 90 });
  expect(onRangeChange).toHaveBeenLastCalledWith(0);

  // The call made by the mouse would otherwise still be on record and fail the last expectation.
  onRangeChange.mockClear();
  const touchAt = (clientX: number) => {
    const touches = [{ identifier: 0, target: plot, clientX, pageX: clientX }];
    return { touches, changedTouches: touches };
  };
  fireEvent.touchStart(plot, touchAt(10));
  fireEvent.touchMove(plot, touchAt(90));
  // After the finger is lifted `touches` is empty, while `changedTouches` still names the finger
  // that left.
  fireEvent.touchEnd(plot, { ...touchAt(90), touches: [] });
  expect(onRangeChange).not.toHaveBeenCalled();
});

it('writes under the plot the days whose points are nearest, or the months of a longer time', () => {
  show(DATA, { reportStartDate: '2024-03-01', reportEndDate: '2024-03-07' });
  const canvas = screen.getByTestId('chart-plot-area').parentElement;
  // Turns the place of each label back into days since 1 March and compares it with the day it
  // names. The seven days take a canvas of eight, hence the factor, and it begins half a day
  // before 1 March, hence the 0.5. A label "Mar 4" at 3.5/8 of the width gives 8 × 3.5 / 8 − 0.5 =
  // 3, and 4 March is 3 days after the first: it is off by 0.
  const daysOff = screen.getAllByText(/^(Feb|Mar) \d+$/).map(({ textContent, style }) => {
    // The canvas goes from noon to noon.
    const place = (8 * Number.parseFloat(style.left)) / Number.parseFloat(canvas?.style.width ?? '') - 0.5;
    // Both dates are read as UTC, so the time zone of the machine cannot shift the result. Months
    // count from 0 in `Date.UTC`, so 2 is March.
    const named = (Date.parse(`${textContent} 2024 UTC`) - Date.UTC(2024, 2, 1)) / 86_400_000;
    return Math.abs(place - named);
  });
  expect(daysOff.length).toBeGreaterThan(2);
  // A label may be moved to the left to find room, but not by so much that it stands at the points
  // of another day.
  expect(Math.max(...daysOff)).toBeLessThan(0.6);

  // Both ends of the row lie half a day from a point, and name its day.
  show([1, 40].map((day) => ({ day, type: 'dtt', score: '4/5 (80%)' })));
  const days = screen.getAllByText(/^[A-Z][a-z]{2} \d+$/).map(({ textContent }) => textContent);
  expect([days[0], days.at(-1)]).toEqual(['Mar 1', 'Apr 9']);

  // Index 4 shows 180 days, more than the 90 up to which days are named, so months take their
  // place.
  show(DATA, { rangeIdx: 4 });
  expect(screen.getAllByText(/^[A-Z][a-z]{2}$/).map(({ textContent }) => textContent)).toContain('Apr');
  expect(screen.queryByText(/^Mar \d+$/)).toBeNull();
});

it('joins the points of a line unless something changed between them', () => {
  // Joining reads only `cx` and `cy`, so the cast spares the other fields of a chart point.
  const points = [10, 20, 30, 40].map((cx) => ({ cx, cy: 0 }) as never);
  const marker = { label: '', color: '', isAuto: false };
  // The pinned phase at 15 is ignored, so 10 and 20 are joined. The prompt change at 25 parts 20
  // from 30. The condition change at 40 lies on a point and not between two, so 30 and 40 stay
  // joined.
  const { segments } = overallLine(points, [
    { ...marker, type: 'pinnedPhase', cx: 15 },
    { ...marker, type: 'promptChange', cx: 25 },
    { ...marker, type: 'conditionChange', cx: 40 },
  ]);
  expect(segments.map(([from, to]) => [from.cx, to.cx])).toEqual([
    [10, 20],
    [30, 40],
  ]);
});

it('tells how many steps the sessions of a day taught', () => {
  const taught = new Map([
    ['a', 2],
    ['b', 4],
  ]);
  // Sessions "a" and "b" taught 2 and 4 steps, which gives a range. "a" alone gives one number,
  // and "c", which has no count, gives null.
  expect(['a b', 'a', 'c'].map((ids) => stepsTaughtText(ids.split(' '), taught))).toEqual(['2–4', '2', null]);
});

it('draws the steps of a task analysis that are switched on', () => {
  // One session scores both steps, so a step that is shown has exactly one dot. This needs
  // "item-0" to be the id of an entry in the drawn history.
  const graph: TaskAnalysisGraphData = {
    chaining: TA_CHAINING_TOTAL_TASK,
    steps: ['Wet', 'Soap'].map((description, index) => ({
      id: `s${index}`,
      stepNumber: index + 1,
      description,
    })),
    mostMissedIds: ['S1'],
    sessions: [
      {
        observationId: 'item-0',
        observedDate: null,
        isBaseline: false,
        na: 0,
        steps: new Map(['s0', 's1'].map((id) => [id, { correct: 1, scored: 1 }])),
      },
    ],
  };
  // The queryAll form returns an empty list where getAll would throw, so hidden steps can be
  // counted as 0.
  const dots = () => ['s0', 's1'].map((key) => screen.queryAllByTestId(`ta-series-dot-${key}`).length);
  show(DATA, { taGraph: graph });
  expect(dots()).toEqual([0, 0]);
  fireEvent.click(screen.getByLabelText('Show each step'));
  expect(dots()).toEqual([1, 1]);
  expect(screen.getByText(/Grey is the whole chain/)).toBeTruthy();
  // The graph names this step "S1" while its scores stand under "s1", and it is found all the
  // same.
  fireEvent.click(screen.getByLabelText('Show the most missed steps'));
  expect(dots()).toEqual([0, 1]);
  // Hides the last step still shown. The switch stays on, but the sentence about the grey line
  // goes.
  fireEvent.click(screen.getByLabelText('Step 2 (Soap)'));
  expect(dots()).toEqual([0, 0]);
  expect(screen.queryByText(/Grey is the whole chain/)).toBeNull();

  const phase: SampleEntry = { day: 2, type: 'phaseChange', changeLabel: 'Maintenance' };
  // The chart is mounted anew, so its switch is off again, and with forward chaining it offers the
  // newest step instead of each one.
  show([...DATA, phase], { taGraph: { ...graph, chaining: TA_CHAINING_FORWARD } });
  fireEvent.click(screen.getByLabelText('Show newest step'));
  const layerOf = (id: string) => Number(getComputedStyle(screen.getByTestId(id)).zIndex);
  // The name of a phase stands where the best scores are.
  expect(layerOf('ta-series-dot-newest')).toBeGreaterThan(layerOf('ta-marker-pill'));
  // `querySelectorAll` returns elements in document order, so the pill also comes before the dots
  // there.
  const drawn = [...screen.getByTestId('chart-plot-area').querySelectorAll('[data-testid]')];
  expect(drawn[0]).toBe(screen.getByTestId('ta-marker-pill'));
});
