// The unfinished ABC observations of a session, and what their cards do.

import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { Alert } from 'react-native';
import { useInFront } from '../../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../../components/hooks/useOnSyncLanded';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import { ask } from '../../../../ground/platform/ask';
import { refusedWriteMessage } from '../../../../ground/platform/CommandAdmissionClosedError';
import type { AbcSessionObservation } from '../../../../services/behaviors/abcObservations';
import { isRefusedForGood } from '../../../../services/observations/persistence/requireOpenRecord';
import { useAbcObservationStore } from '../../../../stores/observations/useAbcObservationStore';

/**
 * One shared array, so that the selector gives the same object each time; a new empty one at every
 * call would look like a change to the store's subscribers.
 */
const NONE: readonly AbcSessionObservation[] = [];
const FINISHED_TEXT = 'This observation was finished in the meantime, so it was not deleted.';

const log = logger.child('SessionDetailsScreen');

export function useUnfinishedAbc(sessionId: string): readonly AbcSessionObservation[] {
  const isOn = featureFlagService.isEnabled('enableAbcObservation');
  // The store holds the list of one session at a time. Until this session's list is there, the
  // result is empty rather than another session's observations.
  const unfinished = useAbcObservationStore((state) =>
    state.unfinishedEncounterServiceId === sessionId ? state.unfinished : NONE,
  );
  // Kept the same between renders, because useFocusEffect runs again whenever it is given a new
  // function.
  const load = useCallback(() => {
    // Logs its own failure.
    if (isOn) void useAbcObservationStore.getState().loadUnfinished(sessionId);
  }, [isOn, sessionId]);
  useFocusEffect(load);
  useOnSyncLanded(load, useInFront());
  return isOn ? unfinished : NONE;
}

/**
 * Asks first, then deletes. The observation may have changed while the question was open, so the
 * outcome is judged by the answer of discardEvent and not by the item passed in. Failures end in
 * an alert and aren't thrown, so the caller can't tell from the promise whether anything was
 * deleted.
 */
export async function discardUnfinishedAbc(item: AbcSessionObservation, sessionId: string): Promise<void> {
  const isDiscarded = await ask(
    'Discard observation?',
    `The unfinished ABC observation for ${item.behaviorName} will be deleted.`,
    [
      { text: 'Keep it', answer: false, style: 'cancel' },
      { text: 'Discard', answer: true, style: 'destructive' },
    ],
  );
  if (!isDiscarded) return;
  try {
    const { discardEvent } = useAbcObservationStore.getState();
    // False means that the observation was no longer unfinished, which isn't an error: it is kept,
    // and the user is told why.
    if (!(await discardEvent(item.observationId, sessionId))) Alert.alert('Observation Kept', FINISHED_TEXT);
  } catch (error) {
    // Checked first, since trying again wouldn't help here: a submitted session, for one, gives
    // its own message and isn't logged. Other failures are logged, and the general text invites
    // another try unless refusedWriteMessage has a better one.
    if (isRefusedForGood(error)) {
      Alert.alert('Observation Kept', error.message);
      return;
    }
    log.warn('Failed to discard ABC observation', error);
    Alert.alert(
      'Error',
      refusedWriteMessage(error) ?? 'Could not discard the observation. Please try again.',
    );
  }
}
