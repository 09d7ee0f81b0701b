// What a session's status allows, and which status is shown where the server's verdict changes it.
import { DIRECT_TREATMENT_ENCOUNTER_CLASSES } from '../../../config/sessionCodes';
import { idsEqual } from '../../../shared/ids/idsEqual';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import {
  isValidationError,
  type StoredOption,
  toAssignmentStatusName,
} from '../../../shared/text/optionLabels';

export interface StatusFields {
  readonly status: SessionStatus;
  readonly validationStatus?: string | null;
  readonly assignmentStatus?: string | null;
}

/** The server has yet to decide on such sessions. */
export const WAITING_STATUSES: readonly SessionStatus[] = ['pending-validation', 'validating'];
/** Nothing is left to do for such sessions. */
export const CLOSED_STATUSES: readonly SessionStatus[] = [
  'submitted',
  'canceled',
  'inactive',
  'error',
  'draft',
];
const STARTED: readonly SessionStatus[] = [
  'in-progress',
  'incomplete',
  'ready-to-submit',
  'submitted',
  ...WAITING_STATUSES,
];

/** Stored while a session still can be ended; a row without a status tells of no end. */
const UNENDED_ASSIGNMENT_STATUSES: readonly (string | null)[] = [null, 'Scheduled', 'InProgress'];

export const CLOSED_ASSIGNMENT_STATUSES: readonly string[] = [
  'Canceled',
  'Submitted',
  'Inactive',
  'PendingDelete',
];

/** A session that the server refused waits for nothing any more. */
export function applyDeclinedOverride({ status, validationStatus }: StatusFields): SessionStatus {
  const isRefused =
    validationStatus === 'Failed' && (status === 'ready-to-submit' || WAITING_STATUSES.includes(status));
  return isRefused ? 'declined' : status;
}

/** The status that screens show. */
export function resolveDisplayStatus(session: StatusFields): SessionStatus {
  const status = applyDeclinedOverride(session);
  const isUntouched = session.assignmentStatus === 'Scheduled' && session.validationStatus === 'Pending';
  return isUntouched && status !== 'canceled' ? 'scheduled' : status;
}

export const isAwaitingValidation = (status: SessionStatus, validationStatus: StoredOption): boolean =>
  WAITING_STATUSES.includes(status) && !isValidationError(validationStatus);

export const isSessionOpen = (status: SessionStatus): boolean =>
  !CLOSED_STATUSES.includes(status) && !WAITING_STATUSES.includes(status);

export const isSessionEditable = (status: SessionStatus, isOwner = true, readOnly = false): boolean =>
  !readOnly && isOwner && status !== 'validating' && !CLOSED_STATUSES.includes(status);

export const isColleaguesSession = (
  { practitionerId }: { readonly practitionerId?: string },
  userId: string | null,
): boolean => Boolean(practitionerId && userId) && !idsEqual(practitionerId, userId);

/** A session that runs on this device is one's own until it ends, whoever it was given to meanwhile. */
export const isSessionOwner = (
  { status, practitionerId }: { readonly status: SessionStatus; readonly practitionerId?: string },
  userId: string | null,
): boolean => status === 'in-progress' || idsEqual(practitionerId, userId);

export const hasSessionStarted = (status: SessionStatus, actualStartTime?: string | null): boolean =>
  Boolean(actualStartTime) || STARTED.includes(status);

/** As a screen has the session: its end is on offer. */
export const isSessionRunning = ({
  status,
  assignmentStatus,
}: Pick<StatusFields, 'status' | 'assignmentStatus'>): boolean =>
  status === 'in-progress' || toAssignmentStatusName(assignmentStatus) === 'InProgress';

/** As the session is stored. The end that another device has recorded stays, and so does a cancellation. */
export const hasSessionEnded = (assignmentStatus: StoredOption): boolean =>
  !UNENDED_ASSIGNMENT_STATUSES.includes(toAssignmentStatusName(assignmentStatus));

/** As the session is stored: whatever was begun before it was canceled, submitted or deactivated changes it no more. */
export const isClosedAssignment = (assignmentStatus: StoredOption): boolean =>
  CLOSED_ASSIGNMENT_STATUSES.includes(toAssignmentStatusName(assignmentStatus) ?? '');

export const isCanceledStatus = (status: SessionStatus): boolean => status === 'canceled';

export const isSubmittedAssignment = (
  assignmentStatus: string | null | undefined,
  submittedOn: string | null | undefined,
): boolean => assignmentStatus === 'Submitted' && Boolean(submittedOn);

export const isDirectTreatmentClass = (encounterClass: string | null | undefined): boolean =>
  DIRECT_TREATMENT_ENCOUNTER_CLASSES.has(encounterClass ?? '');
