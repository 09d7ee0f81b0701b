// Moves a change of phase or prompt level to the day on which it really happened.
import { parseUtcMs, sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../shared/time/dates';
import { changeAndSend, type QueuedWriter, updateRow } from '../queuedWrites';

type LifecycleChangeKind = 'phase' | 'prompt';

const TABLES = {
  phase: { table: 'kvt_goallifecycleactivity', target: 'kvt_goal_id' },
  prompt: { table: 'kvt_promptlifecycleactivity', target: 'kvt_target_id' },
} as const;

const SECOND_MS = 1_000;

/**
 * It stays between the changes before and after it, also one that was recorded since the day was picked: the newest change
 * tells what is in force.
 */
export function updateLifecycleChangeDate(
  kind: LifecycleChangeKind,
  activityId: string,
  date: Date,
): Promise<void> {
  const { table } = TABLES[kind];
  return changeAndSend(async (tx) => {
    const changedOn = await keepPlace(tx, kind, activityId, date);
    if (await updateRow(tx, table, activityId, { kvt_changedon: toSqlUtcDateTime(changedOn) })) return;
    throw new Error(`updateLifecycleChangeDate: no ${table} ${activityId}`);
  });
}

async function keepPlace(
  tx: QueuedWriter,
  kind: LifecycleChangeKind,
  activityId: string,
  date: Date,
): Promise<Date> {
  const { table, target } = TABLES[kind];
  const place = (alias: string) => `(${sqlUtcDateTimeExpr(`${alias}.kvt_changedon`)}, ${alias}.id)`;
  const neighbour = (pick: 'MAX' | 'MIN', comparison: '<' | '>') =>
    `(SELECT ${pick}(${sqlUtcDateTimeExpr('other.kvt_changedon')}) FROM ${table} other
      WHERE other.${target} = moved.${target} AND ${place('other')} ${comparison} ${place('moved')})`;
  const [stored] = await tx.executeSql<{ earlier: string | null; later: string | null }>(
    `SELECT ${neighbour('MAX', '<')} AS earlier, ${neighbour('MIN', '>')} AS later FROM ${table} moved WHERE moved.id = ?`,
    [activityId],
  );
  const earliest = stored?.earlier ? parseUtcMs(stored.earlier) + SECOND_MS : Number.NEGATIVE_INFINITY;
  const latest = stored?.later ? parseUtcMs(stored.later) - SECOND_MS : Number.POSITIVE_INFINITY;
  return new Date(Math.min(Math.max(date.getTime(), earliest), latest));
}
