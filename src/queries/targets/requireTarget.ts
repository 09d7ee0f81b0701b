// A colleague may remove a target while somebody still edits it. What is written for it then has nowhere to show, and the
// server refuses most of it; so every writer looks for the target first, in its own transaction.
import { IN_ID_LIST, idInAnyCase } from '../../database/base/idList';
import type { TableName } from '../../database/tables/schema/TABLES';
import type { QueuedWriter } from '../queuedWrites';

/** Nothing was written. The message is meant for the user. */
export class TargetGoneError extends Error {
  override readonly name = 'TargetGoneError';

  constructor(what = 'target') {
    super(`This ${what} was removed in the meantime.`);
  }
}

export const requireTarget = (
  tx: QueuedWriter,
  id: string,
  table: 'msemr_goal' | 'msemr_plandefinitiongoal' = 'msemr_goal',
): Promise<void> => requireRow(tx, table, id, 'target');

/** A behaviour of a learner is a care plan. */
export const requireBehavior = (tx: QueuedWriter, carePlanId: string): Promise<void> =>
  requireRow(tx, 'msemr_careplan', carePlanId, 'behavior');

async function requireRow(tx: QueuedWriter, table: TableName, id: string, what: string): Promise<void> {
  const [known] = await tx.executeSql(`SELECT 1 FROM ${table} WHERE id ${IN_ID_LIST}`, [idInAnyCase(id)]);
  if (!known) throw new TargetGoneError(what);
}
