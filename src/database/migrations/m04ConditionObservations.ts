/*
 * Gives conditions named in phase change rules an observation under the same id as the rule, then
 * moves the queued changes of those rules to the observation table.
 */
import { CONDITION_CHANGE_CODE_ID, MANUAL_CONDITION_CHANGE_CATEGORY_ID } from '../../config/clinicalIds';
import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import type { Migration } from './Migration';

/** Names of conditions that were kept with phase change rules become observations of their own. */
export const m04ConditionObservations: Migration = {
  version: 4,
  run: async (connection) => {
    try {
      // Reusing the rule's id lets the queue update below change only the table name, and makes a
      // second run skip rules whose observation exists already.
      await connection.executeSql(
        `INSERT INTO msemr_observation (id, kvt_target_id, kvtemr_valuetext, kvt_category_id, msemr_code_id,
           msemr_status, msemr_effectivetypedatetime, statecode, Deleted, CreatedAt, UpdatedAt)
         SELECT id, kvt_target_id, kvt_conditionname, ?, ?, 'final', COALESCE(createdon, datetime('now')),
           'Active', 0, datetime('now'), datetime('now')
         FROM kvt_phasechangecriteria
         WHERE COALESCE(kvt_conditionname, '') <> '' AND id NOT IN (SELECT id FROM msemr_observation)`,
        [MANUAL_CONDITION_CHANGE_CATEGORY_ID, CONDITION_CHANGE_CODE_ID],
      );
      await connection.executeSql(
        `UPDATE __pending_changes SET tableName = 'msemr_observation'
         WHERE tableName = 'kvt_phasechangecriteria' AND recordId IN
           (SELECT id FROM kvt_phasechangecriteria WHERE COALESCE(kvt_conditionname, '') <> '')`,
        [],
      );
    } catch (error) {
      // A missing table or column is taken to mean that there is nothing to move, so the run ends
      // normally; any other error is passed on to the caller.
      if (!/no such (table|column)/i.test(errorMessage(error))) throw error;
      logger
        .child('migrations')
        .debug('applyMigrations: migration v4 — no-such-table/column is expected on fresh install');
    }
  },
};
