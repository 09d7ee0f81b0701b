// The edits of a behaviour objective's configuration, and what saves, drops or deletes it.
import { useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { Alert } from 'react-native';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { logger } from '../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { deleteUntaughtTarget } from '../../../queries/targets/targets';
import { refuseUnseenData } from '../../../services/targets/refuseUnseenData';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { reasonOfFailure } from '../../targets/config/formTexts';
import {
  type ConfigurationEdits,
  editsOf,
  isClosed,
  isDirty,
  type ObjectiveConfiguration,
  saveObjectiveConfiguration,
} from './objectiveConfiguration';

/**
 * Keeps the edits as state beside the saved configuration and derives from both what the form may
 * do. Unsaved edits arm a guard that asks before the screen is left. A save runs as a care plan
 * command and then leaves; a removal first checks for data the user hasn't seen, deletes the
 * objective, and sets a flag that lifts the guard and pops the screens. Both share isSaving, which
 * turns off saving while either is running.
 */
const log = logger.child('BehaviorConfigurationScreen');

export type ConfigurationForm = ReturnType<typeof useConfigurationForm>;

export function useConfigurationForm(objectiveId: string, saved: ObjectiveConfiguration) {
  const navigation = useNavigation<CarePlanNavigation>();
  // Copied from saved on the first render only; a later value of saved doesn't reset what was
  // typed.
  const [edits, setEdits] = useState(() => editsOf(saved));
  const [isSaving, setIsSaving] = useState(false);
  const [isRemoved, setIsRemoved] = useState(false);
  const hasEdits = isDirty(edits, saved);
  // After a save the edits still differ from saved, which isn't read again here, so the guard
  // would stay armed. That is why save ends with the returned function and not with goBack.
  const leave = useLeaveGuard(hasEdits && !isRemoved, (proceed) =>
    confirmDiscardChanges('You have unsaved changes. Are you sure you want to discard them?', proceed),
  );
  // Past the details of the objective, which is gone. Only after the render that lifts the guard.
  useEffect(() => {
    if (isRemoved) navigation.pop(2);
  }, [isRemoved, navigation]);

  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    try {
      await runCarePlanCommand(() => saveObjectiveConfiguration(objectiveId, edits, saved));
      leave();
    } catch (error) {
      log.error('Failed to save behavior configuration', error);
      Alert.alert('Error', reasonOfFailure(error));
    } finally {
      setIsSaving(false);
    }
  };
  const remove = async () => {
    setIsSaving(true);
    try {
      // Rethrowing skips the deletion and hands the error to the outer catch, so the user gets the
      // alert after being taken back.
      await refuseUnseenData(objectiveId).catch((error: unknown) => {
        // The objective's details show the data.
        navigation.goBack();
        throw error;
      });
      await deleteUntaughtTarget(objectiveId);
      // Navigating right here would still meet the guard if there are edits; the flag leaves that
      // to the effect above.
      setIsRemoved(true);
    } catch (error) {
      log.error('Failed to delete behavior objective', error);
      Alert.alert('Error', 'Failed to remove objective. Please try again.');
    } finally {
      setIsSaving(false);
    }
  };
  // Judged by the saved phase, not the edited one: choosing a closed phase in the form must not
  // block the very save that stores it.
  const isEditable = !isClosed(saved);
  return {
    saved,
    edits,
    isEditable,
    isSaving,
    canSave: hasEdits && isEditable && !isSaving,
    canRemove: isEditable && !saved.hasActiveData,
    // Merges into the latest state, so two changes made before the next render both survive.
    change: (part: Partial<ConfigurationEdits>) => setEdits((current) => ({ ...current, ...part })),
    save: () => void save(),
    /** Asks first when there are edits. */
    cancel: navigation.goBack,
    remove: () =>
      Alert.alert('Remove objective', 'Are you sure you want to remove this objective?', [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Remove', style: 'destructive', onPress: () => void remove() },
      ]),
  };
}
