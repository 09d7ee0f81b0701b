// Moves a change of phase or prompt level to the day on which it really happened.

import { toSqlUtcDateTime } from '../../shared/time/dates';
import { changeAndSend, updateRow } from '../queuedWrites';

type LifecycleChangeKind = 'phase' | 'prompt';

const TABLES = { phase: 'kvt_goallifecycleactivity', prompt: 'kvt_promptlifecycleactivity' } as const;

export function updateLifecycleChangeDate(
  kind: LifecycleChangeKind,
  activityId: string,
  date: Date,
): Promise<void> {
  const table = TABLES[kind];
  return changeAndSend(async (tx) => {
    if (await updateRow(tx, table, activityId, { kvt_changedon: toSqlUtcDateTime(date) })) return;
    throw new Error(`updateLifecycleChangeDate: no ${table} ${activityId}`);
  });
}
