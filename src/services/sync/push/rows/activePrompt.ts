// A target names the prompt level in force, and the level names its target: the server takes neither before the other.
// So the target goes first without its level, and names it in a change of its own once the level is through.

import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';

export const NEW_PROMPT_COLUMN = 'kvt_activeprompt_id';

/** The row names a prompt level that is still to be created on the server. */
export async function namesNewPrompt(table: string, row: SqlRow): Promise<boolean> {
  const levelId = row[NEW_PROMPT_COLUMN];
  if (table !== 'msemr_goal' || !levelId) return false;
  const waiting = await databaseService.executeSql(
    `SELECT 1 FROM __pending_changes
     WHERE tableName = 'kvt_promptlevel' AND operation = 'insert' AND lower(recordId) = lower(?) LIMIT 1`,
    [levelId],
  );
  return waiting.length > 0;
}
