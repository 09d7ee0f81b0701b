// The targets for which a session takes data, as a sheet of paper lists them.

import { logger } from '../../ground/logger/logger';
import { loadFromBundledDb } from '../observations/loading/loadFromBundledDb';
import { isTarget, type TargetListItem } from '../observations/TargetListItem';

export type InProgressTarget = Pick<TargetListItem, 'id' | 'name' | 'formOfMeasure'>;

const log = logger.child('sessionReportQueries');

/** Empty when the session or its targets can't be read. */
export async function fetchInProgressTargetsForEncounter(
  encounterAssignmentId: string,
): Promise<InProgressTarget[]> {
  try {
    const { items } = await loadFromBundledDb(encounterAssignmentId);
    return items
      .filter(isTarget)
      .filter(({ createdAfterSession }) => !createdAfterSession)
      .map(({ id, name, formOfMeasure }) => ({ id, name, formOfMeasure }));
  } catch (error) {
    log.warn('fetchInProgressTargetsForEncounter', error);
    return [];
  }
}
