import { hasColumns } from '../base/schemaProbes';
import type { ResultSetConnection } from '../base/types';
import { changedRowCount } from './changedRowCount';

/** Templates name their service type by code; an earlier writer had stored the label of another option set. */
export async function restoreTemplateServiceTypeCodes(connection: ResultSetConnection): Promise<number> {
  if (!(await hasColumns(connection, 'kvt_templateservicetype', ['kvt_servicetype']))) return 0;
  const results = await connection.executeSql(
    `UPDATE kvt_templateservicetype
     SET kvt_servicetype = CASE kvt_servicetype WHEN 'Assignment' THEN '862590000' ELSE '862590001' END
     WHERE kvt_servicetype IN ('Assignment', 'Service')`,
    [],
  );
  return changedRowCount(connection, results);
}
