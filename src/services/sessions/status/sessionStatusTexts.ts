// Why a session stands where it stands, in words for the clinician.

import { CANCELLATION_REASON_CODES } from '../../../config/optionSets';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { optionLabel, parseValidationStatus, type StoredOption } from '../../../shared/text/optionLabels';

/**
 * Follows other text after a space, so whatever stands before it must already be closed as a
 * sentence.
 */
const ASSISTANCE_SENTENCE =
  'Please update the session or reach out to your organization for assistance resolving this issue.';

export const SUBMIT_BLOCKED_TITLE = 'Session Cannot be Submitted';
/**
 * Doubles as the answer of `validationBlockMessage` for a failed validation. It already carries
 * the advice on assistance, so passing it through `withAssistanceSentence` would say that twice.
 */
export const DECLINED_SESSION_TEXT =
  'This session was declined, please update the session or reach out to your organization for assistance resolving this issue.';
export const VALIDATION_ERROR_TEXT =
  'The server could not validate this session. Reach out to your organization for assistance.';
export const VALIDATION_REARMING_TEXT =
  'The server could not validate this session. The app is asking it to try again — if this keeps happening, reach out to your organization for assistance.';
export const DATA_UPLOADING_TEXT = 'This session’s recorded data is still uploading. This can take a moment.';
export const DATA_SAVED_OFFLINE_TEXT =
  'Your device is offline. This session’s data is saved here and uploads when you are back online.';
export const BEFORE_END_TIME_TEXT =
  'This session cannot be submitted until after the end time of the session.';
export const SERVICE_DETAILS_MISSING_TEXT =
  'This session’s service details haven’t synced to this device yet. Sign & Submit will be available once they do.';
export const AWAITING_VALIDATION_TEXT =
  'Waiting for the server to validate this session. Sign & Submit will be available as soon as validation completes.';
export const AWAITING_VALIDATION_OFFLINE_TEXT =
  'Waiting for the server to validate this session. Your device is offline — the latest status will be checked as soon as you’re back online.';
export const ALREADY_SUBMITTED_TEXT = 'This session has already been submitted and is awaiting validation.';
export const PROVIDER_ONLY_TEXT = 'Only this session’s provider can sign and submit it.';
export const START_ONLY_ON_DAY_TEXT =
  'Start Session is only available on the day of the session. To add data for this past session, open the Observations tab, choose a target, then tap Observation and Edit.';

/**
 * This text and the next three are not exported: callers get them only through
 * `validationBlockMessage`. The two that mention Retry suit a place that offers such a button.
 */
const RETRY_UPLOADING_TEXT =
  'This session’s recorded data is still uploading. This can take a moment — tap Retry to check again once it finishes.';
const RETRY_VALIDATING_TEXT =
  'The server is still validating this session. This usually takes under a minute — tap Retry to check again.';
const WILL_REARM_TEXT =
  'The server could not validate this session. The app will ask the server to validate it again — if this keeps happening, reach out to your organization for assistance.';
const NOT_PASSED_TEXT =
  'This session has not passed validation yet, please sync the app or reach out to your organization for assistance resolving this issue.';

/** By the option names of `kvt_cancellationreason`. */
export const CANCELLATION_REASON_LABELS: Readonly<Record<string, string>> = {
  ProviderCancellation: 'Provider cancellation',
  StudentAbsence: 'Learner absence',
  LearnerAbsence: 'Learner absence',
  StudentUnavailable: 'Learner unavailable',
  LearnerUnavailable: 'Learner unavailable',
  MandateCompletedThisWeek: 'Mandate completed this week',
  SchoolClosure: 'School closure',
  SchoolEventTrip: 'School event trip',
  Holiday: 'Holiday',
};

/**
 * Takes a stored code as well as an option name. What `optionLabel` can't resolve is kept as it
 * came, and a name without an entry in the table is shown unchanged, so an unknown reason still
 * appears. A missing or empty reason gives an empty string.
 */
export function cancellationReasonLabel(reason: string | null | undefined): string {
  if (!reason) return '';
  const name = optionLabel(reason, CANCELLATION_REASON_CODES) ?? reason;
  // `Object.hasOwn` keeps a reason such as "constructor" from finding a member that each object
  // inherits.
  return Object.hasOwn(CANCELLATION_REASON_LABELS, name) ? (CANCELLATION_REASON_LABELS[name] ?? name) : name;
}

/**
 * A canceled or declined session gets a sentence even when no reason is known; an incomplete one
 * gets null then, as do the remaining statuses. Only the reason that belongs to the status is
 * read.
 */
export function statusReasonText(
  status: SessionStatus,
  cancellationReason?: string | null,
  declinedReason?: string | null,
  incompleteReason?: string | null,
): string | null {
  switch (status) {
    case 'canceled':
      // The name `SchoolClosure` ends up as "This session was canceled: School closure". Without a
      // reason the label is empty and `withReason` drops the colon.
      return withReason('This session was canceled', cancellationReasonLabel(cancellationReason));
    case 'declined':
      return withReason('This session was declined', declinedReason);
    case 'incomplete':
      // The reason is joined without a colon, so it has to read on from "incomplete".
      return incompleteReason ? `This session is incomplete ${incompleteReason}` : null;
    default:
      return null;
  }
}

/** Adds what the clinician can do about it. */
export function withAssistanceSentence(text: string): string {
  // Trailing blanks go first, or the test for a closing mark would miss it and add a second one.
  // "Declined: wrong day " becomes "Declined: wrong day." before the advice, while "Wrong day?"
  // keeps its question mark.
  const sentence = text.trimEnd();
  return `${sentence}${/[.!?]$/.test(sentence) ? '' : '.'} ${ASSISTANCE_SENTENCE}`;
}

/** Why a session can't be submitted yet. `rearming`: the server will be asked to validate it again. */
export function validationBlockMessage(
  validationStatus: StoredOption,
  uploading = false,
  rearming = false,
): string {
  const verdict = parseValidationStatus(validationStatus);
  // A failed validation outranks a running upload: the clinician is told to update the session,
  // not to wait. For the other verdicts the upload comes first, even after an error.
  if (verdict === 'Failed') return DECLINED_SESSION_TEXT;
  if (uploading) return RETRY_UPLOADING_TEXT;
  switch (verdict) {
    case 'Pending':
    case 'Validating':
    case 'Generating':
      return RETRY_VALIDATING_TEXT;
    case 'Error':
      // The only verdict for which `rearming` matters.
      return rearming ? WILL_REARM_TEXT : VALIDATION_ERROR_TEXT;
    default:
      // Also takes a stored status that yields none of the verdicts above.
      return NOT_PASSED_TEXT;
  }
}

/**
 * An empty reason counts as none. As a const it exists only once the module has loaded, which is
 * enough because `statusReasonText` reads it when called.
 */
const withReason = (text: string, reason: string | null | undefined): string =>
  reason ? `${text}: ${reason}` : text;
