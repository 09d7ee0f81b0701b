// Deleting a goal deletes what hangs off it. On the server the goal has to go first: the other deletes of the same
// moment wait for it.

import type { PendingChange } from '../../../../database/base/types';
import { GOAL_DELETE_CASCADE } from './pushTables';

/** Deletes that belong together are queued no further apart. */
const BURST_STEP_MS = 5000;

const CASCADE_TABLES: ReadonlySet<string> = new Set(GOAL_DELETE_CASCADE.map(({ table }) => table));

/** From a change's id to the ids of the goal deletes that it waits for. */
export type GoalDeleteWaits = ReadonlyMap<string, ReadonlySet<string>>;

export function goalDeleteWaits(queue: readonly PendingChange[]): GoalDeleteWaits {
  const waits = new Map<string, Set<string>>();
  for (const change of queue) {
    if (change.tableName !== 'msemr_goal' || change.operation !== 'delete') continue;
    for (const { id, tableName } of goalDeleteBurst(change, queue)) {
      if (CASCADE_TABLES.has(tableName)) waits.set(id, (waits.get(id) ?? new Set()).add(change.id));
    }
  }
  return waits;
}

/** The other deletes that were queued together with the goal's. */
export function goalDeleteBurst(goalDelete: PendingChange, queue: readonly PendingChange[]): PendingChange[] {
  const end = Date.parse(goalDelete.createdAt);
  if (Number.isNaN(end)) return [];
  const deletes = queue
    .filter(({ operation }) => operation === 'delete')
    .map((change) => ({ change, at: Date.parse(change.createdAt) }))
    .filter(({ at }) => at <= end)
    .sort((a, b) => b.at - a.at);
  let start = end;
  for (const { at } of deletes) {
    if (start - at > BURST_STEP_MS) break;
    start = at;
  }
  return deletes
    .filter(({ change, at }) => at >= start && change.id !== goalDelete.id)
    .map(({ change }) => change);
}
