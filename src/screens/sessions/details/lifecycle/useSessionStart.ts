// Starts the session that a screen shows, and tells how far the start is.
import { useState } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useToast } from '../../../../components/toasts/toastContext';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { isEvvSession } from '../../../../queries/sessions/evvSessions';
import { isDirectTreatmentClass } from '../../../../services/sessions/status/sessionStatusRules';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { takeAccountGuard } from '../../../../stores/sessions/accountGuard';
import type { StartSessionResult } from '../../../../stores/sessions/SessionsState';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import type { StartLocation } from '../location/useStartLocation';
import type { FlowScreen } from './FlowScreen';

export interface SessionStart {
  readonly isStarting: boolean;
  readonly loadingLabel: string | undefined;
  /**
   * Settles when the start is over, whether it worked or not. The time of the press is handed to
   * the store as it is, undefined when left out.
   */
  readonly startNow: (pressedAt?: Date) => Promise<void>;
}

/**
 * Typed over every failure the store can report, so a new kind does not compile until it has a
 * text.
 */
export const START_FAILURE_MESSAGES: Readonly<Record<NonNullable<StartSessionResult['failure']>, string>> = {
  'database-not-ready':
    'The session did not start because the app is still opening your data. Try Start again in a moment.',
  'write-failed': 'The session did not start. Try Start again.',
};

const FAILURE_TOAST_MS = 5_000;
const STARTED_TOAST_MS = 2_500;

export function useSessionStart(
  screen: FlowScreen,
  location: StartLocation,
  showObservations: () => void,
): SessionStart {
  const { showToast } = useToast();
  const [isStarting, setIsStarting] = useState(false);
  const [isLocationPending, setIsLocationPending] = useState(false);
  const { sessionId } = screen;

  const showFailure = (failure: NonNullable<StartSessionResult['failure']>) => {
    const message = START_FAILURE_MESSAGES[failure];
    showToast({ message, variant: 'error', duration: FAILURE_TOAST_MS, numberOfLines: 0 });
  };
  // Runs only while the screen is still shown, since it switches the tab.
  const showStarted = ({ capturesStartLocation }: StartSessionResult) => {
    if (capturesStartLocation) location.showWaiting();
    // The session may be gone by now. Its class is then undefined.
    const encounterClass = screen.getSession()?.class;
    if (isDirectTreatmentClass(encounterClass)) showObservations();
    showToast({ message: 'Session in progress', variant: 'success', duration: STARTED_TOAST_MS });
  };

  const startNow = useEventCallback(async (pressedAt?: Date) => {
    // A second press during a start is dropped without a message.
    if (isStarting) return;
    setIsStarting(true);
    const callbacks = location.beginStart();
    // Taken before the first wait, so that it stands for the person who pressed and not for
    // whoever is signed in when the start ends.
    const account = takeAccountGuard();
    // Not awaited, so the start does not wait for a mere label. Only a plain false rules the
    // location out; an answer that leaves it open counts as pending.
    void isEvvSession(sessionId).then((isEvv) => setIsLocationPending(isEvv !== false));
    try {
      const result = await useSessionsStore.getState().startSession(sessionId, callbacks, pressedAt);
      // Read after the start, because another session may have been loaded into the collection
      // store meanwhile. That one must not be marked as in progress.
      const { encounterAssignmentId, setSessionStatus } = useDataCollectionStore.getState();
      if (result.started && encounterAssignmentId === sessionId) setSessionStatus('in-progress');
      // Also to those who have gone on: they take the session for a running one.
      if (result.failure && account.isSameUser()) showFailure(result.failure);
      // Unlike a failure, success is told only here: its toast and tab switch would make no sense
      // on another screen.
      if (result.started && screen.isHere()) showStarted(result);
    } finally {
      // Also reached when startSession throws. Otherwise isStarting would stay true and every
      // later press would be dropped above.
      setIsStarting(false);
    }
  });

  // All three must hold, so the label goes as soon as the start ends, even if the location is
  // still open.
  const isPreparing = isStarting && isLocationPending && featureFlagService.isEnabled('enableGeoLocation');
  return { isStarting, startNow, loadingLabel: isPreparing ? 'Preparing location…' : undefined };
}
