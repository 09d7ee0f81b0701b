import { useCallback, useRef } from 'react';

/** Starts a run; the answer tells whether it is still the newest one, so that late answers can be dropped. */
export function useNewestRun(): () => () => boolean {
  const newest = useRef(0);
  return useCallback(() => {
    newest.current += 1;
    const run = newest.current;
    return () => run === newest.current;
  }, []);
}
