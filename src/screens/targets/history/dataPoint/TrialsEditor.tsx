// The trials of a task analysis while they are entered by hand, the newest first.
import { View } from 'react-native';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { announceForAccessibility } from '../../../../components/page/announceForAccessibility';
import { generateId } from '../../../../ground/ids/ids';
import { spacing } from '../../../../ground/theme/themeTokens';
import { type TaStepResult, taTrialStatusFromSteps } from '../../../../services/observations/scores';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../../../services/observations/TaskAnalysisTrial';
import { TaskAnalysisTrialCard } from '../../../observations/taskAnalysis/TaskAnalysisTrialCard';
import { MethodLine } from './MethodLine';

/**
 * The editor holds no trials itself. Each answer, addition or removal passes a whole new list to
 * onChange, and the caller must hand it back as trials for it to show.
 */
export interface TrialsEditorProps {
  readonly target: TargetListItem;
  readonly trials: readonly TaskAnalysisTrial[];
  readonly onChange: (trials: readonly TaskAnalysisTrial[]) => void;
}

export function TrialsEditor({ target, trials, onChange }: TrialsEditorProps) {
  // Copies just the trial and the step that are meant and leaves the given objects unchanged.
  // Other trials keep their identity.
  const answer = (trialId: string, stepNumber: number, result: TaStepResult) =>
    onChange(
      trials.map((trial) => {
        if (trial.id !== trialId) return trial;
        const steps = trial.steps.map((step) =>
          step.stepNumber === stepNumber ? { ...step, result } : step,
        );
        // The status depends on the steps, so it is worked out from the new ones together with the
        // former status. It is spread last to replace what the copied trial holds.
        return { ...trial, steps, ...taTrialStatusFromSteps(steps, trial.status) };
      }),
    );
  return (
    <View style={{ gap: spacing.smd, padding: spacing.md }}>
      <MethodLine target={target} />
      <SmallButton
        label="Add trial"
        onPress={() => {
          // Added at the end, although the list is drawn in reverse and shows it on top. With two
          // trials present, the count of 2 gives the new one number 3.
          onChange([...trials, newTrial(target, trials.length)]);
          // Here trials is still the list from before the addition, hence the plus one.
          announceForAccessibility(`Trial ${trials.length + 1}`);
        }}
      />
      {trials.toReversed().map((trial) => (
        <TaskAnalysisTrialCard
          key={trial.id}
          trial={trial}
          isExpanded
          isEditMode
          isLiveMode={false}
          allSteps={target.taAllSteps}
          onRemoveTrial={(id) => onChange(trials.filter((other) => other.id !== id))}
          onSetEditStepResult={answer}
        />
      ))}
    </View>
  );
}

/**
 * Makes a trial with one unattempted step for each of the target's taskAnalysisSteps, or with no
 * steps if the target has none. Its observationId holds the id of the target.
 */
function newTrial({ id, taskAnalysisSteps = [] }: TargetListItem, count: number): TaskAnalysisTrial {
  return {
    id: generateId(),
    observationId: id,
    trialNumber: count + 1,
    status: 'empty',
    timestamp: new Date().toISOString(),
    steps: taskAnalysisSteps.map((step) => ({
      id: generateId(),
      goalTargetId: step.id,
      stepNumber: step.stepNumber,
      description: step.description,
      result: 'notAttempted',
    })),
  };
}
