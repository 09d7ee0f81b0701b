import { useCallback, useEffect, useRef, useState } from 'react';
import { useOnForeground } from '../../components/hooks/useOnForeground';
import { AppVersionGate } from '../../services/desktopUpdate/AppVersionGate';
import { afterUnsavedWork } from './afterUnsavedWork';

/**
 * Follows the server's verdict about this version of the app; without an answer the last one stays. Its page takes the place
 * of all screens.
 */
export function useVersionGateBlock(): { readonly isBlocked: boolean } {
  const [isBlocked, setIsBlocked] = useState(() => AppVersionGate.getLastDecision()?.isForceUpdate ?? false);
  const endWait = useRef(() => {});
  const evaluate = useCallback(async () => {
    const decision = await AppVersionGate.evaluate();
    if (!decision) return;
    // An older verdict may still be waiting.
    endWait.current();
    endWait.current = afterUnsavedWork(() => setIsBlocked(decision.isForceUpdate));
  }, []);
  useEffect(() => {
    void evaluate();
    return () => endWait.current();
  }, [evaluate]);
  useOnForeground(() => void evaluate());
  return { isBlocked };
}
