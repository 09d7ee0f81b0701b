// The repeating series of one learner, read from the server. Whatever fails, the list that was loaded last stays.
import { useCallback, useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useConnectivity } from '../../../../components/hooks/useConnectivity';
import { useInFront } from '../../../../components/hooks/useInFront';
import { errorMessage } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { httpStatusOf, isNoResponseError } from '../../../../services/http/requestErrors';
import {
  type RecurringSeries,
  recurringScheduleService,
} from '../../../../services/sessions/series/recurringScheduleService';
import { trackSeriesGeneration } from '../../../../services/sessions/series/SeriesGenerationTracker';

export interface SeriesList {
  /** Null until something was loaded. */
  readonly series: readonly RecurringSeries[] | null;
  readonly isConnected: boolean;
  /**
   * True from the first render until the read is answered, and false without a connection. It is
   * also set when the screen goes behind another, so a return starts out as loading.
   */
  readonly isLoading: boolean;
  /**
   * Belongs to refresh alone; the read on opening and the polls leave it as it is.
   */
  readonly isRefreshing: boolean;
  /** Of the last read; null when it succeeded. */
  readonly error: unknown;
  /** The series whose missing sessions are being made. */
  readonly completing: ReadonlySet<string>;
  /**
   * Doesn't reject when the read fails: the failure ends up in `error`.
   */
  readonly refresh: () => Promise<void>;
  /**
   * Doesn't reject when the completion fails: the user gets an alert and the list is read again.
   */
  readonly complete: (seriesId: string) => Promise<void>;
}

const POLL_INTERVAL_MS = 15_000;
const NOT_COMPLETED_MESSAGE =
  "Couldn't create the rest of these sessions. Try again, or contact support if it keeps failing.";

const log = logger.child('SessionRecurrenceListScreen');

export function useSeriesList(patientId: string): SeriesList {
  const isConnected = useConnectivity();
  /** A session may have been scheduled with a repeat by the time that the screen comes back. */
  const isInFront = useInFront();
  // One state for both, so a successful read replaces the list and clears the error in a single
  // step, and a failed one can change the error alone.
  const [{ series, error }, setAnswer] = useState<Pick<SeriesList, 'series' | 'error'>>({
    series: null,
    error: null,
  });
  const [isLoading, setIsLoading] = useState(true);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const [completing, setCompleting] = useState<ReadonlySet<string>>(new Set());
  /** What a second press must not start again. */
  const running = useRef({ refresh: false, completing: new Set<string>() }).current;

  // Changes only with the learner. The effects below depend on it, so a new identity on each
  // render would make them read without end.
  const read = useCallback(() => recurringScheduleService.listRecurringSeries(patientId), [patientId]);
  const accept = useCallback(
    (loaded: readonly RecurringSeries[]) => setAnswer({ series: loaded, error: null }),
    [],
  );
  const fail = useCallback((failure: unknown, text: string) => {
    log.note(text, failure);
    setAnswer((answer) => ({ ...answer, error: failure }));
  }, []);

  useEffect(() => {
    setIsLoading(isConnected);
    if (!isConnected || !isInFront) return undefined;
    // Lowered by the cleanup, so an answer that arrives after the connection, the focus or the
    // learner has changed is dropped.
    let isCurrent = true;
    read()
      .then(
        (loaded) => isCurrent && accept(loaded),
        (failure) => isCurrent && fail(failure, 'recurring series read failed'),
      )
      .finally(() => isCurrent && setIsLoading(false));
    return () => {
      isCurrent = false;
    };
  }, [isConnected, isInFront, read, accept, fail]);

  // A plain boolean, so a poll that finds the series still generating leaves it true and the
  // interval keeps running; depending on `series` would restart the interval with each answer.
  const isPolling = isConnected && Boolean(series?.some(isGenerating));
  useEffect(() => {
    if (!isPolling) return undefined;
    let isCurrent = true;
    // A failed poll is only logged: no banner appears, the list stays, and the next tick tries
    // again.
    const timer = setInterval(() => {
      read().then(
        (loaded) => isCurrent && accept(loaded),
        (failure) => log.debug('recurring series poll failed', errorMessage(failure)),
      );
    }, POLL_INTERVAL_MS);
    return () => {
      isCurrent = false;
      clearInterval(timer);
    };
  }, [isPolling, read, accept]);

  const refresh = async () => {
    // The ref is set at once, whereas isRefreshing changes with the next render, too late for a
    // second press in between. Neither outcome of the read rejects, so the lines that reset both
    // are reached after a failure too.
    if (running.refresh) return;
    running.refresh = true;
    setIsRefreshing(true);
    await read().then(accept, (failure) => fail(failure, 'recurring series refresh failed'));
    running.refresh = false;
    setIsRefreshing(false);
  };
  const complete = async (seriesId: string) => {
    if (running.completing.has(seriesId)) return;
    running.completing.add(seriesId);
    // A copy, because React skips the render when it gets the same Set again, and because the
    // state must not change along with the ref.
    setCompleting(new Set(running.completing));
    try {
      await recurringScheduleService.completeGeneration(seriesId);
      // The id stays in `completing` during the tracking and the read after it, so the card keeps
      // its loading button until the fresh state of the series is there.
      await trackSeriesGeneration({ seriesIds: [seriesId], patientId, count: null });
    } catch (failure) {
      log.note('recurring series complete-generation failed', failure);
      Alert.alert('Error', completionFailureText(failure));
    }
    // Runs after a failure too, since some sessions may have been created by then. If this read
    // fails, list and error stay as they were.
    await read().then(accept, () => {});
    running.completing.delete(seriesId);
    setCompleting(new Set(running.completing));
  };
  return { series, isConnected, isLoading, isRefreshing, error, completing, refresh, complete };
}

const isGenerating = ({ generationState }: RecurringSeries) => generationState === 'generating';

/** The service's own refusals are written for the user; a failed request isn't. */
function completionFailureText(failure: unknown): string {
  // An HTTP status or a missing response marks a failed request, which gets the general text. An
  // error such as "The assignment is inactive." has neither, so its own message is shown.
  const isRequestFailure = httpStatusOf(failure) !== undefined || isNoResponseError(failure);
  return isRequestFailure ? NOT_COMPLETED_MESSAGE : errorMessage(failure, NOT_COMPLETED_MESSAGE);
}
