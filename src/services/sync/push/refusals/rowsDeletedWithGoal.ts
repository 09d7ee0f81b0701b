// Finds the queued deletes that went with the delete of a goal, by what the server still holds under it.

import type { PendingChange } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { chunked } from '../../../../shared/chunked';
import { fieldValue } from '../../conflict/rowFields';
import { goalDeleteBurst } from '../order/goalDeletes';
import { GOAL_DELETE_CASCADE } from '../order/pushTables';
import { readServerCopy } from '../rows/serverRows';

/**
 * Picks, from the deletes queued in one burst with a goal's delete, those whose server copy still
 * points at the goal, its care team or a row already picked. Each match becomes an owner for the
 * cascade steps that follow, so GOAL_DELETE_CASCADE must list a table before those that hang off
 * it. Ids are compared in lower case throughout.
 */
export interface RefusedRow {
  change: PendingChange;
  /** The row as the server holds it. */
  copy: ServerRecord | null;
}

const READS_AT_ONCE = 8;

export async function rowsDeletedWithGoal(
  goalDelete: PendingChange,
  goal: ServerRecord,
  signal: AbortSignal,
): Promise<RefusedRow[]> {
  if (Number.isNaN(Date.parse(goalDelete.createdAt))) {
    throw new Error('the target delete has no queue time to read its rows from');
  }
  const burst = goalDeleteBurst(goalDelete, await databaseService.getPendingChanges());
  const owners = new Map<string, Set<string>>();
  const addOwner = (table: string, id: string | null) => {
    if (id !== null) owners.set(table, (owners.get(table) ?? new Set()).add(id));
  };
  addOwner('msemr_goal', goalDelete.recordId.toLowerCase());
  // A goal without a care team adds no owner here, and steps that look for one are skipped.
  addOwner('msemr_careteam', textOf(goal, 'kvt_careteam_id'));

  const found: RefusedRow[] = [];
  for (const { table, column, ownerTable } of GOAL_DELETE_CASCADE) {
    const ownerIds = owners.get(ownerTable);
    if (!ownerIds) continue;
    // Where the cascade column is the row's own id, ownership is known from the queue, which
    // spares needless server reads.
    const deletes = burst.filter(
      ({ tableName, recordId }) =>
        tableName === table && (column !== 'id' || ownerIds.has(recordId.toLowerCase())),
    );
    // 20 deletes are read as 8, 8 and 4, each group after the one before. One failed read rejects
    // the whole call.
    for (const chunk of chunked(deletes, READS_AT_ONCE)) {
      const copies = await Promise.all(chunk.map(({ recordId }) => readServerCopy(table, recordId, signal)));
      for (const [index, change] of chunk.entries()) {
        // Promise.all keeps the order of its input, so the index pairs each copy with its change.
        const copy = copies[index];
        const owner = copy ? textOf(copy, column) : null;
        if (!copy || owner === null || !ownerIds.has(owner)) continue;
        found.push({ change, copy });
        addOwner(table, change.recordId.toLowerCase());
      }
    }
  }
  return found;
}

function textOf(row: ServerRecord, column: string): string | null {
  // An empty or non-text value counts as no owner.
  const value = fieldValue(row, column);
  return typeof value === 'string' && value !== '' ? value.toLowerCase() : null;
}
