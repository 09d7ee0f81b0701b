// The stopwatches of a session for the screens that show it. All of them share one set, so that a stop on one is seen by
// the others; what only lives in memory is forgotten with the last of them.
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react';
import { onStopwatchesStored } from '../../../../services/sessions/stopwatchStorage';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { listedRateTargets } from './listedRateTargets';
import { SessionStopwatches } from './SessionStopwatches';
import type { Stopwatch } from './Stopwatch';

interface SharedEntry {
  readonly stopwatches: SessionStopwatches;
  holders: number;
}

const TICK_MS = 100;

const entries = new Map<string, SharedEntry>();

export function useSessionStopwatches(sessionId: string): SessionStopwatches {
  const entry = useMemo(
    () => entries.get(sessionId) ?? { stopwatches: new SessionStopwatches(sessionId), holders: 0 },
    [sessionId],
  );
  const { stopwatches } = entry;
  useEffect(() => {
    entries.set(sessionId, entry);
    entry.holders += 1;
    return () => {
      entry.holders -= 1;
      if (entry.holders === 0) entries.delete(sessionId);
    };
  }, [sessionId, entry]);
  const isRunning = useSessionsStore((state) => state.getSessionById(sessionId)?.status === 'in-progress');
  // The screen that lies on top times the same stopwatches: what it did with them has to be known before one is ended here.
  // They also stand still for as long as the session doesn't run, whoever has ended or canceled it.
  useFocusEffect(
    // biome-ignore lint/correctness/useExhaustiveDependencies: a session that starts or ends
    useCallback(() => {
      let isLeft = false;
      let timer: ReturnType<typeof setInterval> | undefined;
      void stopwatches
        .restore(() => isLeft)
        .then(() => {
          if (isLeft) return;
          timer = setInterval(() => stopwatches.advance(listedRateTargets(sessionId)), TICK_MS);
        });
      return () => {
        isLeft = true;
        clearInterval(timer);
      };
    }, [sessionId, stopwatches, isRunning]),
  );
  // Who comes back from that screen may press before the device has answered: what runs must not be started anew.
  const { isFocused } = useNavigation();
  useEffect(
    () =>
      onStopwatchesStored(() => {
        if (!isFocused()) void stopwatches.restore(isFocused);
      }),
    [stopwatches, isFocused],
  );
  return stopwatches;
}

export interface ShownStopwatch {
  readonly durationTimer: Stopwatch | undefined;
  readonly rateOpCurrentCount: number;
  readonly timerTick: number;
}

/** Draws anew with the target's own changes, and while its time runs. */
export function useTargetStopwatch(stopwatches: SessionStopwatches, targetId: string): ShownStopwatch {
  const { subscribe, timerOf, countOf } = stopwatches;
  const durationTimer = useSyncExternalStore(subscribe, () => timerOf(targetId));
  const rateOpCurrentCount = useSyncExternalStore(subscribe, () => countOf(targetId));
  const timerTick = useSyncExternalStore(subscribe, () =>
    timerOf(targetId)?.status === 'running' ? stopwatches.tick : 0,
  );
  return { durationTimer, rateOpCurrentCount, timerTick };
}
