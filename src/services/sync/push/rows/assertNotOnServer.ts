// The answer to the push of a new row may have been lost, and others may have changed the row since. The server would
// take the row once more as it was, and with it their changes back: the two are merged instead.

import { isUsableEtag } from '../../../../shared/ids/entityTags';
import { earlierSentValues } from '../../conflict/ownValues';
import { isFirstNarrative } from '../../conflict/sessionNarrative';
import { platformConflict } from '../platform/platformRowPush';
import type { RowAttempt } from './RowAttempt';
import { readServerCopy } from './serverRows';

/**
 * Every device gives the first note of a session the same id, and what is queued with its base: another one may have made it.
 * `wasSent`: it went out before this push.
 */
export function mayBeOnServer(
  { change, content }: Pick<RowAttempt, 'change' | 'content'>,
  wasSent?: boolean,
): boolean {
  if (change.operation !== 'insert' || isUsableEtag(content?.version)) return false;
  if (change.baseValues || (content && isFirstNarrative(change.tableName, content))) return true;
  return wasSent ?? earlierSentValues(change).length > 0;
}

/** Throws a version conflict. */
export async function assertNotOnServer(attempt: RowAttempt): Promise<void> {
  const { change, context } = attempt;
  const { tableName: table, recordId } = change;
  attempt.isAskedAbout = true;
  const row = await readServerCopy(table, recordId, context.signal);
  context.beforeWrite();
  if (row) throw await platformConflict(table, row);
}
