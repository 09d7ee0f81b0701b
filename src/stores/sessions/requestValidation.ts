// Sends a session that holds all it needs to validation: one that was never ready, as when its note was written on another
// device than the one that ended it, one without a verdict, and, once an hour, one whose validation failed with an error.
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { logger } from '../../ground/logger/logger';
import { rewriteSession, type SessionFields } from '../../queries/sessions/sessions';
import { readStoredStatus, type StoredStatus } from '../../services/sessions/status/readStoredStatus';
import {
  clearValidationRearmed,
  markValidationRearmed,
  mayRearmValidation,
} from '../../services/sessions/status/validationRearms';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { syncService } from '../../services/sync/syncService';
import { idsEqual } from '../../shared/ids/idsEqual';
import { useAuthStore } from '../auth/useAuthStore';
import type { Session } from './SessionsState';

const log = logger.child('SessionsStore');

/** Gives whether the session, whose data are complete, now waits for a new verdict. Never rejects. */
export async function requestValidation(
  { id, practitionerId }: Session,
  row: StoredStatus,
): Promise<boolean> {
  const isOwner = idsEqual(practitionerId, useAuthStore.getState().userId);
  if (isOwner && row.assignmentStatus === 'Incomplete') {
    return writePending(id, row, 'ready DB write failed:', { statuscode: 'ReadytoSubmit' });
  }
  if (!row.validationStatus) {
    if (row.assignmentStatus !== 'ReadytoSubmit' || !isOwner) return false;
    return writePending(id, row, 'validation kick DB write failed:');
  }
  if (row.validationStatus !== 'Error' || !mayRearmValidation(id, row.assignmentStatus, isOwner))
    return false;
  markValidationRearmed(id);
  const isWritten = await writePending(id, row, 'Error re-arm DB write failed:');
  if (isWritten) log.note('re-armed server validation over an Error verdict');
  else clearValidationRearmed(id);
  return isWritten;
}

async function writePending(
  id: string,
  row: StoredStatus,
  failureText: string,
  fields: SessionFields = {},
): Promise<boolean> {
  const beforeWrite = guardCurrentConnectionGeneration();
  try {
    const written = await rewriteSession(id, async () => {
      beforeWrite();
      const now = await readStoredStatus(id);
      // Otherwise it was submitted or judged since the row was read.
      const isSame =
        now?.assignmentStatus === row.assignmentStatus && now?.validationStatus === row.validationStatus;
      return isSame ? { fields: { ...fields, kvt_validationstatus: 'Pending' } } : null;
    });
    if (!written) return false;
    if (syncService.getIsOnline()) onlineValidationStatusService.enqueue(id);
    return true;
  } catch (error) {
    log.warn(failureText, error);
    return false;
  }
}
