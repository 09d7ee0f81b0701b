import { useCallback, useRef } from 'react';

export type SingleFlightRunner = <T>(task: () => Promise<T>) => Promise<T>;

/**
 * A runner for the write behind a save or create button: one successful run per screen. Every further press gets
 * the promise of that run; a failed run is forgotten, so the next press tries again.
 */
export function useSingleFlight(): SingleFlightRunner {
  const remembered = useRef<Promise<unknown> | null>(null);
  return useCallback(<T>(task: () => Promise<T>) => {
    remembered.current ??= (async () => task())().catch((error: unknown) => {
      remembered.current = null;
      throw error;
    });
    return remembered.current as Promise<T>;
  }, []);
}
