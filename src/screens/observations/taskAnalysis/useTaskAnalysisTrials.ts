// Keeps the trials of the open task analysis going: a new one starts by itself until the expected number is reached, and
// the one in work is open. The screen holds this state, so that reading the instructions doesn't lose it.
import { useCallback, useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { animateNextLayout } from '../../../components/page/animateNextLayout';
import type { TaskAnalysisTrial } from '../../../services/observations/TaskAnalysisTrial';
import { isTaskAnalysis } from '../../../services/observations/targetRules';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { CollectionView } from '../frame/collectionView';
import { trialProgress } from './taskAnalysisRules';
import { lastAnswerOf } from './trialSummary';

export interface TaskAnalysisTrials {
  readonly expandedIds: ReadonlySet<string>;
  readonly toggle: (trialId: string) => void;
  readonly undoStep: (trialId: string, stepNumber: number) => void;
}

/** The new trial is drawn closed before it opens, so that both moves are seen. */
const EXPAND_DELAY_MS = 50;

const takesAnswers = ({ status }: TaskAnalysisTrial): boolean =>
  status === 'in-progress' || status === 'empty';

export function useTaskAnalysisTrials(
  { target, isLiveMode, isEditMode }: CollectionView,
  isUndoRequested: boolean,
  onUndoHandled: () => void,
): TaskAnalysisTrials {
  const trials = useDataCollectionStore((state) => state.currentTrials);
  const isLoading = useDataCollectionStore((state) => state.isTargetDetailLoading);
  const [expandedIds, setExpandedIds] = useState<ReadonlySet<string>>(new Set());
  const expand = useCallback((trialId: string) => setExpandedIds((ids) => new Set(ids).add(trialId)), []);

  const isFilled = useRef(false);
  const newest = trials.find(({ status }) => status === 'in-progress') ?? trials[0];
  const firstId = target ? newest?.id : undefined;
  useEffect(() => {
    if (!firstId || isFilled.current) return;
    isFilled.current = true;
    setExpandedIds(new Set([firstId]));
  }, [firstId]);

  const needsTrial =
    isLiveMode &&
    !isEditMode &&
    !isLoading &&
    isTaskAnalysis(target) &&
    Boolean(target.taskAnalysisSteps?.length) &&
    !trials.some(takesAnswers) &&
    !trialProgress(target, trials).isExpectedReached;
  const targetId = target?.id;
  useEffect(() => {
    if (!needsTrial || !targetId) return;
    const { currentTrials, startNewTrial } = useDataCollectionStore.getState();
    // Another tab may show the same target, and have begun the trial a moment ago.
    if (!currentTrials.some(takesAnswers)) {
      animateNextLayout();
      startNewTrial(targetId);
    }
    setTimeout(() => {
      const [started] = useDataCollectionStore.getState().currentTrials;
      if (started) expand(started.id);
    }, EXPAND_DELAY_MS);
  }, [needsTrial, targetId, expand]);

  const undoStep = useEventCallback((trialId: string, stepNumber: number) => {
    if (!targetId) return;
    expand(trialId);
    useDataCollectionStore.getState().undoTaskAnalysisStep(targetId, trialId, stepNumber);
  });

  const isUndoDue = isUndoRequested && isLiveMode && !isLoading && target !== null;
  const undoLast = useEventCallback(() => {
    onUndoHandled();
    const last = lastAnswerOf(trials);
    if (last) undoStep(last.trialId, last.step.stepNumber);
  });
  useEffect(() => {
    if (isUndoDue) undoLast();
  }, [isUndoDue, undoLast]);

  return {
    expandedIds,
    undoStep,
    toggle: useEventCallback((trialId: string) => {
      animateNextLayout();
      const ids = new Set(expandedIds);
      if (!ids.delete(trialId)) ids.add(trialId);
      setExpandedIds(ids);
    }),
  };
}
