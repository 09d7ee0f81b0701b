// The automatic changes that the server has not taken yet, each as the two lines that go to it together: the row that
// changes, and the activity that records the change. Applied ones stay only while they still owe a new prompt.

import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import type { SqlRunner } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import type { PushChange } from '../../http/pushLines';

export type UpsertLine = Extract<PushChange, { op: 'upsert' }>;

export interface PendingPhaseChange {
  /** The id of the activity's row. */
  readonly id: string;
  readonly targetId: string;
  readonly goal: UpsertLine;
  readonly history: UpsertLine;
  /** How many pushes went unanswered. */
  readonly attempts: number;
  readonly restartPrompt: boolean;
}

interface StoredChange {
  readonly id: string;
  readonly targetId: string;
  readonly goalLine: string;
  readonly historyLine: string;
  readonly attempts: number;
  readonly restartPrompt: number;
}

export async function storePendingChange(change: PendingPhaseChange): Promise<void> {
  await databaseService.executeSql(
    `INSERT OR REPLACE INTO pending_phase_change
       (id, targetId, goalLine, historyLine, createdAt, attempts, restartPrompt, applied)
     VALUES (?, ?, ?, ?, ?, 0, ?, 0)`,
    [
      change.id,
      change.targetId,
      JSON.stringify(change.goal),
      JSON.stringify(change.history),
      new Date().toISOString(),
      Number(change.restartPrompt),
    ],
  );
}

/** Oldest first. */
export async function readPendingChanges({ applied }: { applied: boolean }): Promise<PendingPhaseChange[]> {
  const rows = await databaseService.executeSql<StoredChange>(
    `SELECT id, targetId, goalLine, historyLine, attempts, restartPrompt FROM pending_phase_change
     WHERE applied = ? ORDER BY createdAt, id`,
    [Number(applied)],
  );
  return rows.map(({ goalLine, historyLine, restartPrompt, ...change }) => ({
    ...change,
    goal: JSON.parse(goalLine),
    history: JSON.parse(historyLine),
    restartPrompt: Boolean(restartPrompt),
  }));
}

/** Null when the change is gone. */
export async function readAttempts(id: string): Promise<number | null> {
  const [row] = await databaseService.executeSql<{ attempts: number }>(
    'SELECT attempts FROM pending_phase_change WHERE id = ?',
    [id],
  );
  return row?.attempts ?? null;
}

export async function storeAttempts(id: string, attempts: number): Promise<void> {
  await databaseService.executeSql('UPDATE pending_phase_change SET attempts = ? WHERE id = ?', [
    attempts,
    id,
  ]);
}

export async function deletePendingChange(db: SqlRunner, id: string): Promise<void> {
  await db.executeSql('DELETE FROM pending_phase_change WHERE id = ?', [id]);
}

/** The change is made: what is left is the prompt that it owes. */
export async function settlePendingChange(
  db: SqlRunner,
  { id, restartPrompt }: PendingPhaseChange,
): Promise<void> {
  if (restartPrompt) await db.executeSql('UPDATE pending_phase_change SET applied = 1 WHERE id = ?', [id]);
  else await deletePendingChange(db, id);
}

/** The rows that a push must leave alone meanwhile, as "table|id" in lower case. */
export async function pendingPhaseChangeGoalKeys(): Promise<ReadonlySet<string>> {
  const changes = await readPendingChanges({ applied: false });
  return new Set(changes.map(({ goal }) => `${goal.t}|${goal.id}`.toLowerCase()));
}

export async function hasPendingPhaseChange(targetId: string): Promise<boolean> {
  const rows = await databaseService.executeSql(
    `SELECT 1 FROM pending_phase_change WHERE targetId ${IN_ID_LIST} LIMIT 1`,
    [idInAnyCase(targetId)],
  );
  return rows.length > 0;
}

export async function hasOwedPromptRestart(): Promise<boolean> {
  const rows = await databaseService.executeSql(
    'SELECT 1 FROM pending_phase_change WHERE applied = 1 LIMIT 1',
  );
  return rows.length > 0;
}
