// Drafts stay when their sessions are submitted, but not for ever: they share a store of limited size with the sign-in,
// and once it is full neither can be kept.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { SUBMITTED_STATUSES } from '../../../queries/sessions/sessionListSql';
import { sqlLowerIn } from '../../../shared/text/sqlText';

export const MAX_SESSIONS_WITH_DRAFTS = 100;

/** Of the sessions beyond the limit the oldest that the open account has submitted, with nothing left to send. */
export async function findOutdatedDrafts(
  registry: readonly string[],
  limit = MAX_SESSIONS_WITH_DRAFTS,
): Promise<string[]> {
  const excess = registry.length - limit;
  if (excess <= 0 || !databaseService.isReady()) return [];
  const submitted = await databaseService.executeSql<{ id: string }>(
    `SELECT id FROM kvt_encounterassignment WHERE id ${IN_ID_LIST} AND ${sqlLowerIn('statuscode', SUBMITTED_STATUSES)}`,
    [idList(registry)],
  );
  const ids = new Set(submitted.map(({ id }) => id));
  const unsent = await databaseService.getEncounterAssignmentIdsWithPendingSync([...ids]);
  return registry.filter((id) => ids.has(id) && !unsent.has(id)).slice(0, excess);
}
