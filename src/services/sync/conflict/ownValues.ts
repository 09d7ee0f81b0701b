// A push whose answer got lost may have arrived. What the server then holds is this device's own earlier value: the
// merge must not take it for a change of somebody else, and give up what was changed here since.

import type { PendingChange, SqlRow } from '../../../database/base/types';
import { parseSentValues } from '../../../database/queue/settlePendingChange';
import type { ValueEquals } from './compareValues';
import { lowerCased } from './rowFields';

type Change = Pick<PendingChange, 'sentValues'>;

/** What went out before the request that the server has just refused. */
export const earlierSentValues = ({ sentValues }: Change): SqlRow[] =>
  parseSentValues(sentValues).slice(0, -1);

/** The values of the server's row that this device has sent. */
export function ownValuesIn(
  server: Readonly<Record<string, unknown>>,
  change: Change,
  equals: ValueEquals,
): SqlRow {
  const remote = lowerCased(server);
  const own: SqlRow = {};
  for (const sent of earlierSentValues(change)) {
    for (const [column, value] of Object.entries(sent)) {
      const key = column.toLowerCase();
      if (key in remote && equals(column, value, remote[key])) own[column] = value;
    }
  }
  return own;
}
