import { useCallback, useEffect, useRef } from 'react';
import { PIN_LENGTH } from '../fields/pinValue';

export const PIN_AUTO_SUBMIT_DELAY_MS = 300;

/** Submits shortly after the last digit. A caller that submits by hand calls the returned cancel function first. */
export function usePinAutoSubmit(value: string, submit: () => void, enabled: boolean): () => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const cancel = useCallback(() => clearTimeout(timer.current), []);
  useEffect(() => {
    if (enabled && value.length === PIN_LENGTH) timer.current = setTimeout(submit, PIN_AUTO_SUBMIT_DELAY_MS);
    return cancel;
  }, [value, submit, enabled, cancel]);
  return cancel;
}
