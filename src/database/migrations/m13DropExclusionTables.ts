import { tableExists } from '../base/schemaProbes';
import type { Migration } from './Migration';

const RETIRED_TABLES = [
  'observation_analysis_exclusion',
  'observation_analysis_exclusion_event',
  'kvtemr_provenance',
];

/** Exclusions from analysis stand in the observations themselves; their tables and queued changes go. */
export const m13DropExclusionTables: Migration = {
  version: 13,
  run: async (connection) => {
    for (const table of RETIRED_TABLES) await connection.executeSql(`DROP TABLE IF EXISTS ${table}`, []);
    if (!(await tableExists(connection, '__pending_changes'))) return;
    await connection.executeSql('DELETE FROM __pending_changes WHERE tableName IN (?, ?, ?)', [
      ...RETIRED_TABLES,
    ]);
  },
};
