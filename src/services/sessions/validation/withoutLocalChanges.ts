import { databaseService } from '../../../database/databaseService';
import type { LiveRead } from './readLiveStatuses';
import type { ServerStatus } from './SessionComparison';

/** The verdicts on sessions that nobody changes here: a change that isn't pushed yet makes a verdict worthless. */
export async function withoutLocalChanges({
  statuses,
  localChangeAtReadIds,
}: LiveRead): Promise<ServerStatus[]> {
  const ids = statuses.map(({ encounterServiceId }) => encounterServiceId);
  const queued = await databaseService.getEncounterAssignmentIdsWithPendingSync(ids);
  return statuses.filter(({ encounterServiceId: id }) => !queued.has(id) && !localChangeAtReadIds.has(id));
}
