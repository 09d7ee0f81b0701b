// After a session has ended without its end location: a toast that offers to capture it again.
import { useCallback } from 'react';
import { recaptureEndPlace } from '../../services/sessions/location/recapturePlaces';
import { steadyNow } from '../../shared/time/steadyClock';
import { showLocationErrorAlert, showLocationUnavailable } from '../page/showLocationErrorAlert';
import { useScopedToast } from '../toasts/toastContext';

const TOAST_DURATION_MS = 6000;

/** The toast waits behind a lock: whoever comes back later may be somewhere else. */
const RETRY_WITHIN_MS = 5 * 60_000;

/** Called as a session ends: gives, for its assignment, the callback that the end of the session calls. */
export function useLocationRetryToast(): (assignmentId: string) => () => void {
  const { showToast } = useScopedToast();
  return useCallback(
    (assignmentId) => {
      const endedAt = steadyNow();
      const retry = () => {
        if (steadyNow() - endedAt < RETRY_WITHIN_MS) {
          void recaptureEndPlace(assignmentId).catch(showLocationErrorAlert);
        } else {
          showLocationUnavailable('It can only be captured right after the session has ended.');
        }
      };
      return () =>
        showToast({
          message: 'Location was not captured at session end',
          variant: 'warning',
          duration: TOAST_DURATION_MS,
          action: { label: 'Retry', onPress: retry },
        });
    },
    [showToast],
  );
}
