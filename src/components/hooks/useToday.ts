import { useEffect, useRef, useSyncExternalStore } from 'react';
import { AppState } from 'react-native';
import { deviceTimeZone } from '../../ground/dates/formatDates';
import { formatDateKey } from '../../shared/time/calendarDates';
import { useEventCallback } from './useEventCallback';
import { useInFront } from './useInFront';

// A timer set for midnight would come late on a machine that slept.
const RENEWAL_MS = 30_000;

const listeners = new Set<() => void>();
let endWatch: (() => void) | undefined;

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  endWatch ??= watchDay();
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    endWatch?.();
    endWatch = undefined;
  };
}

function watchDay(): () => void {
  const look = () => {
    for (const tell of listeners) tell();
  };
  const clock = setInterval(look, RENEWAL_MS);
  // Whoever comes back in the morning finds the new day there.
  const appState = AppState.addEventListener('change', look);
  return () => {
    clearInterval(clock);
    appState?.remove();
  };
}

/** The present day, "yyyy-MM-dd", also once midnight has passed over the screen. */
export const useToday = (): string => useSyncExternalStore(subscribe, () => formatDateKey(new Date()));

/**
 * Where the device is by now. As the key of a calendar it has that drawn anew: rows that stay the same would go on telling the
 * times of the zone before.
 */
export const useTimeZone = (): string => useSyncExternalStore(subscribe, () => deviceTimeZone() ?? '');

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

/** Has a calendar that stood on today go on with the day, once people see it: it would plan new sessions for a past one. */
export function useFollowToday(date: Date, goToToday: () => void): void {
  const isInFront = useInFront();
  const follow = useEventCallback((endedDay: string) => {
    if (formatDateKey(date) === endedDay) goToToday();
  });
  const today = useToday();
  const known = useRef(today);
  useEffect(() => {
    if (!isInFront || known.current === today) return;
    const endedDay = known.current;
    known.current = today;
    follow(endedDay);
  }, [isInFront, today, follow]);
}
