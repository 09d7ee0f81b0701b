// Option codes that were once stored as real numbers read "862590000.0", which no reader matches. They become
// the whole number's text.

import { hasColumns } from '../base/schemaProbes';
import type { ResultSetConnection } from '../base/types';
import type { TableColumn } from '../tables/schema/TABLES';
import { changedRowCount } from './changedRowCount';

export const FLOAT_CODE_COLUMNS: readonly TableColumn[] = [
  ['kvtemr_goaltarget', 'kvtemr_detailtype'],
  ['kvtemr_goaltarget', 'kvtemr_duetype'],
  ['msemr_goal', 'kvtemr_descriptiontype'],
  ['msemr_plandefinitiongoaltarget', 'kvtemr_detailtype'],
  ['msemr_plandefinitiongoaltarget', 'kvtemr_duetype'],
  ['msemr_plandefinitiongoal', 'kvt_promptingprocedure'],
  ['msemr_plandefinitiongoal', 'statuscode'],
  ['msemr_careplan', 'msemr_planstatus'],
  ['msemr_careplan', 'msemr_subjecttype'],
  ['msemr_careplanactivity', 'kvt_frequency'],
  ['msemr_observation', 'msemr_effectivetype'],
  ['msemr_observation', 'msemr_valuetype'],
  ['msemr_codeableconcept', 'msemr_type'],
  ['kvtemr_codesystem', 'kvtemr_status'],
];

/** Gives the tables in which a value changed. */
export async function repairFloatOptionSetCodes(connection: ResultSetConnection): Promise<string[]> {
  const changed = new Set<string>();
  for (const [table, column] of FLOAT_CODE_COLUMNS) {
    if (!(await hasColumns(connection, table, [column]))) continue;
    const results = await connection.executeSql(
      // Digits, one point and a single zero at the end, nothing else.
      `UPDATE ${table} SET ${column} = CAST(CAST(${column} AS INTEGER) AS TEXT)
       WHERE ${column} GLOB '[0-9]*.0' AND ${column} NOT GLOB '*[^0-9.]*' AND ${column} NOT GLOB '*.*.*'`,
      [],
    );
    if ((await changedRowCount(connection, results)) > 0) changed.add(table);
  }
  return [...changed];
}
