// Downloads history older than what the device holds: choose a month, ask how much that is, fetch it.
import { useEffect, useRef, useState } from 'react';
import { useShownSync } from '../../../components/hooks/useShownSync';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import {
  type BackdatedCheckpoint,
  backdatedSyncCheckpointKey,
} from '../../../services/sync/backfill/backfillCheckpoint';
import type { BackdatedPullProgress } from '../../../services/sync/pull/owed/runBackdatedPull';
import { historicalSyncFloorMonth } from '../../../services/sync/pull/requests/pullScope';
import { isRunningStatus } from '../../../services/sync/scheduler/SyncStatus';
import { syncService } from '../../../services/sync/syncService';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import type { SyncState } from '../../../stores/useSyncStore';
import { fetchSyncCount, type SyncCount } from './fetchSyncCount';
import { countFailureText, historyFailureText } from './historyErrors';
import { clampMonth, currentMonth, monthsHeld, monthText } from './historyMonths';

/**
 * A successful check leads from 'pick' to 'ready', a failed one stays in 'pick'. `start` leads to
 * 'syncing' and from there to 'done', to 'error', or back to 'ready' when cancelled.
 */
export type HistoryPhase = 'pick' | 'ready' | 'syncing' | 'done' | 'error';

export function useHistoricalSync() {
  const [phase, setPhase] = useState<HistoryPhase>('pick');
  const [month, setMonth] = useState(currentMonth);
  const [isChecking, setIsChecking] = useState(false);
  const [count, setCount] = useState<SyncCount | null>(null);
  const [errorText, setErrorText] = useState<string | null>(null);
  const [progress, setProgress] = useState<BackdatedPullProgress | null>(null);
  const [failedTables, setFailedTables] = useState(0);
  // Kept in a ref and read on render. `start` writes it in the same pass as `setPhase`, so the
  // render that shows 'syncing' already returns the new time.
  const startedAt = useRef(0);
  // Shared by check and download: a step, a cancel or leaving the screen aborts whichever run came
  // last.
  const controller = useRef(new AbortController());
  useEffect(() => () => controller.current.abort(), []);
  // Both change with the runs that the sync's state tells of, also with those in the background.
  const isBackfillOwed = useShownSync(() => readCheckpoint() !== null);
  const floor = useShownSync(historicalSyncFloorMonth);
  const selectable = clampMonth(month, floor);
  // Setting state while rendering makes React render again at once, and this settles because
  // clamping a clamped month changes nothing. If the floor moves to 24290 while 24295 is chosen,
  // the month becomes 24289. Outside 'pick' and during a check the month must stay, since the
  // count belongs to it.
  if (phase === 'pick' && !isChecking && month !== selectable) setMonth(selectable);

  // An aborted controller stays aborted, so each run needs a new one.
  const renewController = () => {
    controller.current = new AbortController();
    return controller.current;
  };

  // The count holds for one month only, so a step discards it along with any error and requires a
  // new check.
  const stepMonth = (step: 1 | -1) => {
    controller.current.abort();
    setIsChecking(false);
    setCount(null);
    setErrorText(null);
    setPhase('pick');
    setMonth(clampMonth(month + step, floor));
  };

  const check = async () => {
    const own = renewController();
    setIsChecking(true);
    setErrorText(null);
    try {
      const answer = await fetchSyncCount(`${monthText(month)}-01`, own.signal);
      // The answer may arrive after a step or after the screen has gone; it must not be stored for
      // another month.
      if (own.signal.aborted) return;
      setCount(answer);
      setPhase('ready');
    } catch (error) {
      if (!own.signal.aborted) setErrorText(countFailureText(error));
    } finally {
      // Compares controllers because a newer check may have begun since; the older one must not
      // take away its spinner.
      if (controller.current === own) setIsChecking(false);
    }
  };

  const start = async () => {
    if (!count) return;
    const own = renewController();
    setPhase('syncing');
    setProgress(null);
    startedAt.current = Date.now();
    // With 24302 as the current month and 24290 chosen, 12 months are wanted.
    const wanted = Math.max(0, currentMonth() - month);
    const held = monthsHeld(floor, readCheckpoint());
    try {
      // The last argument is given only when part of the span is held: 6 of 12 passes 6, while 0
      // or 12 passes undefined. Failures of single tables do not throw; they are counted and the
      // phase still becomes 'done'.
      const { failures } = await syncService.syncBackdated(
        `${monthText(month)}-01T00:00:00.000Z`,
        { ...count.tables },
        setProgress,
        own.signal,
        undefined,
        undefined,
        held > 0 && held < wanted ? held : undefined,
      );
      setFailedTables(failures.length);
      setPhase('done');
    } catch (error) {
      // The signal is checked too, because an aborted run may end in some other error, which
      // should not be shown as a failure.
      if (error instanceof SyncCancelledError || own.signal.aborted) {
        setProgress(null);
        setPhase('ready');
        return;
      }
      setErrorText(historyFailureText(error));
      setPhase('error');
    }
  };

  return {
    phase,
    floor,
    month,
    isChecking,
    count,
    errorText,
    progress,
    failedTables,
    isBackfillOwed,
    startedAt: startedAt.current,
    stepMonth,
    // The promises can be dropped because both functions catch the errors of their requests
    // themselves.
    check: () => void check(),
    start: () => void start(),
    cancel: () => controller.current.abort(),
    goBackToReady: () => setPhase('ready'),
  };
}

/** Also while one only begins: the download would be refused. */
export const isAnySyncRunning = ({ status, syncInFlight }: SyncState): boolean =>
  syncInFlight || isRunningStatus(status);

/**
 * Derived from the hook, so a change to what it returns reaches the components that take
 * `history`.
 */
export type HistoricalSync = ReturnType<typeof useHistoricalSync>;

/**
 * Storage is read on each call, and a missing entry becomes null, which the test for an owed
 * backfill relies on.
 */
const readCheckpoint = (): BackdatedCheckpoint | null =>
  preferencesStorage.getObject<BackdatedCheckpoint | null>(backdatedSyncCheckpointKey()) ?? null;
