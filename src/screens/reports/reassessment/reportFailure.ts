// What the user reads when a report could not be made, and what the log keeps of it.
import type { ToastRequest } from '../../../components/toasts/toastContext';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { isNetworkRequestFailed } from '../../../ground/logger/failureShapes';
import { logger } from '../../../ground/logger/logger';
import {
  gatewayStatusOf,
  isNoEpisodeOfCareError,
  isNoReportDataError,
  NO_REPORT_DATA_MESSAGE,
  parseReportTemplateError,
} from '../../../ground/reporting/reportAnswers';
import { withoutAnswerText } from '../../../services/http/assertHttpOk';

/**
 * Exported because useReportGeneration takes this toast down by its text when the screen goes
 * away. Message and call must therefore share the constant.
 */
export const REPORT_FAILED = 'Report generation failed';

const FAILURE_TOAST_MS = 6000;
const REFUSAL_TOAST_MS = 10_000;

const log = logger.child('ReassessmentReportScreen');

/** Logs the failure. Only what may go better the next time is offered again. */
export function reportFailure(error: unknown, tryAgain: () => void): ToastRequest {
  // Shared by the two outcomes that offer another attempt: the request that failed on the network,
  // and whatever is left after all the checks below.
  const failed: ToastRequest = {
    message: REPORT_FAILED,
    variant: 'error',
    duration: FAILURE_TOAST_MS,
    action: { label: 'Try Again', onPress: tryAgain },
  };
  const note = (what: string, facts = {}) => log.note(`[Reassessment] ${what}`, facts);
  // The checks run from the most specific to the general, and the first match returns. The
  // expected outcomes are only noted; log.error is kept for what none of them explains.
  if (isNetworkRequestFailed(error)) {
    note('Generation failed — request never reached the server');
    return failed;
  }
  if (isNoReportDataError(error)) {
    note('No data in the selected date range');
    return { message: NO_REPORT_DATA_MESSAGE, variant: 'warning' };
  }
  if (isNoEpisodeOfCareError(error)) {
    note('No episode of care on this device yet');
    return { message: errorMessage(error), variant: 'warning' };
  }
  // A refusal shows the message parsed from the error and stays for ten seconds instead of six. It
  // has no retry button, as the same request would meet the same answer.
  const refusal = parseReportTemplateError(error);
  if (refusal) {
    note('Server refused the report', { code: refusal.code });
    return { message: refusal.message, variant: 'error', duration: REFUSAL_TOAST_MS, numberOfLines: 0 };
  }
  // Compared with undefined, so that any status found counts as an unavailable server. Without one
  // the cause is unknown, and the error is logged after passing through withoutAnswerText.
  const status = gatewayStatusOf(error);
  if (status !== undefined) note('Generation failed — the report server is unavailable', { status });
  else log.error('[Reassessment] Generation failed', withoutAnswerText(error));
  return failed;
}
