// How the server's validation of a session comes along: whether data still have to reach it, and what the status says of a
// wait that takes long.
import { useEffect, useState } from 'react';
import { useConnectivity } from '../../../../components/hooks/useConnectivity';
import { getSessionStatusLabel } from '../../../../components/icons/sessionStatusDisplay';
import { isAwaitingValidation } from '../../../../services/sessions/status/sessionStatusRules';
import type { SessionStatus } from '../../../../shared/sessions/sessionStatusTypes';
import { isValidationPassed } from '../../../../shared/text/optionLabels';
import type { SessionFacts } from '../useSessionFacts';
import { usePendingUpload } from './pendingUpload';

export interface ValidationProgress {
  /**
   * False offline, unlike isUploading, which can be true without a connection.
   */
  readonly isAwaited: boolean;
  readonly isUploading: boolean;
  readonly statusText: string;
}

const VALIDATED_STATUSES: readonly SessionStatus[] = ['ready-to-submit', 'pending-validation', 'validating'];
const LONG_WAIT_MS = 30_000;

export function useValidationProgress({ session, displayStatus, isOwner }: SessionFacts): ValidationProgress {
  const { id, validationStatus } = session;
  // Offline nothing comes along, however long one waits.
  const isAwaited = useConnectivity() && isAwaitingValidation(displayStatus, validationStatus);
  // Connectivity isn't asked here, so the owner's data that wait on an offline device are still
  // looked up and reported.
  const mayBeHeld =
    VALIDATED_STATUSES.includes(displayStatus) && isOwner && !isValidationPassed(validationStatus);
  const hasPendingUpload = usePendingUpload(id, isAwaited || mayBeHeld);
  // Null means that the pending upload isn't known yet; the plain status label then stays, even
  // after 30 seconds.
  const isLongWait = useIsLongWait(isAwaited) && hasPendingUpload !== null;
  const waitingText = hasPendingUpload ? 'Uploading session data…' : 'Waiting for server validation…';
  return {
    isAwaited,
    isUploading: mayBeHeld && hasPendingUpload === true,
    statusText: isLongWait ? waitingText : getSessionStatusLabel(displayStatus),
  };
}

function useIsLongWait(isWaiting: boolean): boolean {
  const [isLong, setIsLong] = useState(false);
  // Each wait has its own timer. A wait that ends after 20 seconds leaves nothing behind, and the
  // next one starts from zero.
  useEffect(() => {
    if (!isWaiting) return undefined;
    const timer = setTimeout(() => setIsLong(true), LONG_WAIT_MS);
    return () => {
      clearTimeout(timer);
      setIsLong(false);
    };
  }, [isWaiting]);
  // When a long wait ends, isLong is still true in that render, because the cleanup runs only
  // afterwards; isWaiting hides the stale value.
  return isWaiting && isLong;
}
