// Settles a change of a row that the server has locked: a submitted one stays with the server's values, an inactive one
// goes.

import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';
import { updateRecordVersion } from '../../../../queries/records';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { noteWrittenRows } from '../../cycle/pullCounters';
import type { RowPush } from '../PushContext';
import type { RefusedCopy } from './serverCopies';
import { takeServerCopy } from './takeServerCopy';

export type LockedStatus = 'Submitted' | 'Inactive';

interface LockedRecordOptions {
  /** The server's version of the row. */
  version?: unknown;
  isNoticeHeld?: boolean;
}

const log = logger.child('Sync');

export async function handleServerLockedRecord(
  push: RowPush,
  status: LockedStatus,
  copy: RefusedCopy,
  { version, isNoticeHeld = false }: LockedRecordOptions = {},
): Promise<void> {
  // For 'Inactive' the local row is deleted. For 'Submitted' the server's version is stored first,
  // then its values are taken over.
  const { change, context } = push;
  const { id, tableName: table, recordId, revision } = change;
  const { beforeWrite } = context;
  try {
    if (status === 'Inactive') {
      await databaseService.transaction(async (tx) => {
        // Runs inside the transaction, so a throw here ends it before the row is deleted.
        beforeWrite();
        await tx.executeSql(`DELETE FROM ${quoteIdentifier(table)} WHERE id = ?`, [recordId]);
      });
      noteWrittenRows(1);
    } else if (typeof version === 'string' && version !== '') {
      await updateRecordVersion(table, recordId, version, beforeWrite);
    }
  } catch (error) {
    // Cancellation must reach the caller, or the change would be removed below after the sync was
    // called off.
    if (error instanceof SyncCancelledError) throw error;
    log.debug('handleServerLockedRecord', error);
  }
  // The server's values go in before the change leaves the queue. If the app ends between the two
  // steps, the change is still there to be settled again; the other way round, the refused values
  // would stay with nothing left to correct them.
  if (status !== 'Inactive') await takeServerCopy(push, copy, isNoticeHeld);
  await databaseService.removePendingChange(id, { revision, beforeWrite });
}
