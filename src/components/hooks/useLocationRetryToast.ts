// After a session has ended without its end location: a toast that offers to capture it again.
import { useCallback } from 'react';
import { recaptureEndPlace } from '../../services/sessions/location/recapturePlaces';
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
        action: {
          label: 'Retry',
          onPress: () => void recaptureEndPlace(assignmentId).catch(showLocationErrorAlert),
        },
      }),
    [showToast],
  );
}
