// The steps of an open trial. While the session runs, the step whose turn it is can be answered and the last answer taken
// back.
import { useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TaskAnalysisStepAnswer } from '../../../services/observations/TaskAnalysisTrial';
import { isAnswered } from '../../../services/observations/taskAnalysisSteps';
import { DoneWithHelpStepRow } from './DoneWithHelpStepRow';
import { StepAnswerControls } from './StepAnswerControls';
import { StepRow } from './StepRow';
import { stepPromptLevel, stepResultDisplay } from './stepAnswers';
import { type TaskAnalysisTrialCardProps, trialRows } from './trialRows';
import { activeStepIds } from './trialSummary';
import { OPEN_STEP_TEST_ID } from './useAnswerFocus';

/**
 * Compared with the measured width of the list, not of the window. A list of exactly 640 already
 * counts as wide.
 */
const WIDE_CARD = 640;

/**
 * Joins two sources for each row: trialRows says what is listed and which answer belongs to it,
 * activeStepIds says which of these answers are open. Answers and undo go out through the handlers
 * in the props, and the rows change when a new trial comes in.
 */
export function TrialSteps(props: TaskAnalysisTrialCardProps) {
  const { trial, isLiveMode, anyOrder = false } = props;
  const list = useRef<View>(null);
  // Zero counts as narrow until the first measurement; later changes of the width arrive through
  // onLayout.
  const [width, setWidth] = useState(0);
  // Before anybody sees them: prompt levels that move from a column into a row would lose the press, or the focus.
  useLayoutEffect(() => setWidth((list.current as unknown as HTMLElement | null)?.offsetWidth ?? 0), []);
  // Holds at most one id when the steps go in order, all open ones in any order, and none for an
  // incomplete trial. It knows nothing of the mode, so isLiveMode has to be checked beside it.
  const active = activeStepIds(trial, anyOrder);
  const rows = trialRows(props);
  return (
    <View ref={list} onLayout={(event) => setWidth(event.nativeEvent.layout.width)}>
      {rows.map(({ step, answer }, index) => {
        const isLast = index === rows.length - 1;
        // The trial holds no answer for this step, so there is nothing to answer, show or undo in
        // its row.
        if (!answer) return <DoneWithHelpStepRow key={step.id} step={step} isLast={isLast} />;
        const isActive = isLiveMode && active.has(answer.id);
        // In any order, the buttons of the steps below stay where the finger is.
        const keepsRoom = isLiveMode && anyOrder && active.size > 0;
        // In any order several rows can carry the test id; useAnswerFocus takes the first of them
        // in the document. The key of StepAnswer changes with isActive, so answering or undoing a
        // step mounts fresh controls instead of reusing the old ones. Once the last open step is
        // answered, active is empty and the kept room disappears from all rows together.
        return (
          <StepRow
            key={step.id}
            testID={isActive ? OPEN_STEP_TEST_ID : undefined}
            text={`${step.stepNumber}. ${step.description}`}
            isDone={isAnswered(answer)}
            isHighlighted={isActive}
            isLast={isLast}
            below={
              isActive || keepsRoom ? (
                <StepAnswer
                  key={String(isActive)}
                  {...props}
                  step={answer}
                  isWide={width >= WIDE_CARD}
                  isTaken={!isActive}
                />
              ) : null
            }
          >
            <Response {...props} step={answer} />
            <UndoButton {...props} step={answer} />
          </StepRow>
        );
      })}
    </View>
  );
}

interface StepProps extends TaskAnalysisTrialCardProps {
  readonly step: TaskAnalysisStepAnswer;
}

interface StepAnswerProps extends StepProps {
  readonly isWide: boolean;
  /** Only the room is left. */
  readonly isTaken: boolean;
}

/**
 * Two separate locks. A taken step is inert, hidden from screen readers and transparent as a
 * whole, but keeps its height. While waiting, only the controls are inert and dimmed, and the hint
 * stays readable. onPrompt remains undefined when the owner gives no onStepPrompt, so the controls
 * can tell that case apart.
 */
function StepAnswer(props: StepAnswerProps) {
  const { trial, step, isWaiting = false, isTaken, onStepPrompt } = props;
  const { stepNumber } = step;
  return (
    <View inert={isTaken} aria-hidden={isTaken} style={[styles.answer, isTaken && styles.taken]}>
      <StepHint {...props} />
      <View
        // The next step's may come up in their place (see takePressesAsMeant).
        dataSet={{ step: step.id }}
        inert={isWaiting}
        aria-disabled={isWaiting}
        style={isWaiting && styles.waiting}
      >
        <StepAnswerControls
          stepNumber={stepNumber}
          promptLevels={props.promptLevels}
          isWide={props.isWide}
          onYes={() => props.onStepYes?.(trial.id, stepNumber)}
          onNo={() => props.onStepNo?.(trial.id, stepNumber)}
          onNa={() => props.onStepNa?.(trial.id, stepNumber)}
          onPrompt={onStepPrompt && ((level) => onStepPrompt(trial.id, stepNumber, level))}
        />
      </View>
    </View>
  );
}

/** Keeps its line without a text: an earlier response is known from the second trial on. */
function StepHint({ trial, step, allSteps, sdInstructions }: StepProps) {
  const color = usePalette().textSecondary;
  // When the trial holds only part of the task, its first step may have a higher number. If it
  // holds steps 3 and 4 of 4, step 3 gets the SD; comparing with number 1 would show it nowhere.
  const isFirst = allSteps ? step.id === trial.steps[0]?.id : step.stepNumber === 1;
  // An SD of blanks only counts as none, which lets the previous response take the line.
  const sd = isFirst && sdInstructions?.trim() ? `SD: ${sdInstructions}` : null;
  const before = step.previousResult && `Previous response: ${stepResultDisplay(step.previousResult).text}`;
  // The SD wins: a first step that shows it does not show its previous response.
  return <Text style={[styles.hint, { color }]}>{sd ?? before}</Text>;
}

/**
 * Draws nothing until the step is answered. The name of a prompt level replaces Yes or No, while
 * the colour still follows the result.
 */
function Response({ step, promptLevels }: StepProps) {
  const palette = usePalette();
  if (!isAnswered(step)) return null;
  const { text, color } = stepResultDisplay(step.result);
  const level = stepPromptLevel(step, promptLevels);
  return <Text style={[styles.response, { color: palette[color] }]}>{level?.name ?? text}</Text>;
}

/**
 * Only the step that the owner names in globalLastStepId gets the button. Without that id no step
 * matches, and an incomplete trial offers no undo.
 */
function UndoButton({ trial, step, isLiveMode, globalLastStepId, onStepUndo }: StepProps) {
  const { primaryTextStrong } = usePalette();
  if (!isLiveMode || step.id !== globalLastStepId || trial.status === 'incomplete') return null;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`Undo step ${step.stepNumber}`}
      hitSlop={spacing.sm}
      onPress={() => onStepUndo?.(trial.id, step.stepNumber)}
    >
      <Icon name="arrow-undo" size={20} color={primaryTextStrong} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  answer: { gap: spacing.sm },
  taken: { opacity: 0 },
  hint: { ...typography.footnote, minHeight: typography.footnote.lineHeight },
  response: { ...typography.callout, fontWeight: '700', flexShrink: 0 },
  waiting: { opacity: 0.45 },
});
