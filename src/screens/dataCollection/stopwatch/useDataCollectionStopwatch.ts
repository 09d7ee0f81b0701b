// The stopwatch of one target in one session. Its state stands on the device, so that it goes on counting while the screen
// or the app is closed. The time is always taken from the clock; a late tick only shows it late.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { AppState } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../services/logger/logger';
import {
  afterStopwatchWrites,
  removeStopwatchState,
  saveStopwatchState,
  warnStopwatchSaveFailed,
} from '../../../services/session/stopwatchStorage';
import { deviceStorage } from '../../../services/storage/deviceStorage';
import { formatStopwatchClock } from '../../../shared/durations';
import { steadyNow } from '../../../shared/steadyClock';
import { parseStopwatch, serializeStopwatch } from '../../../shared/stopwatchFormat';

const TICK_MS = 100;

const log = logger.child('Stopwatch');

export interface StopwatchInfo {
  readonly encounterAssignmentId: string;
  readonly targetId: string;
  readonly targetName?: string;
}

export interface DataCollectionStopwatch {
  readonly isRunning: boolean;
  readonly elapsedMs: number;
  readonly formattedTime: string;
  readonly start: () => void;
  /** Pauses, and gives the elapsed milliseconds. */
  readonly stop: () => number;
  readonly reset: () => void;
}

/** Without a key nothing is stored. */
export function useDataCollectionStopwatch(
  persistKey: string | null,
  info: StopwatchInfo,
): DataCollectionStopwatch {
  const [isRunning, setIsRunning] = useState(false);
  const [elapsedMs, setElapsedMs] = useState(0);
  /** When the current run would have started from zero; null while it doesn't run. */
  const startMark = useRef<number | null>(null);
  const stoppedAtMs = useRef(0);
  /** Until then, what the device holds must not be written over. */
  const isRead = useRef(false);
  /** The device refused the last state: only this screen knows it. */
  const isUnsaved = useRef(false);
  const elapsedNow = () =>
    startMark.current === null ? stoppedAtMs.current : steadyNow() - startMark.current;

  const run = (fromMs: number) => {
    startMark.current = steadyNow() - fromMs;
    setElapsedMs(fromMs);
    setIsRunning(true);
  };
  const hold = (atMs: number) => {
    startMark.current = null;
    stoppedAtMs.current = atMs;
    setElapsedMs(atMs);
    setIsRunning(false);
  };
  const store = () => {
    if (!persistKey) return;
    const elapsed = elapsedNow();
    const resting = elapsed > 0 ? 'paused' : 'notStarted';
    const entry = serializeStopwatch(
      startMark.current === null ? resting : 'running',
      elapsed,
      info.targetName,
    );
    saveStopwatchState(persistKey, entry).then(
      (isSaved) => {
        isUnsaved.current = !isSaved;
      },
      (error) => {
        isUnsaved.current = true;
        warnStopwatchSaveFailed(log, error, { persistKey });
      },
    );
  };

  const takeOver = useEventCallback((text: string) => {
    // What was started here in the meantime stays.
    if (startMark.current !== null) return;
    const stored = parseStopwatch(text);
    hold(stored.elapsedMs);
    if (stored.status === 'running') run(stored.elapsedMs);
  });
  const forget = useEventCallback(() => hold(0));
  const rest = useEventCallback(() => {
    isRead.current = false;
    setIsRunning(false);
  });
  // The session's own screen, on another tab, times the same stopwatch: this one rests meanwhile, and then goes on from
  // what was done there. Nothing may be recorded by both.
  useFocusEffect(
    useCallback(() => {
      if (!persistKey) return undefined;
      if (isUnsaved.current) {
        setIsRunning(startMark.current !== null);
        return rest;
      }
      let isWanted = true;
      forget();
      afterStopwatchWrites(() => deviceStorage.getItem(persistKey))
        .then((text) => {
          if (isWanted && text !== null) takeOver(text);
        })
        .catch((error) => log.warn('Failed to load persisted stopwatch state', { persistKey }, error))
        .finally(() => {
          if (isWanted) isRead.current = true;
        });
      return () => {
        isWanted = false;
        rest();
      };
    }, [persistKey, takeOver, rest, forget]),
  );

  const showElapsed = useEventCallback(() => setElapsedMs(elapsedNow()));
  useEffect(() => {
    if (!isRunning) return undefined;
    const tick = setInterval(showElapsed, TICK_MS);
    return () => clearInterval(tick);
  }, [isRunning, showElapsed]);

  const storeInBackground = useEventCallback(() => {
    if (isRead.current) store();
  });
  useEffect(() => {
    const subscription = AppState.addEventListener('change', (state) => {
      if (state === 'background' || state === 'inactive') storeInBackground();
    });
    return () => subscription?.remove();
  }, [storeInBackground]);

  return {
    isRunning,
    elapsedMs,
    formattedTime: formatStopwatchClock(elapsedMs),
    start: useEventCallback(() => {
      if (startMark.current !== null) return;
      log.info(stoppedAtMs.current > 0 ? 'Resuming stopwatch' : 'Starting stopwatch', { ...info });
      run(stoppedAtMs.current);
      store();
    }),
    stop: useEventCallback(() => {
      if (startMark.current === null) return stoppedAtMs.current;
      log.info('Pausing stopwatch', { ...info });
      const elapsed = elapsedNow();
      hold(elapsed);
      store();
      return elapsed;
    }),
    reset: useEventCallback(() => {
      log.info('Resetting stopwatch', { ...info });
      hold(0);
      if (!persistKey) return;
      removeStopwatchState(persistKey).then(
        () => {
          isUnsaved.current = false;
        },
        (error) => {
          isUnsaved.current = true;
          log.warn('Failed to clear persisted stopwatch state', { persistKey }, error);
        },
      );
    }),
  };
}
