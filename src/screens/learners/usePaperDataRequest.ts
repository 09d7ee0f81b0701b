// Asks for the sheets and tells how it goes. Closing the dialog ends the request without a word.
import { useEffect, useRef, useState } from 'react';
import { Platform } from 'react-native';
import { useTimedBusyHold } from '../../components/hooks/useBusyHold';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import { useScopedToast, useToast } from '../../components/toasts/toastContext';
import { REPORT_EXPORT_TIMEOUT_MS } from '../../config/constants';
import { errorMessage } from '../../ground/logger/errorMessage';
import { isNetworkRequestFailed } from '../../ground/logger/failureShapes';
import { logger } from '../../ground/logger/logger';
import { PaperDataService } from '../../services/reports/PaperDataService';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';

/** Of the dialog that asks. */
export interface PaperDataRequestProps {
  readonly visible: boolean;
  readonly onClose: () => void;
  readonly patientId: string;
  readonly patientName: string;
  /** Null for the sheets of the learner as a whole. */
  readonly encounterAssignmentId: string | null;
  /** Of the session. */
  readonly providerName: string | null;
  readonly sessionStatus?: SessionStatus | null;
}

const RESULT_TOAST_MS = 6000;
/**
 * Longest that closeAndWait holds up the share. If finish is never called, the timer settles the
 * promise after 1.5 seconds instead.
 */
const DISMISSAL_LIMIT_MS = 1500;

const log = logger.child('GeneratePaperDataModal');

/**
 * Runs at most one request at a time. The controller in running is both the lock and the way to
 * end the request, while isGenerating drives what is shown and the busy hold.
 */
export function usePaperDataRequest(props: PaperDataRequestProps) {
  const { visible, onClose, patientId, patientName, encounterAssignmentId } = props;
  const [isGenerating, setIsGenerating] = useState(false);
  const running = useRef<AbortController | null>(null);
  const dismissal = useDismissalForShare(onClose);
  // Above the dialog while it is open; what outlives the dialog goes to the app's own host.
  const dialogToast = useScopedToast();
  const appToast = useToast();
  useTimedBusyHold(isGenerating, REPORT_EXPORT_TIMEOUT_MS);

  // Clears running at once instead of waiting for the aborted call to settle, so a new generate
  // can start straight away. The late finally of the old call then finds another controller, or
  // null, and leaves the state alone.
  const cancel = useEventCallback(() => {
    running.current?.abort();
    running.current = null;
    setIsGenerating(false);
  });
  useEffect(() => {
    // Hiding the dialog normally ends the request. While closeAndWait is closing it for the share
    // sheet, the request has to live on, so cancel is skipped. Opening it again resets that mark,
    // otherwise the next ordinary close wouldn't cancel.
    if (visible) dismissal.forget();
    else if (!dismissal.isUnderWay()) cancel();
  }, [visible, dismissal, cancel]);
  // On unmount the request is aborted without touching state.
  useEffect(() => () => running.current?.abort(), []);

  const generate = useEventCallback(async () => {
    // The ref changes at once, whereas isGenerating changes with the next render, so a quick
    // second press is stopped here.
    if (running.current) return;
    const request = new AbortController();
    running.current = request;
    setIsGenerating(true);
    dialogToast.showToast({ message: 'Generating paper data…', variant: 'loading' });
    const options = {
      signal: request.signal,
      // The busy state ends as soon as the sheets are ready, but running stays set until the
      // service call settles. A press in between, while the share is still going on, does nothing.
      onReady: () => {
        setIsGenerating(false);
        appToast.showToast({
          message: 'Paper data ready to share',
          variant: 'success',
          duration: RESULT_TOAST_MS,
        });
      },
      beforeShare: Platform.OS === 'ios' ? dismissal.closeAndWait : undefined,
    };
    try {
      if (encounterAssignmentId === null) {
        await PaperDataService.generatePdfForStudent(patientId, patientName, options);
      } else {
        const { providerName, sessionStatus } = props;
        await PaperDataService.generatePdfForSession(encounterAssignmentId, patientName, providerName ?? '', {
          ...options,
          sessionStatus,
        });
      }
      // On iOS closeAndWait may have asked for the close already, so onClose has to bear a second
      // call.
      if (!request.signal.aborted) onClose();
    } catch (error) {
      // An abort ends up here too when the service rejects because of it. It gets neither a log
      // entry nor a toast.
      if (request.signal.aborted) return;
      logFailure(error);
      dialogToast.showToast({
        message: 'Paper data generation failed',
        variant: 'error',
        duration: RESULT_TOAST_MS,
        action: { label: 'Try Again', onPress: () => void generate() },
      });
    } finally {
      // A request that was cancelled, and perhaps replaced, must not release the lock or the busy
      // state of its successor.
      if (running.current === request) {
        running.current = null;
        setIsGenerating(false);
      }
    }
  });
  return { isGenerating, generate, onDismissed: dismissal.finish };
}

/** On a phone the system's share sheet opens only once the dialog is gone. */
function useDismissalForShare(onClose: () => void) {
  const close = useEventCallback(onClose);
  // Built once per mount, so the effect that depends on this object doesn't run again with each
  // render. Its functions share isClosing and finish.
  const [dismissal] = useState(() => {
    let isClosing = false;
    let finish = () => {};
    return {
      isUnderWay: () => isClosing,
      forget: () => {
        isClosing = false;
      },
      // Looks finish up when it is called. Handing out the variable itself would pass on the empty
      // function from the start, and the wait would run to its limit.
      finish: () => finish(),
      closeAndWait: async () => {
        // A second call while closing returns at once and doesn't wait for the dismissal.
        if (isClosing) return;
        isClosing = true;
        // The promise and its resolver exist before close is called, so a dismissal that is
        // reported immediately still ends the wait.
        const dismissed = new Promise<void>((resolve) => {
          finish = resolve;
          setTimeout(resolve, DISMISSAL_LIMIT_MS);
        });
        close();
        await dismissed;
      },
    };
  });
  return dismissal;
}

/**
 * A request that failed on the network is logged as a note, anything else as an error with its
 * message and cause.
 */
function logFailure(error: unknown): void {
  if (isNetworkRequestFailed(error)) {
    log.note('Paper data PDF generation failed — request never reached the server');
  } else {
    log.error('Paper data PDF generation failed', { message: errorMessage(error) }, error);
  }
}
