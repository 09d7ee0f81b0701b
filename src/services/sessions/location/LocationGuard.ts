// Refuses to save a session at a place that the organisation doesn't have. Only a definite answer refuses: a place that
// this device hasn't received yet, and that the server can't be asked about now, may be saved.
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { locationExists } from '../../../queries/learners/locations';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { isReferencedRowHeld } from '../../sync/push/rows/dropUnheldLookups';

const log = logger.child('LocationGuard');

export class UnknownLocationError extends Error {
  override readonly name = 'UnknownLocationError';

  constructor(readonly locationId: string) {
    super("That location isn't available for this account. Choose the location again and save.");
  }
}

/** Name the encounter when an existing session is saved: it may keep the place that it has. */
export async function assertLocationAvailable(
  locationId: string | null | undefined,
  encounterId?: string,
): Promise<void> {
  if (!locationId) return;
  if (encounterId && idsEqual(await readLocationOf(encounterId), locationId)) return;
  if (await locationExists(locationId)) return;
  if ((await isReferencedRowHeld('msemr_location', locationId)) !== false) return;
  log.warn('refused a session location this organization does not have', { locationId });
  throw new UnknownLocationError(locationId);
}

async function readLocationOf(encounterId: string): Promise<string | null> {
  const [encounter] = await databaseService.executeSql<{ locationId: string | null }>(
    'SELECT kvt_location_id AS locationId FROM msemr_encounter WHERE id = ?',
    [encounterId],
  );
  return encounter?.locationId ?? null;
}
