// Tells on the home screen when the sessions of a repeating series are there, or when some could not be made.
import { useEffect } from 'react';
import { AppState } from 'react-native';
import { useConnectivity } from '../../components/hooks/useConnectivity';
import { useIsOpen } from '../../components/hooks/useIsOpen';
import { type ToastRequest, useScopedToast } from '../../components/toasts/toastContext';
import { logger } from '../../ground/logger/logger';
import {
  checkTrackedSeries,
  type EndedGeneration,
} from '../../services/sessions/series/SeriesGenerationTracker';
import { syncService } from '../../services/sync/syncService';
import { seriesReadyMessage } from '../../shared/sessions/seriesTexts';

const CHECK_INTERVAL_MS = 30_000;
const STALLED_DURATION_MS = 10_000;
const RUNNING_SYNC_LIMIT_MS = 60_000;

const log = logger.child('HomeDashboardScreen');

export function useSeriesResults(): void {
  const isConnected = useConnectivity();
  const { showToast } = useScopedToast();
  const isOpen = useIsOpen();
  useEffect(() => {
    if (!isConnected) return undefined;
    let isChecking = false;
    const check = async () => {
      if (isChecking || AppState.currentState !== 'active') return;
      isChecking = true;
      try {
        await checkTrackedSeries(async (ended) => {
          await bringSessions();
          // Also when the connection is gone by now. Whoever has left hears of them another time.
          if (!isOpen()) return false;
          for (const generation of stalledLast(ended)) showToast(resultToast(generation));
          return true;
        });
      } catch (error) {
        log.debug('repeating sessions not checked', error);
      } finally {
        isChecking = false;
      }
    };
    void check();
    const timer = setInterval(() => void check(), CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [isConnected, showToast, isOpen]);
}

/** A sync that runs already may have asked for sessions before these were made. */
async function bringSessions(): Promise<void> {
  await syncService.waitForSyncSettled(RUNNING_SYNC_LIMIT_MS);
  await syncService.sync('recurring-series-created');
}

/** A toast replaces the one before it: what needs the user has to stay. */
function stalledLast(ended: readonly EndedGeneration[]): EndedGeneration[] {
  const isStalled = ({ state }: EndedGeneration) => Number(state === 'stalled');
  return ended.toSorted((first, second) => isStalled(first) - isStalled(second));
}

export function resultToast(generation: EndedGeneration): ToastRequest {
  if (generation.state === 'stalled') {
    return {
      message:
        "Some repeating sessions couldn't be created. Open Repeating sessions on the learner's profile to create the rest.",
      variant: 'warning',
      duration: STALLED_DURATION_MS,
      numberOfLines: 0,
    };
  }
  return { message: seriesReadyMessage(generation.count), variant: 'success' };
}
