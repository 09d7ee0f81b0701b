// What the observation tab shows of a task analysis: how far its trials are, how they are scored, and each of them.
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { announceForAccessibility } from '../../../components/page/announceForAccessibility';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { countStepResults } from '../../../services/observations/scores';
import type { CollectionPromptLevel, TargetListItem } from '../../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../../services/observations/TaskAnalysisTrial';
import { hasBegun } from '../../../services/observations/taskAnalysisSteps';
import { percentScore } from '../../../shared/measures/entries';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { CollectionView } from '../frame/collectionView';
import { taskAnalysisMethodLine } from '../rules/taskAnalysisMethodLine';
import { FloatingScoreBadge } from '../score/FloatingScoreBadge';
import { NoDataCard } from '../score/NoDataCard';
import { scoreTone } from '../score/scoreTone';
import { TrialProgressBar } from '../score/TrialProgressBar';
import { TaskAnalysisTrialCard } from './TaskAnalysisTrialCard';
import { TrialPreview } from './TrialPreview';
import {
  activeLevelForAnswers,
  isBaselineTarget,
  isTaPrompting,
  scoreHelpText,
  trialProgress,
  withinTrialLevels,
} from './taskAnalysisRules';
import { lastAnswerOf } from './trialSummary';
import { useAnswerFocus } from './useAnswerFocus';
import type { TaskAnalysisTrials } from './useTaskAnalysisTrials';

/**
 * The open trials are handed through untouched: the cards read from them which are expanded, and
 * send toggling and undoing back there.
 */
interface SectionProps {
  readonly view: CollectionView;
  readonly target: TargetListItem;
  readonly open: TaskAnalysisTrials;
}

/**
 * Decides which parts are shown. The trials come from the store, the mode from the view; progress,
 * score and cards all work on the same filtered list, so they can't disagree about which trials
 * there are.
 */
export function TaskAnalysisSection(props: SectionProps) {
  const { view, target } = props;
  const started = useDataCollectionStore((state) => state.currentTrials);
  // Outside the default mode, trials that have not begun are dropped. They would otherwise show as
  // cards without answers and be counted by trialProgress.
  const trials = view.cardMode === 'default' ? started : started.filter(hasBegun);
  const { completed, expected, isExpectedReached, isMinimumMet } = trialProgress(target, trials);
  const { cardMode, isLiveMode, disabledReason } = view;
  const isUnstarted = disabledReason === 'session_not_started';
  // Bar and badge take turns in live mode: the bar stands until the expected number is reached,
  // then the score replaces it. With nothing expected there is no bar.
  const showsProgress = (isLiveMode || isUnstarted) && expected > 0 && !isExpectedReached;
  // After the session the score is shown even if fewer trials were run than expected. The trial
  // count is checked below, so no badge is drawn over an empty list.
  const showsScore = cardMode === 'post_session_data' || (isLiveMode && isExpectedReached);
  // Before the start the cards are hidden in any case. For a future session they are hidden only
  // as long as there are no trials.
  const isHidden = isUnstarted || (disabledReason === 'session_future' && trials.length === 0);
  return (
    <>
      {showsProgress ? (
        <TrialProgressBar
          current={completed}
          expected={expected}
          minimum={target.minTrials}
          isMinimumTrialsMet={isMinimumMet}
        />
      ) : null}
      {showsScore && trials.length > 0 ? (
        <SessionScore target={target} trials={trials} isMinimumMet={isMinimumMet} />
      ) : null}
      {cardMode === 'post_session_no_data' ? <NoDataCard /> : null}
      {isHidden ? null : <Trials {...props} trials={trials} />}
    </>
  );
}

interface SessionScoreProps {
  readonly target: TargetListItem;
  readonly trials: readonly TaskAnalysisTrial[];
  readonly isMinimumMet: boolean;
}

/**
 * Pools the steps of all trials instead of averaging the trials' percentages. A trial with 4
 * correct of 5 and one with 1 of 1 give 5 of 6, about 83%, where the average would be 90%.
 */
function SessionScore({ target, trials, isMinimumMet }: SessionScoreProps) {
  // Also those that were broken off: their answers stand below.
  const { correct, scored, na } = countStepResults(trials.flatMap(({ steps }) => steps));
  const score = percentScore(correct, scored);
  return (
    <FloatingScoreBadge
      scorePercent={score}
      correctSteps={correct}
      totalSteps={scored}
      naSteps={na}
      stepNoun="steps"
      totalLabel="Scored steps"
      helpText={scoreHelpText(target)}
      isMinTrialsMet={isMinimumMet}
      scoreTone={scoreTone(score, target.minimumScore)}
    />
  );
}

/**
 * Lists the cards, or a preview while there are none. Answers go from a card through the step
 * handlers to the store, which then redraws the list.
 */
function Trials({ view, target, trials, open }: SectionProps & { readonly trials: TaskAnalysisTrial[] }) {
  const { id: targetId, taskAnalysisSteps = [], taAllSteps } = target;
  const isLoading = useDataCollectionStore((state) => state.isTargetDetailLoading);
  // True for 'pending' and for 'failed' alike, so the cards keep waiting after a failed load until
  // a retry brings the settings.
  const isWaiting = useDataCollectionStore((state) => state.taSettings !== 'ready');
  const focus = useAnswerFocus();
  const handlers = useStepHandlers(target, focus.answered);
  // Looked up over all trials and given to every card alike, so a card can tell whether the latest
  // answer of the whole list is one of its own.
  const lastStepId = lastAnswerOf(trials)?.step.id;
  // The preview waits until loading is over; trials that are still on their way would otherwise be
  // preceded by it. Its key is the target's id, so another target starts with a fresh preview and
  // none of the former one's state.
  const isPreviewed =
    trials.length === 0 && !isLoading && taskAnalysisSteps.length > 0 && view.cardMode === 'default';
  return (
    <View ref={focus.ref} style={styles.section}>
      {taskAnalysisSteps.length === 0 && view.cardMode !== 'post_session_no_data' ? <NoSteps /> : null}
      <ScoringSettings target={target} />
      {trials.map((trial) => (
        <TaskAnalysisTrialCard
          key={trial.id}
          trial={trial}
          isExpanded={open.expandedIds.has(trial.id)}
          isEditMode={false}
          isLiveMode={view.isLiveMode}
          sdInstructions={target.sdInstructions}
          isWaiting={isWaiting}
          globalLastStepId={lastStepId}
          anyOrder={target.taAnyOrder}
          allSteps={taAllSteps}
          promptLevels={withinTrialLevels(target)}
          masteryScore={target.minimumScore}
          onToggle={open.toggle}
          onStepUndo={open.undoStep}
          {...handlers}
        />
      ))}
      {isPreviewed ? <TrialPreview key={targetId} target={target} /> : null}
    </View>
  );
}

/**
 * Turns the four kinds of answer into one store call, for all cards of the target. The trial and
 * the step arrive as arguments, which is why one set of handlers serves every card.
 */
function useStepHandlers(target: TargetListItem, onAnswer: () => void) {
  // The order matters. onAnswer comes first, while the store still holds the trial as it was
  // before the answer. The trial is looked up only after the store call, because that answer may
  // have completed it; a trial read earlier would still have its old status.
  const answer = (trialId: string, stepNumber: number, value: boolean | 'na', levelId?: string | null) => {
    onAnswer();
    useDataCollectionStore.getState().collectTaskAnalysisStep(target.id, trialId, stepNumber, value, levelId);
    const trial = useDataCollectionStore.getState().currentTrials.find(({ id }) => id === trialId);
    // Announced only when the answer leaves the trial completed. If the trial is no longer in the
    // list, nothing is said.
    if (trial?.status === 'completed') announceForAccessibility(`Recorded: Trial ${trial.trialNumber}`);
  };
  // Yes and No carry the level that activeLevelForAnswers finds for the target, N/A carries none.
  // A prompt carries its own level's id, and its value is isIndependent: an answer at any level
  // that isn't independent is recorded as false.
  return {
    onStepYes: useEventCallback((trialId: string, stepNumber: number) =>
      answer(trialId, stepNumber, true, activeLevelForAnswers(target)),
    ),
    onStepNo: useEventCallback((trialId: string, stepNumber: number) =>
      answer(trialId, stepNumber, false, activeLevelForAnswers(target)),
    ),
    onStepNa: useEventCallback((trialId: string, stepNumber: number) => answer(trialId, stepNumber, 'na')),
    onStepPrompt: useEventCallback((trialId: string, stepNumber: number, level: CollectionPromptLevel) =>
      answer(trialId, stepNumber, level.isIndependent, level.id),
    ),
  };
}

function NoSteps() {
  const palette = usePalette();
  return (
    <View>
      <Text style={[typography.headline, { color: palette.text }]}>No steps configured for this target.</Text>
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>
        Steps must be configured in the care plan.
      </Text>
    </View>
  );
}

/** Answers are taken once the settings are there. */
function ScoringSettings({ target }: { readonly target: TargetListItem }) {
  // Stands above the cards in every state: a retry after a failure, a note while loading, and the
  // method line once the settings are ready.
  const settings = useDataCollectionStore((state) => state.taSettings);
  const palette = usePalette();
  const style = [typography.footnote, { color: palette.textSecondary }];
  // Retry only asks the store to load again. The text changes when the store moves taSettings on.
  if (settings === 'failed') {
    return (
      <View style={styles.failure}>
        <Text style={[style, { color: palette.errorTextStrong }]}>
          Couldn't load this target's scoring settings.
        </Text>
        <SmallButton
          label="Retry"
          accessibilityLabel="Retry loading scoring settings"
          onPress={() => useDataCollectionStore.getState().refreshTaScoringSettings()}
        />
      </View>
    );
  }
  if (settings === 'pending') return <Text style={style}>Loading scoring settings...</Text>;

  // Without a list of all steps the taught ones stand in for it, so the method line compares two
  // equal lists. Defaults are filled in from left to right: taskAnalysisSteps must come before
  // taAllSteps.
  const { taskAnalysisSteps = [], taAllSteps = taskAnalysisSteps, activePromptLevelName } = target;
  const isBaseline = isBaselineTarget(target);
  const isPrompting = isTaPrompting(target);
  // Needs all four: prompting, one prompt kept across sessions, no baseline, and a level name. The
  // result may be a string or undefined, so it is used only as a condition and never drawn itself.
  const showsActivePrompt =
    isPrompting && target.isPromptAcrossSessions && !isBaseline && activePromptLevelName;
  return (
    <>
      {taAllSteps.length > 0 ? (
        <Text testID="ta-method-line" style={style}>
          {taskAnalysisMethodLine(
            target.taChaining,
            isBaseline,
            target.taStopAtFirstIncorrect === true,
            isPrompting,
            taAllSteps.map(({ id }) => id),
            taskAnalysisSteps.map(({ id }) => id),
          )}
        </Text>
      ) : null}
      {showsActivePrompt ? (
        <Text testID="ta-active-prompt" style={style}>{`Active prompt: ${activePromptLevelName}`}</Text>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  section: { gap: spacing.smd },
  failure: { gap: spacing.sm },
});
