// The edits of a target's configuration. They lie over what is stored, so that a reload doesn't touch them.
import { useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../../components/hooks/useLeaveGuard';
import { confirmDiscardChanges } from '../../../../components/page/confirmLeavePage';
import { logger } from '../../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../../ground/platform/commandGate';
import { summarizeHistoryItems } from '../../../../queries/targets/targetHistory';
import { deleteUntaughtTarget } from '../../../../queries/targets/targets';
import type { PhaseProgressionConfig } from '../../../../services/targets/phases/phaseRules';
import type { StepRules } from '../../../../services/targets/steps/stepRules';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import { DISCARD_QUESTION, SAVE_FAILED } from '../formTexts';
import { RulesRefusedError, saveTargetConfigurationForm } from './saveTargetConfigurationForm';
import {
  changesOf,
  hasChanges,
  isClosedTarget,
  missingFields,
  NO_EDITS,
  progressionInUse,
  savingProblem,
  shownStatus,
  shownValues,
  type TargetValues,
  withoutLockedEdits,
} from './targetEdits';
import type { LoadedTarget } from './useTarget';

const log = logger.child('TargetConfigurationScreen');

export type TargetForm = ReturnType<typeof useTargetForm>;

export function useTargetForm(saved: LoadedTarget, isEditor: boolean, reload: () => Promise<void>) {
  const navigation = useNavigation<CarePlanNavigation>();
  const [entered, setEdits] = useState(NO_EDITS);
  const [isSaving, setIsSaving] = useState(false);
  const [isRemoved, setIsRemoved] = useState(false);
  const { form, historyItems } = saved;
  const { hasData, hasActiveData } = summarizeHistoryItems(historyItems);
  const edits = withoutLockedEdits(entered, saved, hasData);
  const changes = changesOf(edits, saved);
  const isDirty = hasChanges(changes);
  const askToDiscard = (discard: () => void) => confirmDiscardChanges(DISCARD_QUESTION, discard);
  useDesktopEditLock(isDirty);
  useLeaveGuard(isDirty && !isRemoved, askToDiscard);
  // Only after the render that lifts the guard.
  useEffect(() => {
    if (isRemoved) navigation.goBack();
  }, [isRemoved, navigation]);

  const progression = edits.progression ?? saved.progression;
  const values = shownValues<TargetValues>(form, edits.values, progression);
  const problem = isDirty ? savingProblem(values, changes.progression) : null;
  const isEditable = isEditor && !isClosedTarget(form);

  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    try {
      await runCarePlanCommand(() => saveTargetConfigurationForm(saved, edits));
      await reload();
      // What was typed meanwhile stays.
      setEdits((current) => (current === entered ? NO_EDITS : current));
    } catch (error) {
      log.error('Failed to save the target configuration', error);
      const reason = error instanceof RulesRefusedError ? error.message : null;
      Alert.alert('Error', reason ?? SAVE_FAILED);
      // What was written before the failure must not be written again.
      await reload();
    } finally {
      setIsSaving(false);
    }
  };
  const remove = async () => {
    try {
      await runCarePlanCommand(() => deleteUntaughtTarget(form.id));
      setIsRemoved(true);
    } catch (error) {
      log.error('Failed to delete the target', error);
      Alert.alert('Error', 'Failed to remove target. Please try again.');
      await reload();
    }
  };
  return {
    saved,
    values,
    /** Null where phases don't change by themselves. */
    progression: progressionInUse(values.formOfMeasure, progression),
    stepRules: edits.stepRules ?? saved.stepRules,
    hasData,
    hasActiveData,
    savedStatus: shownStatus(form, form),
    status: shownStatus(values, form),
    missing: missingFields(values, form.steps.length),
    problem,
    /** A target that was mastered or deactivated only changes its phase. */
    isEditable,
    canChangePhase: isEditor,
    isDirty,
    isSaving,
    canSave: isDirty && !isSaving && problem === null,
    canRemove: isEditable && !hasActiveData,
    change: (part: Partial<TargetValues>) =>
      setEdits((current) => ({ ...current, values: { ...current.values, ...part } })),
    changeProgression: (config: PhaseProgressionConfig) =>
      setEdits((current) => ({ ...current, progression: config })),
    changeStepRules: (stepRules: StepRules) => setEdits((current) => ({ ...current, stepRules })),
    save: () => void save(),
    cancel: () => askToDiscard(() => setEdits(NO_EDITS)),
    remove: () => void remove(),
  };
}
