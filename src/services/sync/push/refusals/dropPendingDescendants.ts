// A new record that the server refuses for good takes the queued records under it along: they can't stand alone.

import { databaseService } from '../../../../database/databaseService';
import { queuedDescendantsQuery } from '../../../../database/queue/observationChangeFeed';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import type { PushContext } from '../PushContext';
import { type DroppedChange, type DropReason, reportDroppedChange } from './reportDroppedChange';

const log = logger.child('Sync');

export async function dropPendingDescendants(
  change: DroppedChange,
  { sweptIds, beforeWrite }: PushContext,
  reason: Exclude<DropReason, 'submitted_session'> = 'refused_parent',
): Promise<void> {
  // Only a refused insert leaves its queued records without a row to hang off. For a refused
  // update or delete they stay in the queue.
  if (change.operation !== 'insert') return;
  for (const descendant of await readDescendants(change, reason)) {
    // The report comes before the removal: if the app ends in between, the change is still queued
    // and isn't lost unreported.
    await reportDroppedChange(descendant, reason);
    await databaseService.removePendingChange(descendant.id, { unconditional: true, beforeWrite });
    sweptIds.add(descendant.id);
  }
}

async function readDescendants(
  { tableName: table, recordId }: DroppedChange,
  reason: DropReason,
): Promise<DroppedChange[]> {
  try {
    // A parent that the server lacks has its descendants looked up by another query, which may be
    // null for a table; then there is nothing to drop.
    if (reason !== 'parent_not_on_server') {
      return await databaseService.getPendingClinicalDescendants(table, recordId);
    }
    const query = queuedDescendantsQuery(table, recordId);
    return query ? await databaseService.executeSql<DroppedChange>(query.sql, query.params) : [];
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.note(`[sync] could not read pending descendants of ${table}/${recordId}`, error);
    // A failed read counts as no descendants, so the caller can still settle the parent.
    return [];
  }
}
