// Whether a submit waits for an earlier upload. One that got no answer may still land, and must not overwrite the submit.
import { useEffect, useState } from 'react';
import { rowsHeldUntil } from '../../../services/sync/push/rows/sentRows';

export const UPLOAD_HELD_TEXT =
  'Finishing an earlier upload. This can take up to 5 minutes; your session is sent after it.';

/** Any other submit has ended by then. */
const CHECK_MS = 5_000;

export function useHeldUpload(isSubmitting: boolean): boolean {
  const [isHeld, setIsHeld] = useState(false);
  useEffect(() => {
    if (!isSubmitting) return undefined;
    const timer = setInterval(() => setIsHeld(rowsHeldUntil() !== null), CHECK_MS);
    return () => {
      clearInterval(timer);
      setIsHeld(false);
    };
  }, [isSubmitting]);
  return isHeld;
}
