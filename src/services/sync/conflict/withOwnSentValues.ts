// A push whose answer got lost may have arrived. What the server then holds is this device's own earlier value: the
// merge must not take it for a change of somebody else, and give up what was changed here since.

import { databaseService } from '../../../database/databaseService';
import { parseSentValues } from '../../../database/settlePendingChange';
import type { SqlRow } from '../../../database/types';
import type { ValueEquals } from './compareValues';
import { lowerCased } from './rowFields';

/** The base with every value of the server that this device has sent since. */
export async function withOwnSentValues(
  changeId: string,
  base: SqlRow,
  server: Readonly<Record<string, unknown>>,
  equals: ValueEquals,
): Promise<SqlRow> {
  const [queued] = await databaseService.executeSql<{ sentValues: string | null }>(
    'SELECT sentValues FROM __pending_changes WHERE id = ?',
    [changeId],
  );
  const remote = lowerCased(server);
  const own: SqlRow = {};
  for (const sent of parseSentValues(queued?.sentValues)) {
    for (const [column, value] of Object.entries(sent)) {
      const key = column.toLowerCase();
      if (key in remote && equals(column, value, remote[key])) own[column] = value;
    }
  }
  return { ...base, ...own };
}
