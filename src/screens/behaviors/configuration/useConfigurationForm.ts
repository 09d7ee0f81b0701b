// The edits of a behaviour objective's configuration, and what saves, drops or deletes it.
import { useNavigation } from '@react-navigation/native';
import { useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { logger } from '../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { saveObjectiveSettings } from '../../../queries/carePlan/objectiveSettings';
import { changeTargetPhase } from '../../../queries/targets/targetPhases';
import { updateTargetAssignedProviders } from '../../../queries/targets/targetProviders';
import { deleteUntaughtTarget } from '../../../queries/targets/targets';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import {
  type ConfigurationEdits,
  changedSettings,
  editsOf,
  hasPhaseChanged,
  haveProvidersChanged,
  isClosed,
  isDirty,
  type ObjectiveConfiguration,
  type ObjectivePhase,
} from './objectiveConfiguration';

const log = logger.child('BehaviorConfigurationScreen');

export type ConfigurationForm = ReturnType<typeof useConfigurationForm>;

export function useConfigurationForm(objectiveId: string, saved: ObjectiveConfiguration) {
  const navigation = useNavigation<CarePlanNavigation>();
  const [edits, setEdits] = useState(() => editsOf(saved));
  const [isSaving, setIsSaving] = useState(false);
  const [isRemoved, setIsRemoved] = useState(false);
  /** Saving again after a failure must not record a change of the phase a second time. */
  const writtenPhase = useRef<ObjectivePhase>(saved);
  /** Without what was sent: a try that failed may have written it, so that it is sent again even when it was taken back. */
  const stored = useRef<Partial<ConfigurationEdits>>(saved);
  const hasEdits = isDirty(edits, saved);
  const leave = useLeaveGuard(hasEdits && !isRemoved, (proceed) =>
    confirmDiscardChanges('You have unsaved changes. Are you sure you want to discard them?', proceed),
  );
  // Past the details of the objective, which is gone. Only after the render that lifts the guard.
  useEffect(() => {
    if (isRemoved) navigation.pop(2);
  }, [isRemoved, navigation]);

  const write = async () => {
    const { lifecycleStatus, achievementStatusId, assignedProviderIds } = edits;
    if (hasPhaseChanged(edits, writtenPhase.current)) {
      await changeTargetPhase(objectiveId, lifecycleStatus, achievementStatusId);
      writtenPhase.current = edits;
    }
    const settings = changedSettings(edits, stored.current);
    const sent = Object.fromEntries(Object.keys(settings).map((name) => [name, undefined]));
    stored.current = { ...stored.current, ...sent };
    await saveObjectiveSettings(objectiveId, saved.formOfMeasure, settings);
    if (haveProvidersChanged(edits, saved)) {
      await updateTargetAssignedProviders(objectiveId, assignedProviderIds, saved.assignedProviderIds);
    }
  };
  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    try {
      await runCarePlanCommand(write);
      leave();
    } catch (error) {
      log.error('Failed to save behavior configuration', error);
      Alert.alert('Error', 'Failed to save configuration. Please try again.');
    } finally {
      setIsSaving(false);
    }
  };
  const remove = async () => {
    try {
      await deleteUntaughtTarget(objectiveId);
      setIsRemoved(true);
    } catch (error) {
      log.error('Failed to delete behavior objective', error);
      Alert.alert('Error', 'Failed to remove objective. Please try again.');
    }
  };
  const isEditable = !isClosed(saved);
  return {
    saved,
    edits,
    isEditable,
    isSaving,
    canSave: hasEdits && isEditable && !isSaving,
    canRemove: isEditable && !saved.hasActiveData,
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
