// The server refused data because their session is submitted: the device shows it so until the next pull brings the row.

import { SESSION_STATUS_CODES } from '../../../../config/optionSets';
import type { PendingChange } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { findObservationSessionId } from '../../../../database/queue/observationChangeFeed';
import { NOT_PENDING_GUARD_SQL } from '../../../../database/tables/serverRowWriter';
import { errorMessage } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { sqlLowerNotIn, withOptionSetCodes } from '../../../../shared/text/sqlText';
import { noteWrittenRows } from '../../cycle/pullCounters';
import type { PushContext } from '../PushContext';

const ASSIGNMENT = 'kvt_encounterassignment';
/**
 * A session in one of these statuses keeps it: the update below must not turn, say, a canceled
 * session into a submitted one.
 */
const SETTLED_SESSION_STATUSES = withOptionSetCodes(SESSION_STATUS_CODES, [
  'Submitted',
  'Canceled',
  'Inactive',
  'PendingDelete',
]);

const log = logger.child('Sync');

export async function holdSessionAsSubmitted(
  { tableName: table, recordId, operation, deletedFromSessionId }: PendingChange,
  { beforeWrite }: Pick<PushContext, 'beforeWrite'>,
): Promise<void> {
  try {
    // A deleted row may no longer be here to lead to its session, so a delete brings the session
    // id along in the change itself.
    const sessionId =
      operation === 'delete'
        ? deletedFromSessionId
        : await findObservationSessionId(databaseService, table, recordId);
    if (!sessionId) return;
    await databaseService.transaction(async (tx) => {
      beforeWrite();
      // The NULL test is needed because NOT IN yields NULL for a missing status, and the row would
      // be skipped. The guard takes the table and the id as the last two parameters, and leaves a
      // session with a waiting change of its own alone.
      await tx.executeSql(
        `UPDATE ${ASSIGNMENT} SET statuscode = 'Submitted'
         WHERE id = ? AND (statuscode IS NULL OR ${sqlLowerNotIn('statuscode', SETTLED_SESSION_STATUSES)})
           AND ${NOT_PENDING_GUARD_SQL}`,
        [sessionId, ASSIGNMENT, sessionId],
      );
    });
    noteWrittenRows(1);
  } catch (error) {
    // Other failures are only logged: the status shown here is provisional, and settling the
    // refused change must not depend on it.
    if (error instanceof SyncCancelledError) throw error;
    log.note(
      `[sync] could not hold the session of refused ${table}/${recordId} as submitted: ${errorMessage(error)}`,
    );
  }
}
