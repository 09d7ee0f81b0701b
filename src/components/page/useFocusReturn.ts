import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef } from 'react';
import { useEventCallback } from '../hooks/useEventCallback';

/** Runs the latest `callback` each time the screen comes back into focus, but not when it first appears. */
export function useFocusReturn(callback: () => void): void {
  const hasAppeared = useRef(false);
  const onReturn = useEventCallback(callback);
  useFocusEffect(
    useCallback(() => {
      if (hasAppeared.current) onReturn();
      hasAppeared.current = true;
    }, [onReturn]),
  );
}
