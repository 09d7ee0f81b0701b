import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { takeLostFocus } from './lostFocus';

/**
 * For the button from which people go on once `isOpen` has ended: whoever works by keyboard has the focus there when it went
 * with what was open. Who leaves by the Tab key is elsewhere by then.
 */
export function useFocusAfterwards<Target = View>(isOpen: boolean, delayMs = 0) {
  const button = useRef<Target>(null);
  useEffect(() => {
    if (!isOpen) return undefined;
    return () => {
      setTimeout(() => takeLostFocus(button.current), delayMs);
    };
  }, [isOpen, delayMs]);
  return button;
}
