// Deletes one row on the server. A row that isn't there any more counts as deleted.

import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { apiClient } from '../../../api/apiClient';
import { cycleVerifiedSubject } from '../../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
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
import { attestationRefusalFromOstrelError } from '../signatures/attestationRefusals';
import { isSubmittedSessionRefusal, versionConflictFromBody } from './versionConflicts';

const log = logger.child('Sync');

export async function pushDelete(
  table: string,
  id: string,
  signal: AbortSignal,
  hold?: PushHold,
): Promise<void> {
  try {
    const orgId = brevanPushOrgId();
    if (orgId !== null) {
      await deleteThroughPlatform(table, id, { orgId, signal, hold });
    } else {
      const expectSubject = cycleVerifiedSubject(signal);
      await apiClient.delete(`/tables/${table}/${id}`, { signal, expectSubject });
    }
    conflictOutcomeTelemetry.noteVersionlessDelete(table);
  } catch (error) {
    rethrowIfCancelled(error, signal);
    const refusal = submittedRefusalOf(error);
    if (refusal) throw refusal;
    if (httpStatusOf(error) === 404 || isMissingRecordError(error, table, id)) {
      dataTrace.lossEvent('delete_absent', { table, record_id: id }, 'info');
      return;
    }
    const isExpected =
      error instanceof SlotIdentityMismatchError ||
      (table === 'kvt_attestation' && attestationRefusalFromOstrelError(error) !== null);
    if (!isExpected) {
      const tags = isNoResponseError(error) ? [BREADCRUMB_ONLY] : authFailureLogTags(error);
      log.warn(`DELETE failed for ${table}/${id}:`, error, ...tags);
    }
    throw error;
  }
}

function submittedRefusalOf(error: unknown): VersionConflictError | null {
  if (error instanceof VersionConflictError) return error;
  if (httpStatusOf(error) !== 412) return null;
  const conflict = versionConflictFromBody((error as { response?: { data?: unknown } }).response?.data);
  return isSubmittedSessionRefusal(conflict) ? conflict : null;
}
