// Makes the report of an objective's ABC observations and tells how it goes. Leaving the screen ends it.
import { useEffect, useRef, useState } from 'react';
import { useBusyHold } from '../../../components/hooks/useBusyHold';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useToast } from '../../../components/toasts/toastContext';
import { REPORT_EXPORT_TIMEOUT_MS } from '../../../config/constants';
import { toLoggableError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import {
  ABC_DATE_RANGES,
  type AbcDateRange,
  DEFAULT_ABC_DATE_RANGE_INDEX,
} from '../../../services/observations/abcDisplay';
import type { AbcReportHeader } from '../../../services/reports/buildAbcReportHtml';
import { exportAbcReport } from '../../../services/reports/exportAbcReport';

const log = logger.child('ObjectiveDetailsScreen');

/** `setRange` takes the days that the report on screen shows. */
export function useAbcReportExport(objectiveId: string, header: AbcReportHeader | null) {
  // The days are kept in a ref because nothing is drawn from them. An export takes the value that
  // stands when it starts, so a range chosen while it runs counts for the next one.
  const range = useRef(ABC_DATE_RANGES[DEFAULT_ABC_DATE_RANGE_INDEX] as AbcDateRange);
  // The controller of the export under way, or null when there is none. It both bars a second
  // export and lets the cleanup on unmount stop the first.
  const running = useRef<AbortController | null>(null);
  const [isExporting, setIsExporting] = useState(false);
  const { showToast } = useToast();
  useBusyHold(isExporting);
  // The ref is read when the cleanup runs, so it stops whichever export is under way at that
  // moment.
  useEffect(() => () => running.current?.abort(), []);

  const exportReport = useEventCallback(async () => {
    // The ref is set at once, whereas `isExporting` changes only with the next render, so two
    // quick presses would both get past a check of the state.
    if (!header || running.current) return;
    const request = new AbortController();
    running.current = request;
    setIsExporting(true);
    // A timeout and leaving the screen abort the same signal; this flag tells the catch block
    // which of the two it was.
    let hasTimedOut = false;
    const timer = setTimeout(() => {
      hasTimedOut = true;
      request.abort();
    }, REPORT_EXPORT_TIMEOUT_MS);
    showToast({ message: 'Preparing report…', variant: 'loading' });
    try {
      const report = exportAbcReport({
        goalId: objectiveId,
        range: range.current,
        header,
        signal: request.signal,
        // The time limit covers only the making of the report, so the timer stops here and the
        // rest of the export may take as long as it needs.
        onReady: () => {
          clearTimeout(timer);
          showToast({ message: 'Report ready to share', variant: 'success' });
        },
      });
      // The race ends the wait as soon as the signal aborts, even if the export itself settles
      // later or not at all.
      await Promise.race([report, rejectionOnAbort(request.signal)]);
    } catch (error) {
      if (request.signal.aborted && !hasTimedOut) {
        showToast({ message: 'Report export cancelled', variant: 'warning' });
        return;
      }
      log.error('ABC report export failed', toLoggableError(error));
      showToast({ message: "Couldn't export this report. Try again.", variant: 'error' });
    } finally {
      clearTimeout(timer);
      running.current = null;
      setIsExporting(false);
    }
  });
  const setRange = useEventCallback((shown: AbcDateRange) => {
    range.current = shown;
  });
  return { exportReport: () => void exportReport(), setRange };
}

/**
 * Never resolves, so in a race it can only end the wait by an abort. It must be called before the
 * signal aborts, since a listener added later isn't called.
 */
function rejectionOnAbort(signal: AbortSignal): Promise<never> {
  return new Promise((_resolve, reject) => {
    signal.addEventListener('abort', () => reject(new Error('Report export stopped')), { once: true });
  });
}
