import { useEffect, useRef } from 'react';
import { useDatabaseReady } from './useDatabaseReady';
import { useEventCallback } from './useEventCallback';
import { useInFront } from './useInFront';

const RETRY_AFTER_MS = 5_000;

/**
 * Reads again by itself what could not be read: at once when the database opens again or the screen comes back to the
 * front, otherwise every few seconds.
 */
export function useReadAgain(hasFailed: boolean, read: () => unknown): void {
  const isAwake = [useDatabaseReady(), useInFront()].every(Boolean);
  const hasSlept = useRef(false);
  const readNow = useEventCallback(read);
  useEffect(() => {
    if (!hasFailed) return undefined;
    if (!isAwake) {
      hasSlept.current = true;
      return undefined;
    }
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isOver = false;
    const readAfter = (delay: number) => {
      timer = setTimeout(async () => {
        await readNow();
        if (!isOver) readAfter(RETRY_AFTER_MS);
      }, delay);
    };
    readAfter(hasSlept.current ? 0 : RETRY_AFTER_MS);
    hasSlept.current = false;
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [hasFailed, isAwake, readNow]);
}
