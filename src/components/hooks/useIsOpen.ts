import { useCallback, useEffect, useRef } from 'react';

/** Tells whether the screen is still there, be it behind another tab: only then may a flow that has ended close it. */
export function useIsOpen(): () => boolean {
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  return useCallback(() => isOpen.current, []);
}
