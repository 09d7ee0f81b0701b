// Replaces the comment of an observation that is being pushed, unless the user has changed it meanwhile or another push
// has the row.

import type { SqlTransaction, SqlValue } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isPushHoldActive } from '../push/order/pushHolds';
import type { RowPush } from '../push/PushContext';

/** True once the new text stands; `whenReplaced` then runs in the same transaction. */
export async function replaceValueText(
  { change, context, hold }: RowPush,
  before: SqlValue,
  text: string,
  whenReplaced?: (tx: SqlTransaction) => Promise<void>,
): Promise<boolean> {
  let isReplaced = false;
  await databaseService.transaction(async (tx) => {
    context.beforeWrite();
    if (!isPushHoldActive(hold)) return;
    await tx.executeSql(
      'UPDATE msemr_observation SET kvtemr_valuetext = ? WHERE id = ? AND kvtemr_valuetext IS ?',
      [text, change.recordId, before],
    );
    const [row] = await tx.executeSql<{ text: string | null }>(
      'SELECT kvtemr_valuetext AS text FROM msemr_observation WHERE id = ?',
      [change.recordId],
    );
    isReplaced = row?.text === text;
    if (isReplaced) await whenReplaced?.(tx);
  });
  return isReplaced;
}
