/*
 * Checks the numbers behind a score chart, from the text of one score to the place of its point,
 * without rendering anything. Most cases build sample entries, run them through
 * `computeScoreChartLayout` and compare one part of the result: scores, positions, canvas width or
 * markers. Score parsing, axis ticks and marker pills are also called directly, so that a failure
 * there points at one function. The shared defaults are a count and a viewport of 300 pixels, and
 * the pixel values expected below follow from that width.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { historyOf, type SampleEntry } from '../../../tests/support/screens/historySamples';
import { colors } from '../../ground/theme/themeTokens';
import { parseChartScore } from './chartScores';
import { reportRangeOf } from './chartWindow';
import { chartYTicks, formatChartTickLabel } from './chartYTicks';
import { computeScoreChartLayout, type ScoreChartLayoutInput } from './computeScoreChartLayout';
import { layoutMarkerPills } from './layoutMarkerPills';

// Positions are exact only in a zone whose days all have 24 hours.
beforeAll(() => vi.stubEnv('TZ', 'UTC'));
afterAll(() => vi.unstubAllEnvs());

const ONE_MONTH = 1;
/**
 * Index of the range without a number of days: the view then spans the data and two days more.
 */
const ALL = 6;
const palette = colors.light;

/**
 * `input` is spread last, so a case names just what it changes.
 */
const layoutOf = (entries: readonly SampleEntry[], input: Partial<ScoreChartLayoutInput> = {}) =>
  computeScoreChartLayout({
    historyItems: historyOf(entries),
    measure: 'Count',
    isTotalDuration: false,
    rangeIdx: ONE_MONTH,
    viewportWidth: 300,
    reportRange: null,
    isTaskAnalysis: false,
    palette,
    ...input,
  });
const scoresOf = (...args: Parameters<typeof layoutOf>) =>
  layoutOf(...args).scoredPoints.map(({ score }) => score);
const markersOf = (...args: Parameters<typeof layoutOf>) =>
  layoutOf(...args).changeMarkers.map(({ type, label }) => `${type} ${label}`);

// The percent sign must follow the first number directly, so "3/4 (75%)" is read from its
// fraction, and so is "7/5", which is capped at 100. A clock needs two or three parts: "1:02:03"
// is (1 × 60 + 2) × 60 + 3 = 3723, while "45" alone gives null.
it.each([
  ['DTT', '3/4 (75%)', 75],
  ['DTT', '87.5%', 87.5],
  ['TaskAnalysis', '7/5', 100],
  ['Prompt', '—', null],
  ['Prompt', '2/0', null],
  ['Duration', '1:02:03', 3723],
  ['Duration', '0:00', 0],
  ['Duration', '45', null],
  ['Duration', '—', null],
  ['Rate', '0.5/min', 0.5],
  ['Count', '12', 12],
  ['Count', '—', null],
])('reads a %s score of "%s" as %s', (measure, text, score) => {
  // Strict equality keeps a real 0, as of "0:00", apart from null, which would take the entry off
  // the chart.
  expect(parseChartScore(text, measure)).toBe(score);
});

it('chooses ticks that hold the largest value', () => {
  // Five steps must reach the value: 7 needs a step of 2, since 5 × 1 falls short. With nothing
  // above 0 the largest counts as 5, which gives a rate the step 1 as well, not 0.01.
  expect(chartYTicks(7, 'Count')).toEqual([10, 8, 6, 4, 2, 0]);
  expect(chartYTicks(0, 'Count')[0]).toBe(5);
  expect(chartYTicks(0, 'Rate')[0]).toBe(5);
  // Rates have steps beyond 1000, so 12,000 takes 10,000 and the axis ends at 50,000. The steps of
  // a count end at 1000.
  expect(chartYTicks(12_000, 'Rate')[0]).toBe(50_000);
  expect(chartYTicks(12_000, 'Count')[0]).toBe(5000);
});

describe('the points', () => {
  it('hold one value for each day: the mean, of counts and total durations the sum', () => {
    const day = (...scores: string[]) => scores.map((score, hour) => ({ day: 1, hour, score }));
    expect(scoresOf(day('2/4 (50%)', '4/4 (100%)'), { measure: 'DTT' })).toEqual([75]);
    expect(scoresOf(day('3', '4'))).toEqual([7]);
    // The sum of 90 seconds stays in seconds, because the unit is decided by single entries and
    // neither 40 nor 50 is above 60.
    const total = layoutOf(day('0:40', '0:50'), { measure: 'Duration', isTotalDuration: true });
    expect(total).toMatchObject({ durationIsMinutes: false, scoredPoints: [{ score: 90 }] });
    // Here 70 seconds is above 60, so the whole chart turns to minutes: the mean of 50 and 70 is
    // 60 seconds, drawn as 1.
    const average = layoutOf(day('0:50', '1:10'), { measure: 'Duration' });
    expect(average).toMatchObject({ durationIsMinutes: true, scoredPoints: [{ score: 1 }] });
  });

  it('tell one score of a session, also where several devices recorded it or kept each trial by itself', () => {
    // Each pair becomes an entry of its own on day 1; the shared `sessionId` is what joins them
    // again.
    const session = (sessionId: string, ...trials: [score: string, totalTrials: number][]): SampleEntry[] =>
      trials.map(([score, totalTrials]) => ({ day: 1, type: 'prompt', score, totalTrials, sessionId }));
    const yes: [string, number] = ['1/1 (100%)', 1];
    const no: [string, number] = ['0/1 (0%)', 1];
    const entries = [
      ...session('morning', ['1/10 (10%)', 10], yes, yes),
      ...session('noon', yes, yes, no, no),
    ];
    const workflow = { measure: 'Prompt', isPromptingWorkflowConfigured: true };
    // Morning weighs each percentage by its trials: (10 × 10 + 100 + 100) / 12 = 25. Noon gives
    // 200 / 4 = 50, and the day is the mean of the two sessions, not of the six entries.
    expect(scoresOf(entries, { ...workflow, minTrials: 4 })).toEqual([37.5]);
    // The minimum applies to the trials of a session together: morning has 12 and stays, noon has
    // 4 and drops out, which leaves 25.
    expect(scoresOf(entries, { ...workflow, minTrials: 5 })).toEqual([25]);
  });

  it('bring rates to the unit of the axis', () => {
    const entries = [
      { day: 1, score: '12/hr' },
      { day: 2, score: '0.5/min' },
    ];
    expect(scoresOf(entries, { measure: 'Rate', ratePeriod: 1 })).toEqual([12, 30]);
    // Null still means per minute, so 12 an hour becomes 12 / 60 = 0.2. Just an undefined period
    // leaves rates unconverted.
    expect(scoresOf(entries, { measure: 'Rate', ratePeriod: null })).toEqual([0.2, 0.5]);
  });

  it('show how a rate falls also where there is less than one event in a minute', () => {
    const falling = ['0.14/min', '0.07/min', '0/min'].map((score, day) => ({ day: day + 1, score }));
    const { scoredPoints, yTicks } = layoutOf(falling, { measure: 'Rate', ratePeriod: 0 });
    // Rates keep two decimals. Rounded to tenths like other scores, 0.07 would be drawn as 0.1,
    // the same as 0.14.
    expect(scoredPoints.map(({ score }) => score)).toEqual([0.14, 0.07, 0]);
    // The step is 0.05, as 5 × 0.02 = 0.1 lies below 0.14. Labels lose one trailing zero at most,
    // hence "0.0" at the bottom.
    expect(yTicks.map((tick) => formatChartTickLabel(tick, 'Rate', false))).toEqual([
      '0.25',
      '0.2',
      '0.15',
      '0.1',
      '0.05',
      '0.0',
    ]);
  });

  it('leave out what is not final, excluded, or has too few trials', () => {
    const entries: SampleEntry[] = [
      { day: 1, score: '1' },
      { day: 2, score: '2', isComplete: false },
      { day: 3, score: '3', isExcludedFromAnalysis: true },
      { day: 4, score: null, type: 'note' },
      // From before it was counted.
      { day: 5, score: '3/4 (75%)' },
    ];
    // A count could be read from "3/4 (75%)" as its leading 3, so parsing alone would not refuse
    // day 5: the unit of the entry's type has to be compared too.
    expect(scoresOf(entries)).toEqual([1]);
    const prompted: SampleEntry[] = [{ day: 1, type: 'prompt', score: '3/3 (100%)', totalTrials: 3 }];
    const rules = { measure: 'Prompt', minTrials: 5 };
    // The minimum of trials holds only where a prompting workflow is configured; the same entry is
    // drawn without one.
    expect(scoresOf(prompted, { ...rules, isPromptingWorkflowConfigured: true })).toEqual([]);
    expect(scoresOf(prompted, rules)).toEqual([100]);
  });

  it('stand half a day from either end of the canvas', () => {
    const days = Array.from({ length: 120 }, (_, index) => ({ day: index + 1, score: '4' }));
    // The range shows 90 days in 300 pixels, so 120 days make the canvas 400 pixels wide and the
    // margins at both ends can be measured.
    const { scoredPoints, canvasWidth } = layoutOf(days, { rangeIdx: 3 });
    const halfDay = 0.5 * (300 / 90);
    expect(scoredPoints[0]?.cx).toBeCloseTo(halfDay, 3);
    expect(canvasWidth - (scoredPoints.at(-1)?.cx ?? 0)).toBeCloseTo(halfDay, 3);
  });

  it('stand a quarter of the way across when there is only one', () => {
    // A single day spans next to nothing, so the view covers two days. The point lies half a day
    // from the canvas start: 0.5 / 2 × 300 = 75.
    const layout = layoutOf([{ day: 5, score: '4' }], { rangeIdx: ALL });
    expect(layout.canvasWidth).toBe(300);
    expect(layout.scoredPoints[0]?.cx).toBeCloseTo(75, 3);
  });

  it('put an entry without a date at the newest day, and draw nothing when no day is known', () => {
    const undated = { day: null, score: '9' };
    // The undated entry shares the position of day 2 but not its value: 9 and 2 remain two points
    // instead of adding up to 11.
    expect(scoresOf([undated, { day: 1, score: '1' }, { day: 2, score: '2' }])).toEqual([1, 9, 2]);
    expect(layoutOf([undated])).toMatchObject({ scoredPoints: [], changeMarkers: [] });
  });
});

describe('the range of a report', () => {
  it.each([
    ['2024-03-01', '2024-03-03', 8],
    ['2024-03-01', '2024-03-07', 7],
    ['2024-03-01', '2024-03-30', 30],
  ])('from %s to %s shows %i days from its left edge', (start, end, days) => {
    // Three days are fewer than seven, so the start moves to seven days before the last midnight;
    // with the last day included whole that makes 8. The scroll position skips the half day of
    // margin before the start.
    const layout = layoutOf([{ day: 2, score: '1' }], { reportRange: reportRangeOf(start, end) });
    expect(layout.visibleSpanMs / 86_400_000).toBe(days);
    expect(layout.initialScrollX).toBeCloseTo(0.5 * (300 / days), 3);
  });

  it('opens with the data of its last day in sight, however long it is', () => {
    const reportRange = reportRangeOf('2023-04-01', '2024-03-30');
    // The range has 365 days, so the last one begins 364 × 300 / 365 ≈ 299.2 pixels from the left
    // edge, just inside the view.
    const { scoredPoints, initialScrollX } = layoutOf([{ day: 30, score: '1' }], { reportRange });
    expect((scoredPoints[0]?.cx ?? 0) - (initialScrollX ?? 0)).toBeLessThan(300);
  });
});

describe('the markers', () => {
  const change = (day: number, type: SampleEntry['type'], label: string, hour = 0): SampleEntry => ({
    day,
    hour,
    type,
    changeLabel: label,
  });

  it('need data beside them', () => {
    expect(markersOf([change(1, 'phaseChange', 'Active')])).toEqual([]);
  });

  it('pin the phase in which the chart begins, and leave out other changes from long before', () => {
    const entries = [
      change(-90, 'phaseChange', 'Baseline'),
      change(-80, 'phaseChange', 'In progress'),
      change(-70, 'conditionChange', 'New room'),
      change(-5, 'conditionChange', 'New table'),
      { day: 1, score: '4' },
      change(3, 'promptChange', 'Gesture'),
    ];
    // Of the two old phases the later one is kept, under the type `pinnedPhase`, since it still
    // holds when the data begin.
    expect(markersOf(entries)).toEqual([
      'pinnedPhase In progress',
      'conditionChange New table',
      'promptChange Gesture',
    ]);
  });

  it('push their labels apart', () => {
    const sameDay: SampleEntry[] = [
      { day: 1, score: '4' },
      change(3, 'promptChange', 'Gesture'),
      change(3, 'promptChange', 'Independent', 1),
    ];
    const offsets = (entries: readonly SampleEntry[]) =>
      layoutOf(entries).changeMarkers.map(({ labelOffsetX = 0, labelY }) => [labelOffsetX, labelY]);
    // Labels of prompt changes on one day move sideways, while those of phases below go down a row
    // of 12 pixels each.
    expect(offsets(sameDay)).toEqual([
      [0, undefined],
      [14, undefined],
    ]);
    const phases: SampleEntry[] = [
      { day: 1, score: '4' },
      change(3, 'phaseChange', 'Active'),
      change(3, 'phaseChange', 'Mastered', 1),
    ];
    expect(offsets(phases)).toEqual([
      [0, 12],
      [0, 24],
    ]);
    // With a prompt change on the same day, the second marker moves 24 pixels sideways as well and
    // keeps its row.
    expect(offsets([...phases, change(3, 'promptChange', 'Gesture', 2)])[1]).toEqual([24, 24]);
    // Also far from the others.
    const [, , next] = offsets([...phases, change(20, 'phaseChange', 'Maintenance')]);
    expect(next).toEqual([0, 36]);
  });

  it('of a report name a phase before its line where the view ends soon after', () => {
    const entries = [
      { day: 1, score: '4' },
      change(9, 'phaseChange', 'Maintenance'),
      change(14, 'phaseChange', 'Mastered'),
    ];
    const sides = (input: Partial<ScoreChartLayoutInput>) =>
      layoutOf(entries, input).changeMarkers.map(({ isLabelBefore = false }) => isLabelBefore);
    // Fourteen days in 300 pixels are about 21 each. Day 14 has just that much left to its right,
    // day 9 about 129, so only the later label changes sides.
    const reportRange = reportRangeOf('2024-03-01', '2024-03-14');
    expect(sides({ reportRange })).toEqual([false, true]);
    // Elsewhere the canvas grows, and the chart opens at its end.
    expect(sides({})).toEqual([false, false]);
  });

  it.each([
    ['a long phase label', [change(30, 'phaseChange', 'A phase with quite a long name that reaches far')]],
    [
      'the second label of a day',
      [change(30, 'promptChange', 'Gesture'), change(30, 'promptChange', 'Independent', 1)],
    ],
  ])('give %s room beyond the last day', (_case, changes) => {
    const entries = [{ day: 1, score: '4' }, ...changes];
    // The same entries as a task analysis give the base width, as its labels don't widen the
    // canvas. The difference is therefore the room made for labels.
    expect(layoutOf(entries).canvasWidth).toBeGreaterThan(
      layoutOf(entries, { isTaskAnalysis: true }).canvasWidth,
    );
  });

  it('put the pills of a task analysis in rows without overlaps, inside the canvas', () => {
    const marker = { type: 'stepChange', color: '', isAuto: false } as const;
    const pills = layoutMarkerPills(
      [
        { ...marker, cx: 0, label: 'Steps 1–2' },
        { ...marker, cx: 20, label: 'Steps 1–3' },
        { ...marker, cx: 299, label: 'Steps 1–4' },
      ],
      300,
    );
    // Nine characters make a pill of 50 + 12 = 62 pixels. The first two are both pushed to the
    // left edge and collide, so the second goes down a row of 16; the third is held at 300 - 62 =
    // 238 and fits into the first row again.
    expect(pills.map(({ left, y }) => [left, y])).toEqual([
      [0, 1],
      [0, 17],
      [238, 1],
    ]);
  });
});
