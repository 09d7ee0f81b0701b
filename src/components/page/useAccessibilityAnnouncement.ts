import { useEffect } from 'react';
import { announceForAccessibility } from './announceForAccessibility';

/** Speaks `message` each time it changes to a non-empty text. */
export function useAccessibilityAnnouncement(message: string | null): void {
  useEffect(() => {
    if (message) announceForAccessibility(message);
  }, [message]);
}
