// Whether a submit waits for an earlier upload of its session. One that got no answer may still land, and must not overwrite
// the submit.
import { useEffect, useState } from 'react';
import { noteUploadHoldUntil } from '../../../services/sessions/submit/pushSessionQueue';

export const UPLOAD_HELD_TEXT =
  'Finishing an earlier upload. This can take up to 5 minutes; your session is sent after it.';

/** A submit that waits for no earlier upload has ended by then. */
const CHECK_MS = 5_000;

export function useHeldUpload(sessionId: string, isSubmitting: boolean): boolean {
  const [isHeld, setIsHeld] = useState(false);
  useEffect(() => {
    if (!isSubmitting) return undefined;
    let isCurrent = true;
    const timer = setInterval(async () => {
      const heldUntil = await noteUploadHoldUntil(sessionId).catch(() => null);
      if (isCurrent) setIsHeld(heldUntil !== null);
    }, CHECK_MS);
    return () => {
      isCurrent = false;
      clearInterval(timer);
      setIsHeld(false);
    };
  }, [sessionId, isSubmitting]);
  return isHeld;
}
