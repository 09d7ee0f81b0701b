// The lines of single steps on a task analysis chart, and which of them the user wants to see.
import { useMemo, useState } from 'react';
import { isTaChained } from '../../config/taskAnalysis';
import type { ThemePalette } from '../../ground/theme/themeTokens';
import { buildStepSeries, newestStepSeries, type StepSeries, type TaskAnalysisGraphData } from './stepSeries';
import type { TaskAnalysisGraphControlsProps } from './TaskAnalysisGraphControls';

/**
 * Builds the candidate lines from the data, keeps the user's choices as state, and returns both
 * the lines to draw and what the controls need to change them. A chained task can show only the
 * newest step's line, any other task one line for each step that isn't hidden. Choices outlast new
 * data, because they are stored apart from it.
 */
export interface TaskAnalysisLines {
  readonly isChained: boolean;
  /** Those to draw. */
  readonly series: readonly StepSeries[];
  readonly controls: Omit<TaskAnalysisGraphControlsProps, 'palette'>;
}

const NO_SERIES: readonly StepSeries[] = [];

/** Null for any other target. */
export function useTaskAnalysisLines(
  data: TaskAnalysisGraphData | undefined,
  palette: ThemePalette,
): TaskAnalysisLines | null {
  const [showNewest, setShowNewest] = useState(false);
  const [showEach, setShowEach] = useState(false);
  const [hiddenSteps, setHiddenSteps] = useState<ReadonlySet<string>>(new Set());
  const stepSeries = useMemo(() => (data ? buildStepSeries(data, palette) : NO_SERIES), [data, palette]);
  const newest = useMemo(() => (data ? [newestStepSeries(data, palette)] : NO_SERIES), [data, palette]);
  const shownSteps = useMemo(
    () => stepSeries.filter(({ key }) => !hiddenSteps.has(key)),
    [stepSeries, hiddenSteps],
  );
  // Comes after the hooks, which React needs in the same order on every render.
  if (!data) return null;

  const isChained = isTaChained(data.chaining);
  const showOnly = (keys: readonly string[]) => {
    const shown = new Set(keys.map((key) => key.toLowerCase()));
    // Ids are compared without case, but hidden keys keep the spelling of the series, which the
    // filter and `toggleStep` match exactly. With steps A, B and C, `showOnly(['b'])` hides A and
    // C.
    setHiddenSteps(new Set(stepSeries.map(({ key }) => key).filter((key) => !shown.has(key.toLowerCase()))));
  };
  const toggleStep = (key: string) =>
    setHiddenSteps((hidden) => {
      // A copy, since React would take the same set for no change.
      const next = new Set(hidden);
      if (!next.delete(key)) next.add(key);
      return next;
    });
  const { mostMissedIds } = data;
  return {
    isChained,
    series: (isChained ? showNewest && newest : showEach && shownSteps) || NO_SERIES,
    controls: {
      isChained,
      showNewest,
      setShowNewest,
      showEach,
      setShowEach,
      stepSeries,
      hiddenSteps,
      toggleStep,
      mostMissedIds,
      showOnly,
    },
  };
}
