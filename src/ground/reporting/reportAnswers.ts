// Recognise the answers of the report server by their texts. The report client words a failed answer as
// "Server returned <status>: <body>".
import { isGatewayError } from '../../shared/calls/gatewayError';
import { errorMessage } from '../logger/errorMessage';

export const NO_REPORT_DATA_MESSAGE = 'There is no data for this learner in the selected date range.';
export const NO_EPISODE_OF_CARE_MESSAGE =
  'Could not find an episode of care for this patient. Please sync and try again.';

export interface ReportTemplateError {
  code: 'ReportTemplateMissing' | 'ReportServiceTypeNotSupported';
  message: string;
}

export function isNoReportDataError(error: unknown): boolean {
  const answer = errorMessage(error, '').replace(/^Server returned \d+:/, '');
  return answer.trim() === NO_REPORT_DATA_MESSAGE;
}

export function isNoEpisodeOfCareError(error: unknown): boolean {
  return errorMessage(error, '') === NO_EPISODE_OF_CARE_MESSAGE;
}

export function parseReportTemplateError(error: unknown): ReportTemplateError | undefined {
  const [, code, rest] =
    /^Server returned 400: (ReportTemplateMissing|ReportServiceTypeNotSupported):(.*)$/s.exec(
      errorMessage(error, ''),
    ) ?? [];
  const message = rest?.trim();
  return message ? { code: code as ReportTemplateError['code'], message } : undefined;
}

/** The status when a gateway answered in the place of the report server. */
export function gatewayStatusOf(error: unknown): number | undefined {
  const [, digits, body] = /^Server returned (\d{3}):(.*)$/s.exec(errorMessage(error, '')) ?? [];
  if (digits === undefined) return undefined;
  const status = Number(digits);
  return isGatewayError(status, body) ? status : undefined;
}
