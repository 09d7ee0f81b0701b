// The targets for which a session takes data, as a sheet of paper lists them.

import { AssignmentNotFoundError } from '../../queries/sessions/listedAssignments';
import { loadFromBundledDb } from '../observations/loading/loadFromBundledDb';
import { isTarget, type TargetListItem } from '../observations/TargetListItem';

export type InProgressTarget = Pick<TargetListItem, 'id' | 'name' | 'formOfMeasure'>;

/** Empty when the session isn't on this device. */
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
    if (error instanceof AssignmentNotFoundError) return [];
    throw error;
  }
}
