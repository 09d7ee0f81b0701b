// After a session has ended without its end location: a toast that offers to capture it again.
import { useCallback } from 'react';
import { acquireBusyHold } from '../../database/base/busyHolds';
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { deviceLocationService } from '../../services/sessions/location/deviceLocationService';
import { pushEndedSessionQueue } from '../../services/sessions/submit/pushSessionQueue';
import { showLocationErrorAlert } from '../page/showLocationErrorAlert';
import { useScopedToast } from '../toasts/toastContext';

const TOAST_DURATION_MS = 6000;

/** Gives, for a session's assignment, the callback that the end of the session calls. */
export function useLocationRetryToast(): (assignmentId: string) => () => void {
  const { showToast } = useScopedToast();
  return useCallback(
    (assignmentId) => () =>
      showToast({
        message: 'Location was not captured at session end',
        variant: 'warning',
        duration: TOAST_DURATION_MS,
        action: { label: 'Retry', onPress: () => void captureEndLocation(assignmentId) },
      }),
    [showToast],
  );
}

async function captureEndLocation(assignmentId: string): Promise<void> {
  const release = acquireBusyHold();
  // The account may be left while the position is looked for.
  const beforeWrite = guardCurrentConnectionGeneration();
  try {
    const { latitude, longitude } = await deviceLocationService.getCurrentPosition({});
    const fields = { kvt_endlatitude: latitude || null, kvt_endlongitude: longitude || null };
    await databaseService.updateEncounterAssignment(assignmentId, fields, beforeWrite);
    // Logs its own failures.
    void pushEndedSessionQueue(assignmentId);
  } catch (error) {
    showLocationErrorAlert(error);
  } finally {
    release();
  }
}
