// Moves a change of phase or prompt level to the day on which it really happened.

import { databaseService } from '../database/databaseService';
import { sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../shared/dates';
import { isActiveRecordSql } from './clinicalSql';
import { inTransaction, updateRow } from './queuedWrites';

export type LifecycleChangeKind = 'phase' | 'prompt';

const TABLES = {
  phase: { table: 'kvt_goallifecycleactivity', target: 'kvt_goal_id' },
  prompt: { table: 'kvt_promptlifecycleactivity', target: 'kvt_target_id' },
} as const;

export function updateLifecycleChangeDate(
  kind: LifecycleChangeKind,
  activityId: string,
  date: Date,
): Promise<void> {
  const { table } = TABLES[kind];
  return inTransaction(async (tx) => {
    if (await updateRow(tx, table, activityId, { kvt_changedon: toSqlUtcDateTime(date) })) return;
    throw new Error(`updateLifecycleChangeDate: no ${table} ${activityId}`);
  });
}

export interface LifecycleChange {
  readonly id: string;
  readonly changedOn: string | null;
}

/** The changes of one kind, newest first; those of taught steps are none of the phase. */
export function listLifecycleChanges(
  kind: LifecycleChangeKind,
  targetId: string,
  { withInactive = false } = {},
): Promise<LifecycleChange[]> {
  const { table, target } = TABLES[kind];
  return databaseService.executeSql<LifecycleChange>(
    `SELECT change.id, ${sqlUtcDateTimeExpr('change.kvt_changedon')} AS changedOn FROM ${table} change
     WHERE change.${target} = ? ${kind === 'phase' ? 'AND change.kvt_stepstaught IS NULL' : ''}
       ${withInactive ? '' : `AND ${isActiveRecordSql('change')}`}
     ORDER BY changedOn DESC, change.id DESC`,
    [targetId],
  );
}
