// The status of a session as far as its row alone tells it. The stored values may be labels or codes.
import { VALIDATION_STATUS_CODES } from '../../../config/optionSets';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import {
  isValidationPassed,
  optionLabel,
  type StoredOption,
  toAssignmentStatusName,
} from '../../../shared/text/optionLabels';

/** A session's data don't change these statuses. */
export const ROW_DECIDED_STATUSES: readonly SessionStatus[] = [
  'in-progress',
  'declined',
  'canceled',
  'submitted',
  'pending-validation',
  'validating',
  'inactive',
  'error',
  'draft',
];

const VALIDATION_LABELS = Object.values(VALIDATION_STATUS_CODES);

export function deriveSessionStatus(
  statuscode: StoredOption,
  validationStatus: StoredOption,
  cancellationReason?: string | null,
  submittedOn?: string | null,
): SessionStatus {
  const status = toAssignmentStatusName(statuscode);
  if (status === 'Canceled' || (!status && cancellationReason)) return 'canceled';
  if (status === 'Inactive') return 'inactive';
  if (status === 'Draft') return 'draft';
  if (status === 'Submitted' || (!status && submittedOn)) return 'submitted';
  switch (effectiveValidation(validationStatus)) {
    case 'Failed':
      return 'declined';
    case 'Pending':
      return status === 'Incomplete' ? 'incomplete' : 'pending-validation';
    case 'Validating':
      return 'validating';
    case 'Generating':
      return 'error';
  }
  switch (status) {
    case 'InProgress':
      return 'in-progress';
    case 'Incomplete':
      return 'incomplete';
    case 'ReadytoSubmit':
      return 'ready-to-submit';
    default:
      return 'scheduled';
  }
}

/** Nothing is ready before the server has validated it. */
export function presentReadyToSubmitStatus(
  status: SessionStatus,
  validationStatus: StoredOption,
): SessionStatus {
  return status === 'ready-to-submit' && !isValidationPassed(validationStatus)
    ? 'pending-validation'
    : status;
}

/** A verdict that this version doesn't know is none yet. */
function effectiveValidation(value: StoredOption): string | null {
  const label = optionLabel(value, VALIDATION_STATUS_CODES);
  if (value == null || value === '') return label;
  return label && VALIDATION_LABELS.includes(label) ? label : 'Pending';
}
