// The answer to the push of a new row may have been lost, and others may have changed the row since. The platform would
// take the row once more as it was, and with it their changes back: the two are merged instead.

import { isUsableEtag } from '../../../../shared/ids/entityTags';
import { earlierSentValues } from '../../conflict/ownValues';
import { brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';
import { platformConflict } from '../platform/platformRowPush';
import type { RowAttempt } from './RowAttempt';
import { readServerCopy } from './serverRows';

/** The record API refuses a row that it has by itself. */
export const mayBeOnServer = ({ change, content }: RowAttempt): boolean =>
  change.operation === 'insert' &&
  earlierSentValues(change).length > 0 &&
  !isUsableEtag(content?.version) &&
  brevanPushOrgIdIfEnabled() !== null;

/** Throws a version conflict. */
export async function assertNotOnServer(attempt: RowAttempt): Promise<void> {
  const { change, context } = attempt;
  const { tableName: table, recordId } = change;
  attempt.isAskedAbout = true;
  const row = await readServerCopy(table, recordId, context.signal);
  context.beforeWrite();
  if (row) throw await platformConflict(table, row);
}
