// A device whose clock runs ahead dates a change of phase, or of prompt level, in the future, and later changes lie behind
// it. Until then nothing would count toward the rules. The device that made the newest change moves them to the present.
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { serverNow } from '../../../ground/platform/serverClock';
import { changeAndSend, updateRow } from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../../shared/time/dates';

const CHANGES = [
  ['kvt_goallifecycleactivity', 'kvt_goal_id'],
  ['kvt_promptlifecycleactivity', 'kvt_target_id'],
] as const;

/** Clocks may differ a little. */
const TOLERANCE_MS = 5 * 60_000;

export async function correctFutureChanges(): Promise<void> {
  const userId = signedInUserId();
  const now = serverNow();
  if (!userId || now === null) return;
  const [present, latest] = [now, now + TOLERANCE_MS].map((ms) => toSqlUtcDateTime(new Date(ms)));
  const changedOn = sqlUtcDateTimeExpr('kvt_changedon');
  for (const [table, targetColumn] of CHANGES) {
    const targets = await databaseService.executeSql<{ id: string }>(
      `SELECT DISTINCT ${targetColumn} AS id FROM ${table}
       WHERE kvt_changedby_id ${IN_ID_LIST} AND ${changedOn} > ?`,
      [idInAnyCase(userId), latest],
    );
    for (const target of targets) {
      // In their order, the last of them now.
      const changes = await databaseService.executeSql<{ id: string; changedById: string | null }>(
        `SELECT id, kvt_changedby_id AS changedById FROM ${table}
         WHERE ${targetColumn} = ? AND ${changedOn} > ? ORDER BY ${changedOn} DESC, id DESC`,
        [target.id, present],
      );
      if (!idsEqual(changes[0]?.changedById, userId)) continue;
      await changeAndSend(async (tx) => {
        for (const [index, { id }] of changes.entries()) {
          const date = new Date(now - index * 1000);
          await updateRow(tx, table, id, { kvt_changedon: toSqlUtcDateTime(date) });
        }
      });
    }
  }
}
