import type { Migration } from './Migration';

/** Whether a condition change belongs into the narrative stands in its note text; the table goes. */
export const m22DropConditionInclusion: Migration = {
  version: 22,
  run: (connection) =>
    connection.executeSql('DROP TABLE IF EXISTS local_condition_change_narrative_inclusion', []),
};
