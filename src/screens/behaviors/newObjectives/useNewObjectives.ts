// Which kinds of objectives a behaviour has, and which ones the user adds to it.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { TargetGoneError } from '../../../queries/targets/requireTarget';
import type { StudentsParams } from '../../../routes/routes';
import {
  ensureBehaviorObjective,
  listBehaviorObjectiveNames,
} from '../../../services/behaviors/behaviorObjectives';

/**
 * Shared starting value of the selection. It must never be changed in place, which is why toggle
 * works on a copy.
 */
const NONE: ReadonlySet<string> = new Set();
const FAILURE = {
  name: 'BehaviorObjectivesScreen',
  message: 'Failed to load configured behavior objectives',
  level: 'debug',
} as const;
const log = logger.child(FAILURE.name);

/**
 * Holds the ticks apart from the stored names, so reading the names again leaves the ticks alone.
 * Any tick turns on the edit lock and the question before leaving.
 */
export function useNewObjectives() {
  const { behaviorId } = useRoute<RouteProp<StudentsParams, 'BehaviorObjectives'>>().params;
  /** In the order in which they were ticked. */
  const [selected, setSelected] = useState(NONE);
  const [isSaving, setIsSaving] = useState(false);
  useDesktopEditLock(selected.size > 0);
  const leave = useLeaveGuard(selected.size > 0, (proceed) =>
    confirmDiscardChanges('Your selections will not be saved.', proceed, 'Discard Changes'),
  );

  const load = useCallback(() => listBehaviorObjectiveNames(behaviorId), [behaviorId]);
  const { value, isLoading, readAgain } = useLoaded(FAILURE, load);
  useFollowStoredData(() => void readAgain());

  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    try {
      // One after another, in the order of ticking. The first failure ends the loop: if the second
      // of three names fails, the third isn't tried. The selection stays as it was, so another
      // save starts again from the first name.
      for (const name of selected) await ensureBehaviorObjective(behaviorId, name, true, generateId);
      // Reached only when all names went through. The ticks are still set at this point, so the
      // screen is left through the guard's own function and not by plain navigation.
      leave();
    } catch (err) {
      log.warn('Failed to save behavior objectives', { behaviorId, err });
      const reason = err instanceof TargetGoneError ? ` ${err.message}` : '';
      Alert.alert('Error', `Failed to save objectives.${reason}`);
    } finally {
      setIsSaving(false);
    }
  };
  return {
    /** Null while nobody knows them. */
    addedNames: value,
    readAgain,
    selected,
    isLoading,
    isSaving,
    toggle: (name: string) =>
      setSelected((current) => {
        const next = new Set(current);
        // Set.delete returns true if the name was there, so one call both tests and unticks. A
        // name ticked again goes to the end of the order.
        if (!next.delete(name)) next.add(name);
        return next;
      }),
    save: () => void save(),
  };
}
