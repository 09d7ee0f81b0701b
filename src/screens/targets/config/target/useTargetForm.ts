// The edits of a target's configuration. They lie over what is stored, so that a reload doesn't touch them.
import { useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../../components/hooks/useLeaveGuard';
import { confirmDiscardChanges } from '../../../../components/page/confirmLeavePage';
import { logger } from '../../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../../ground/platform/commandGate';
import { deleteUntaughtTarget } from '../../../../queries/targets/targets';
import { refuseUnseenData } from '../../../../services/targets/refuseUnseenData';
import { editsSince, type FormEdits, NO_FORM_EDITS } from '../../../../shared/edits/formEdits';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import { DISCARD_QUESTION, reasonOfFailure } from '../formTexts';
import { saveTargetConfigurationForm } from './saveTargetConfigurationForm';
import {
  changesOf,
  hasChanges,
  isClosedTarget,
  missingFields,
  progressionInUse,
  savingProblem,
  shownStatus,
  shownValues,
  type TargetFields,
  type TargetValues,
  targetEditsOver,
  withoutLockedEdits,
  withTargetEdit,
} from './targetEdits';
import type { LoadedTarget } from './useTarget';

const log = logger.child('TargetConfigurationScreen');

/**
 * Taken from what the hook returns, so a value added there reaches useTargetMenu without a second
 * declaration to keep in step.
 */
export type TargetForm = ReturnType<typeof useTargetForm>;

/**
 * Each render derives the form anew: the raw edits in `entered` are laid over `saved`, stripped of
 * locked ones and compared with what is stored. The dirty flag, the problem and `canSave` follow
 * from that comparison. After a reload the same edits are thus judged against the new values.
 */
export function useTargetForm(saved: LoadedTarget, isEditor: boolean, reload: () => Promise<void>) {
  const navigation = useNavigation<CarePlanNavigation>();
  const [entered, setEntered] = useState<FormEdits<TargetFields>>(NO_FORM_EDITS);
  const [isSaving, setIsSaving] = useState(false);
  const [isRemoved, setIsRemoved] = useState(false);
  const { form } = saved;
  const { hasData, hasActiveData } = saved.dataState;
  // Locked edits drop out of what is shown and saved but stay in `entered`. Data that arrive with
  // a reload can so put an edit out of effect without a state update.
  const edits = withoutLockedEdits(targetEditsOver(entered, saved), saved, hasData);
  const changes = changesOf(edits, saved);
  const isDirty = hasChanges(changes);
  const askToDiscard = (discard: () => void) => confirmDiscardChanges(DISCARD_QUESTION, discard);
  useDesktopEditLock(isDirty);
  // The edits outlive a deletion, so `isDirty` may still be true then. Without `isRemoved`, going
  // back would ask about changes to a target that is gone.
  useLeaveGuard(isDirty && !isRemoved, askToDiscard);
  // Only after the render that lifts the guard.
  useEffect(() => {
    if (isRemoved) navigation.goBack();
  }, [isRemoved, navigation]);

  const progression = edits.progression ?? saved.progression;
  const values = shownValues<TargetValues>(form, edits.values, progression);
  // An untouched form reports no problem, even if its stored values would not pass.
  const problem = isDirty ? savingProblem(values, changes.progression) : null;
  const isEditable = isEditor && !isClosedTarget(form);

  // Works on the current state, not on `entered` of this render, so two changes in a row don't
  // overwrite one another.
  const change = (part: Partial<TargetFields>) =>
    setEntered((current) => withTargetEdit(current, part, saved));
  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    try {
      // `edits` here and `entered` below are those of the render in which save was pressed. Typing
      // during the write reaches only the state, which is why the two can be told apart
      // afterwards.
      await runCarePlanCommand(() => saveTargetConfigurationForm(saved, edits));
      // Comes before the edits are dropped, or the fields would show the old values in between.
      await reload();
      // What was typed meanwhile stays.
      setEntered((current) => editsSince(current, entered));
    } catch (error) {
      log.error('Failed to save the target configuration', error);
      Alert.alert('Error', reasonOfFailure(error));
      // A failed save may mean that the target was changed or removed elsewhere. The edits are
      // kept, so the user can try again over fresh values.
      await reload();
    } finally {
      setIsSaving(false);
    }
  };
  const remove = async () => {
    setIsSaving(true);
    try {
      // Must come first: if it rejects, the deletion below is never reached.
      await refuseUnseenData(form.id);
      await runCarePlanCommand(() => deleteUntaughtTarget(form.id));
      setIsRemoved(true);
    } catch (error) {
      log.error('Failed to delete the target', error);
      Alert.alert('Error', 'Failed to remove target. Please try again.');
      await reload();
    } finally {
      setIsSaving(false);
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
    change,
    save: () => void save(),
    // Stays on the screen: once discarding is confirmed, the stored values show again.
    cancel: () => askToDiscard(() => setEntered(NO_FORM_EDITS)),
    remove: () => void remove(),
  };
}
