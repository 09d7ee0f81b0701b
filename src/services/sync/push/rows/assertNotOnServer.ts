// The answer to the push of a new row may have been lost, and others may have changed the row since. The server would
// take the row once more as it was, and with it their changes back: the two are merged instead.

import { isUsableEtag } from '../../../../shared/ids/entityTags';
import { isFirstNarrative } from '../../conflict/sessionNarrative';
import { platformConflict } from '../platform/platformRowPush';
import type { RowAttempt } from './RowAttempt';
import { readServerCopy } from './serverRows';

/**
 * An earlier request may have brought the row there. Or another device has made it: all of them give the first note of a
 * session the same id, and new rows that are queued with a base.
 */
export function mayBeOnServer({ change, content, earlierSentValues }: RowAttempt): boolean {
  if (change.operation !== 'insert' || isUsableEtag(content?.version)) return false;
  if (earlierSentValues || change.baseValues) return true;
  return content !== null && isFirstNarrative(change.tableName, content);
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
