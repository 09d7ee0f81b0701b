// A target names the prompt level in force, and the level names its target: the server takes neither before the other.
// So the target goes first without its level, and names it in a change of its own once the level is through.

import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';

const COLUMN = 'kvt_activeprompt_id';

/** What the server holds of a new target that went without its level. */
export const NO_ACTIVE_PROMPT = { [COLUMN]: null };

/** The row itself, unless its prompt level is still to be created on the server. */
export async function withoutNewActivePrompt(table: string, row: SqlRow): Promise<SqlRow> {
  const levelId = row[COLUMN];
  if (table !== 'msemr_goal' || !levelId) return row;
  const waiting = await databaseService.executeSql(
    `SELECT 1 FROM __pending_changes
     WHERE tableName = 'kvt_promptlevel' AND operation = 'insert' AND lower(recordId) = lower(?) LIMIT 1`,
    [levelId],
  );
  if (waiting.length === 0) return row;
  const { [COLUMN]: _levelId, ...others } = row;
  return others;
}

/** To be called before the change that left it out is settled. Gives the row as the server has it by now. */
export async function oweActivePrompt(targetId: string, row: SqlRow): Promise<SqlRow> {
  const before = await databaseService.getConflictBase('msemr_goal', targetId);
  await databaseService.enqueueChange('msemr_goal', targetId, 'update', [COLUMN]);
  return { ...row, [COLUMN]: before?.[COLUMN] ?? null };
}
