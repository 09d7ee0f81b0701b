// A trial whose answers are being corrected after the session.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TaskAnalysisStepAnswer } from '../../../services/observations/TaskAnalysisTrial';
import { isStepNotCoveredByProbeStop } from '../../../services/observations/taskAnalysisSteps';
import { RemoveCircleButton } from '../RemoveCircleButton';
import { DoneWithHelpStepRow } from './DoneWithHelpStepRow';
import { StepRow } from './StepRow';
import { ANSWER_COLORS, stepPromptLevel, stepResultDisplay } from './stepAnswers';
import { type TaskAnalysisTrialCardProps, trialRows } from './trialRows';

/**
 * The buttons stand in this order. The literal types let a choice index ANSWER_COLORS.
 * 'probeStopped' and 'notAttempted' are left out, so a step with one of those results shows no
 * button as selected.
 */
const CHOICES = ['independent', 'notCompleted', 'na'] as const;

/**
 * Lists the trial's rows with a remove button on top. Nothing is changed here: each press goes to
 * a callback from the props, and both callbacks are optional, so a press without one does nothing.
 */
export function EditedTrial(props: TaskAnalysisTrialCardProps) {
  const { trial, promptLevels, onRemoveTrial } = props;
  const rows = trialRows(props);
  return (
    <>
      <View style={styles.header}>
        <RemoveCircleButton
          accessibilityLabel={`Remove trial ${trial.trialNumber}`}
          onPress={() => onRemoveTrial?.(trial.id)}
        />
        <Text
          style={[typography.headline, { color: usePalette().text }]}
        >{`Trial ${trial.trialNumber}`}</Text>
      </View>
      {rows.map(({ step, answer }, index) => {
        // Counted over all rows, those done with help included, so that only the bottom row goes
        // without a separator.
        const isLast = index === rows.length - 1;
        // A row without an answer is a step that isn't taught. It has no result to correct, so it
        // gets no choices.
        if (!answer) return <DoneWithHelpStepRow key={step.id} step={step} isLast={isLast} />;
        // The level's name is added to the text only when one is found: step 2 reads "2. Rinse",
        // or "2. Rinse · Model" with a level named Model.
        const level = stepPromptLevel(answer, promptLevels);
        return (
          <StepRow
            key={step.id}
            text={`${step.stepNumber}. ${step.description}${level ? ` · ${level.name}` : ''}`}
            numberOfLines={2}
            isLast={isLast}
          >
            <StepChoices {...props} step={answer} />
          </StepRow>
        );
      })}
    </>
  );
}

type StepProps = TaskAnalysisTrialCardProps & { readonly step: TaskAnalysisStepAnswer };

/**
 * Gives a step its three choices, or a plain note while a stopped probe still covers it. The whole
 * trial is needed for that, because the other steps decide it.
 */
function StepChoices({ trial, step, onSetEditStepResult }: StepProps) {
  const palette = usePalette();
  const { stepNumber, result } = step;
  // With step 1 'notCompleted' and step 2 'probeStopped', step 2 shows only the note. Once step 1
  // is corrected to 'independent', step 2 keeps its result but is no longer covered, and its
  // buttons appear.
  if (result === 'probeStopped' && !isStepNotCoveredByProbeStop(trial.steps, step)) {
    return (
      <Text
        role="img"
        accessibilityLabel={`Step ${stepNumber} Probe stopped`}
        style={[typography.callout, { color: palette.errorTextStrong }]}
      >
        Probe stopped
      </Text>
    );
  }
  return (
    <View style={styles.choices}>
      {CHOICES.map((choice) => {
        // Pressing the selected choice takes the answer back: Yes on a step that is 'independent'
        // sends 'notAttempted', while No on the same step sends 'notCompleted'.
        const isSelected = result === choice;
        const { text } = stepResultDisplay(choice);
        const backgroundColor = isSelected ? palette[ANSWER_COLORS[choice]] : palette.controlFill;
        return (
          <Touchable
            key={choice}
            accessibilityRole="button"
            accessibilityLabel={`Step ${stepNumber} ${text}`}
            accessibilityState={{ selected: isSelected }}
            onPress={() => onSetEditStepResult?.(trial.id, stepNumber, isSelected ? 'notAttempted' : choice)}
            style={[styles.choice, { backgroundColor }]}
          >
            <Text style={[styles.choiceLabel, { color: isSelected ? palette.surface : palette.text }]}>
              {text}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
  choices: { flexDirection: 'row', gap: spacing.xs, flexShrink: 0 },
  choice: {
    minWidth: 48,
    minHeight: 36,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.sm,
    borderRadius: 10,
  },
  choiceLabel: { ...typography.callout, fontWeight: '700' },
});
