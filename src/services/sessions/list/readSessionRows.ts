// Reads rows of the session list. A read waits for the session writes that are under way, so that no list shows a state
// from before something the user has already done.

import type { SqlValue } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { rememberListedAssignments } from '../../../queries/sessions/listedAssignments';
import { SESSION_LIST_SQL, type SessionListRow } from '../../../queries/sessions/sessionListSql';

const runningWrites = new Set<Promise<unknown>>();

export function trackSessionWrite(write: Promise<unknown>): void {
  runningWrites.add(write);
  const forget = () => runningWrites.delete(write);
  write.then(forget, forget);
}

/** Also when writes fail. */
export async function awaitSessionWrites(): Promise<void> {
  // Whoever shows a change begins to write it right after: lists that follow what is shown ask in between.
  await null;
  await Promise.allSettled(runningWrites);
}

/** The fragment begins with " AND ". */
export async function readSessionRows(
  conditions: string,
  params: readonly SqlValue[],
): Promise<SessionListRow[]> {
  await awaitSessionWrites();
  const rows = await databaseService.executeSql<SessionListRow>(`${SESSION_LIST_SQL}${conditions}`, [
    ...params,
  ]);
  rememberListedAssignments(rows);
  return rows;
}
