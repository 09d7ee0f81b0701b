// The stopwatch of one target in one session. Its state stands on the device, so that it goes on counting while the screen
// or the app is closed. The time is always taken from the clock; a late tick only shows it late.
import { useEffect, useRef, useState } from 'react';
import { AppState } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
import { formatStopwatchClock } from '../../../shared/time/durations';
import { stopwatchNow } from '../../../shared/time/steadyClock';
import { parseStopwatch, serializeStopwatch } from '../../../shared/time/stopwatchFormat';
import { useStopwatchEntry } from './useStopwatchEntry';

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
  const elapsedNow = () =>
    startMark.current === null ? stoppedAtMs.current : stopwatchNow() - startMark.current;

  const run = (fromMs: number) => {
    startMark.current = stopwatchNow() - fromMs;
    setElapsedMs(fromMs);
    setIsRunning(true);
  };
  const hold = (atMs: number) => {
    startMark.current = null;
    stoppedAtMs.current = atMs;
    setElapsedMs(atMs);
    setIsRunning(false);
  };
  const entry = useStopwatchEntry(persistKey, {
    onAsked: () => hold(0),
    onRead(text) {
      if (text === null) return;
      const stored = parseStopwatch(text);
      hold(stored.elapsedMs);
      if (stored.status === 'running') run(stored.elapsedMs);
    },
    onResumed: () => setIsRunning(startMark.current !== null),
    // It rests while another screen may time the same: nothing may be recorded by both.
    onLeft: () => setIsRunning(false),
  });
  const store = () => {
    const elapsed = elapsedNow();
    const resting = elapsed > 0 ? 'paused' : 'notStarted';
    const status = startMark.current === null ? resting : 'running';
    entry.write(serializeStopwatch(status, elapsed, info.targetName));
  };

  const showElapsed = useEventCallback(() => setElapsedMs(elapsedNow()));
  useEffect(() => {
    if (!isRunning) return undefined;
    const tick = setInterval(showElapsed, TICK_MS);
    return () => clearInterval(tick);
  }, [isRunning, showElapsed]);

  const storeInBackground = useEventCallback(() => {
    if (entry.isKnown()) store();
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
      entry.remove();
    }),
  };
}
