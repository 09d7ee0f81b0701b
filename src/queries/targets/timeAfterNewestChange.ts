import { serverNow } from '../../ground/platform/serverClock';
import { parseUtcMs, sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../shared/time/dates';
import type { QueuedWriter } from '../queuedWrites';

const TARGET_COLUMNS = {
  kvt_goallifecycleactivity: 'kvt_goal_id',
  kvt_promptlifecycleactivity: 'kvt_target_id',
} as const;

/**
 * The time of a change that becomes the newest of its target, which is the one in force: now, or a second after a change
 * of this second or one that another device's clock put later. Data count from then on: a device whose clock is wrong goes
 * by the server's.
 */
export async function timeAfterNewestChange(
  db: QueuedWriter,
  table: keyof typeof TARGET_COLUMNS,
  targetId: string,
): Promise<string> {
  const [newest] = await db.executeSql<{ changedOn: string | null }>(
    `SELECT MAX(${sqlUtcDateTimeExpr('kvt_changedon')}) AS changedOn FROM ${table} WHERE ${TARGET_COLUMNS[table]} = ?`,
    [targetId],
  );
  const second = (ms: number) => Math.floor(ms / 1000) * 1000;
  const afterNewest = newest?.changedOn ? second(parseUtcMs(newest.changedOn)) + 1000 : 0;
  return toSqlUtcDateTime(new Date(Math.max(second(serverNow() ?? Date.now()), afterNewest)));
}
