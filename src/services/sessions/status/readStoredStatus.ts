// How the row of a session stands now, in the words of the interface.
import { SESSION_STATUS_OPTIONS } from '../../../config/optionSets';
import { getAssignmentStatusForEncounter } from '../../../queries/sessions/sessions';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { parseValidationStatus } from '../../../shared/text/optionLabels';
import { labelOrStored } from '../list/toSession';
import { deriveSessionStatus, ROW_DECIDED_STATUSES } from './deriveSessionStatus';

export interface StoredStatus {
  readonly status: SessionStatus;
  readonly assignmentStatus: string | undefined;
  readonly validationStatus: string | undefined;
  readonly declinedReason: string | undefined;
  /** The session's data don't change the status. */
  readonly isDecided: boolean;
}

/** Null when the session is not on this device. */
export async function readStoredStatus(sessionId: string): Promise<StoredStatus | null> {
  const row = await getAssignmentStatusForEncounter(sessionId);
  if (!row) return null;
  const validation = row.validationStatus?.trim() || null;
  const status = deriveSessionStatus(row.statuscode, validation, row.cancellationReason, row.submittedOn);
  return {
    status,
    assignmentStatus: labelOrStored(row.statuscode, SESSION_STATUS_OPTIONS),
    validationStatus: parseValidationStatus(validation) ?? undefined,
    declinedReason: row.declinedReason ?? undefined,
    isDecided: status !== 'in-progress' && ROW_DECIDED_STATUSES.includes(status),
  };
}
