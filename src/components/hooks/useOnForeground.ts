/*
 * Remembers the previous app state from one change event to the next, so that only a move from
 * inactive or background to active calls back.
 */
import { useEffect } from 'react';
import { AppState } from 'react-native';
import { useEventCallback } from './useEventCallback';

/** Calls `callback` each time the app returns to the foreground. */
export function useOnForeground(callback: () => void): void {
  const onReturn = useEventCallback(callback);
  useEffect(() => {
    let previous = AppState.currentState;
    const subscription = AppState.addEventListener('change', (next) => {
      // `active` after any other state is no return.
      const returned = next === 'active' && (previous === 'inactive' || previous === 'background');
      previous = next;
      if (returned) onReturn();
    });
    return () => subscription?.remove();
  }, [onReturn]);
}
