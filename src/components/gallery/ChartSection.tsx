/*
 * Shows the score chart with trial data, with a task analysis and without data. The histories are
 * made up once, when the module loads, from a formula and a few change entries, with dates counted
 * back from that moment. The task analysis is then derived from its history, so both speak of the
 * same observations. Each chart on the page keeps its own chosen range.
 */
import { subDays } from 'date-fns';
import { useState } from 'react';
import { TA_CHAINING_TOTAL_TASK } from '../../config/taskAnalysis';
import { BLANK_HISTORY_ITEM, type HistoryItem } from '../../queries/targets/historyItem';
import { INITIAL_CHART_RANGE_INDEX, SCORE_CHART_EMPTY_MESSAGE } from '../charts/chartConstants';
import type { TaskAnalysisGraphData } from '../charts/stepSeries';
import { TargetScoreChart, type TargetScoreChartProps } from '../charts/TargetScoreChart';
import { usePalette } from '../hooks/usePalette';
import { GallerySection, Sample } from './GallerySection';

const STEPS = ['Turn on the tap', 'Wet the hands', 'Use soap', 'Rinse and dry'];

export function ChartSection() {
  return (
    <GallerySection title="Charts">
      <Sample name="TargetScoreChart" width={560}>
        <SampleChart historyItems={TRIALS} formOfMeasure="DTT" masteryPercent={80} />
      </Sample>
      <Sample name="TargetScoreChart of a task analysis" width={560}>
        <SampleChart historyItems={STEP_TRIALS} formOfMeasure="TaskAnalysis" taGraph={TASK_ANALYSIS} />
      </Sample>
      <Sample name="TargetScoreChart without data" width={360}>
        <SampleChart historyItems={[]} noDataMessage={SCORE_CHART_EMPTY_MESSAGE} />
      </Sample>
    </GallerySection>
  );
}

function SampleChart(props: Omit<TargetScoreChartProps, 'rangeIdx' | 'onRangeChange' | 'theme'>) {
  const palette = usePalette();
  // The chart leaves its range to its owner. With the state in this wrapper, changing one sample
  // does not move the others.
  const [rangeIdx, setRangeIdx] = useState(INITIAL_CHART_RANGE_INDEX);
  return <TargetScoreChart {...props} rangeIdx={rangeIdx} onRangeChange={setRangeIdx} theme={palette} />;
}

/**
 * The id joins type and day, so two entries of one type need different days. The given fields come
 * last and win over the blank item and the defaults.
 */
const entry = (daysAgo: number, fields: Partial<HistoryItem> & Pick<HistoryItem, 'type'>): HistoryItem => ({
  ...BLANK_HISTORY_ITEM,
  id: `${fields.type} ${daysAgo}`,
  date: subDays(new Date(), daysAgo).toISOString(),
  ...fields,
});

/** Newest first: data every third day, the changes among them. */
function sampleHistory(type: HistoryItem['type'], changes: readonly HistoryItem[]): HistoryItem[] {
  // Entries lie 1, 4, 7 and so on up to 118 days back. The changes at 12, 20 and 90 days fall
  // between them.
  const data = Array.from({ length: 40 }, (_, index) => {
    // Falls towards the past, with a sine for some unrest: index 0 gives 9, shown as "9/10 (90%)",
    // and index 39 gives 4. The result stays between 2 and 10, so it never exceeds the 10 trials.
    const correct = Math.round(3 + 6 * (1 - index / 40) + Math.sin(index * 2));
    return entry(index * 3 + 1, { type, scoreDisplay: `${correct}/10 (${correct * 10}%)` });
  });
  // ISO texts in UTC sort by time as plain text. An entry without a date counts as empty and comes
  // last.
  return [...data, ...changes].toSorted((first, second) =>
    (second.date ?? '').localeCompare(first.date ?? ''),
  );
}

const CHANGES = [
  entry(12, { type: 'phaseChange', changeLabel: 'Maintenance', isAutoChange: true }),
  entry(20, { type: 'conditionChange', changeLabel: 'In the kitchen' }),
  entry(90, { type: 'phaseChange', changeLabel: 'In progress' }),
];
const TRIALS = sampleHistory('dtt', [
  ...CHANGES,
  entry(20, { type: 'promptChange', changeLabel: 'Gesture' }),
]);
const STEP_TRIALS = sampleHistory('taskAnalysis', CHANGES);
/**
 * The step ids must agree in three places: the steps, the most missed ones and the keys of each
 * session's map. Here "step-2" is "Use soap", whose stepNumber is 3. Changes are filtered out
 * first, as they are no sessions. The correct counts run from 0 to 3 of 4: session 1 has 3 at
 * step-2 and 0 at step-3.
 */
const TASK_ANALYSIS: TaskAnalysisGraphData = {
  chaining: TA_CHAINING_TOTAL_TASK,
  steps: STEPS.map((description, index) => ({ id: `step-${index}`, stepNumber: index + 1, description })),
  mostMissedIds: ['step-2'],
  sessions: STEP_TRIALS.filter(({ type }) => type === 'taskAnalysis').map(({ id, date }, session) => ({
    observationId: id,
    observedDate: date,
    isBaseline: false,
    na: 0,
    steps: new Map(STEPS.map((_, step) => [`step-${step}`, { correct: (session + step) % 4, scored: 4 }])),
  })),
};
