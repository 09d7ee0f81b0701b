// Deletes one row on the server. A row that isn't there any more counts as deleted.

import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { apiClient } from '../../../api/apiClient';
import { cycleVerifiedSubject } from '../../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
import { unansweredError } from '../../../http/refuseForeignAnswers';
import {
  authFailureLogTags,
  httpStatusOf,
  isMissingRecordError,
  isNoResponseError,
  rethrowIfCancelled,
} from '../../../http/requestErrors';
import { conflictOutcomeTelemetry } from '../../status/conflictOutcomeTelemetry';
import { VersionConflictError } from '../../status/VersionConflictError';
import type { PushHold } from '../order/pushHolds';
import { brevanPushOrgId } from '../platform/brevanPushRoute';
import { deleteThroughPlatform } from '../platform/platformRowPush';
import { isQuestionRefused } from '../refusals/pushVerdict';
import { attestationRefusalFromOstrelError } from '../signatures/attestationRefusals';
import { readServerCopy } from './serverRows';
import { isSubmittedSessionRefusal, versionConflictFromBody } from './versionConflicts';

const log = logger.child('Sync');

/**
 * Resolves when the row is deleted or found absent, and throws otherwise. The `catch` also handles
 * the error thrown for a doubtful answer, so that one passes through the same checks as a failed
 * request.
 */
export async function pushDelete(
  table: string,
  id: string,
  signal: AbortSignal,
  hold?: PushHold,
): Promise<void> {
  try {
    // An organisation id sends the delete through the platform; `null` means the direct API.
    const orgId = brevanPushOrgId();
    if (orgId !== null) {
      await deleteThroughPlatform(table, id, { orgId, signal, hold });
    } else {
      const expectSubject = cycleVerifiedSubject(signal);
      const answer = await apiClient.delete<unknown>(`/tables/${table}/${id}`, { signal, expectSubject });
      // An empty body is accepted without a further question. With anything else the row is read
      // back, and only a row that `isGone` confirms lets the delete pass.
      if (answer.data !== '' && !(await isGone(table, id, signal))) {
        throw unansweredError(answer, 'the row still there');
      }
    }
    conflictOutcomeTelemetry.noteVersionlessDelete(table);
  } catch (error) {
    // Cancellation goes first, so that it is neither logged as a failure nor followed by another
    // read.
    rethrowIfCancelled(error, signal);
    const refusal = submittedRefusalOf(error);
    if (refusal) throw refusal;
    // A bare 404 is not enough: unless the error itself names the record as missing, `isGone` has
    // to confirm it. Other statuses don't lead to that read.
    const isAbsent =
      isMissingRecordError(error, table, id) ||
      (httpStatusOf(error) === 404 && (await isGone(table, id, signal)));
    if (isAbsent) {
      dataTrace.lossEvent('delete_absent', { table, record_id: id }, 'info');
      return;
    }
    // Expected failures skip the warning but are still thrown, so the caller has to deal with
    // them.
    const isExpected =
      error instanceof SlotIdentityMismatchError ||
      (table === 'kvt_attestation' && attestationRefusalFromOstrelError(error) !== null);
    if (!isExpected) {
      // A request that got no response leaves only a breadcrumb.
      const tags = isNoResponseError(error) ? [BREADCRUMB_ONLY] : authFailureLogTags(error);
      log.warn(`DELETE failed for ${table}/${id}:`, error, ...tags);
    }
    throw error;
  }
}

/** Somebody on the way may have answered in the server's place: the row itself tells, unless the server lets nobody ask. */
const isGone = (table: string, id: string, signal: AbortSignal): Promise<boolean> =>
  readServerCopy(table, id, signal).then(
    (row) => row === null,
    // A server that has the table finds its list.
    (error) => isQuestionRefused(error) && httpStatusOf(error) !== 404,
  );

/**
 * A `VersionConflictError` is passed on as it is. Otherwise only a 412 whose body tells of a
 * submitted session counts; any other conflict gives null and goes on as an ordinary failure.
 */
function submittedRefusalOf(error: unknown): VersionConflictError | null {
  if (error instanceof VersionConflictError) return error;
  if (httpStatusOf(error) !== 412) return null;
  const conflict = versionConflictFromBody((error as { response?: { data?: unknown } }).response?.data);
  return isSubmittedSessionRefusal(conflict) ? conflict : null;
}
