// Asks the server for a report and tells how it goes. Leaving the screen ends the request without a word.
import { useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useTimedBusyHold } from '../../../components/hooks/useBusyHold';
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import { useDeadSessionState } from '../../../components/hooks/useDeadSessionState';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useToast } from '../../../components/toasts/toastContext';
import { type GraphLayout, REPORT_EXPORT_TIMEOUT_MS } from '../../../config/constants';
import { signInAsToContinueMessage } from '../../../services/auth/identity/SignInNeededError';
import { ReassessmentReportService } from '../../../services/reports/ReassessmentReportService';
import { REPORT_FAILED, reportFailure } from './reportFailure';

/**
 * The values of the current render. A missing patientId is answered with an alert; a missing
 * episodeOfCareId is passed on, and the service has to deal with it.
 */
export interface ReportGenerationOptions {
  readonly patientId?: string;
  readonly episodeOfCareId?: string;
  readonly isGraphs: boolean;
  readonly serviceType: number | null;
  readonly start: Date;
  readonly end: Date;
  readonly graphLayout: GraphLayout;
  /** The report has been handed over. */
  readonly onDone: () => void;
}

const GENERATING = 'Generating report…';
const READY_TOAST_MS = 6000;

export function useReportGeneration(options: ReportGenerationOptions) {
  const [isBusy, setIsBusy] = useState(false);
  // The latest request, kept in a ref because changing it must not cause a render. It stays set
  // after the request has ended; aborting it then does nothing.
  const running = useRef<AbortController | null>(null);
  const { showToast, hideToast } = useToast();
  const isConnected = useConnectivity();
  const deadSession = useDeadSessionState();
  useTimedBusyHold(isBusy, REPORT_EXPORT_TIMEOUT_MS);
  // Aborting also sets the signal that generate checks before it goes back or shows a failure, so
  // a request that ends later stays silent.
  const stop = useEventCallback(() => {
    running.current?.abort();
    // Neither a request that has ended nor the offer to repeat it outlives the screen.
    hideToast(GENERATING);
    hideToast(REPORT_FAILED);
  });
  // The effect does nothing but return stop as its cleanup, which React runs when the screen
  // unmounts.
  useEffect(() => stop, [stop]);

  // Patient, sign-in and connection are checked before anything changes, so a refused press leaves
  // a running request, the busy state and the toasts as they were.
  const generate = useEventCallback(async () => {
    if (isBusy) return;
    if (!options.patientId) {
      Alert.alert('Error', 'No patient selected. Please go back and try again.');
      return;
    }
    if (deadSession) {
      Alert.alert('Sign-in needed', signInAsToContinueMessage(deadSession.owner));
      return;
    }
    if (!isConnected) {
      Alert.alert(
        'No Internet Connection',
        'A network connection is required to generate the report. Please connect and try again.',
      );
      return;
    }
    // Busy already ends in onReady, so a new press can come while the earlier call is still
    // pending. That call is aborted here, before its place is taken.
    running.current?.abort();
    const request = new AbortController();
    running.current = request;
    setIsBusy(true);
    showToast({ message: GENERATING, variant: 'loading' });
    const { start, end, episodeOfCareId, isGraphs, serviceType, graphLayout } = options;
    try {
      await ReassessmentReportService.generateReport(start, end, episodeOfCareId, {
        serviceType,
        forceGraphsReport: isGraphs,
        graphLayout,
        signal: request.signal,
        // Busy ends as soon as the report is ready, without waiting for the whole call to finish.
        // Only the end of that call leads to onDone.
        onReady: () => {
          setIsBusy(false);
          showToast({ message: 'Report ready to share', variant: 'success', duration: READY_TOAST_MS });
        },
      });
      // After an abort the screen is gone or a newer request has taken over, so this one must not
      // navigate.
      if (!request.signal.aborted) options.onDone();
    } catch (error) {
      if (!request.signal.aborted) showToast(reportFailure(error, () => void generate()));
    } finally {
      // An older request that ends late must not clear the busy state of the one that replaced it.
      // After a plain failure the request is still the current one, and the button is freed.
      if (running.current === request) setIsBusy(false);
    }
  });
  return { isBusy, isConnected, generate };
}
