import { useEffect, useRef, useSyncExternalStore } from 'react';
import { formatDateKey } from '../../shared/time/calendarDates';
import { useEventCallback } from './useEventCallback';

// A timer set for midnight would come late on a machine that slept.
const RENEWAL_MS = 30_000;

const listeners = new Set<() => void>();
let clock: ReturnType<typeof setInterval> | undefined;

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  clock ??= setInterval(() => {
    for (const tell of listeners) tell();
  }, RENEWAL_MS);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(clock);
    clock = undefined;
  };
}

/** The present day, "yyyy-MM-dd", also once midnight has passed over the screen. */
export const useToday = (): string => useSyncExternalStore(subscribe, () => formatDateKey(new Date()));

/** Calls `callback` when another day has begun since the screen was opened, or since the last call. */
export function useOnNewDay(callback: () => void): void {
  const onNewDay = useEventCallback(callback);
  const today = useToday();
  const known = useRef(today);
  useEffect(() => {
    if (known.current === today) return;
    known.current = today;
    onNewDay();
  }, [today, onNewDay]);
}
