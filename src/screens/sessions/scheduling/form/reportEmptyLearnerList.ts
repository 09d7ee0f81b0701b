// Tells why a clinician has nobody to schedule: no assignments on that day, or data that this device lacks.

import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { countPractitionerLearnerChain } from '../../../../queries/learners/learners';
import { IN_FLIGHT_SYNC_STATUSES } from '../../../../services/sync/scheduler/SyncStatus';
import { syncService } from '../../../../services/sync/syncService';
import { log } from './formLog';

/**
 * Only logs: it returns nothing, and a failed count ends in the catch.
 */
export async function reportEmptyLearnerList(userId: string): Promise<void> {
  try {
    const { participations, reachable } = await countPractitionerLearnerChain(userId);
    const incomplete = syncService.getIncompleteTableCount();
    const status = syncService.getStatus();
    // Three participations with no reachable learner point to missing rows; no participations and
    // no incomplete tables mean that there really is nobody.
    const lacksData = (participations > 0 && reachable === 0) || incomplete > 0;
    // While a sync is in flight the data may still arrive, so the entry is then logged with
    // `BREADCRUMB_ONLY`, as it is when no data are lacking.
    const isFault = lacksData && !IN_FLIGHT_SYNC_STATUSES.includes(status);
    log.warn(
      `empty learner picker — ${participations} care-team participation(s), ${reachable} assigned learner(s) ` +
        `on any date, ${incomplete} table(s) incomplete, sync ${status}`,
      isFault ? {} : BREADCRUMB_ONLY,
    );
  } catch (error) {
    log.debug('empty learner picker: the assignments could not be counted', error);
  }
}
