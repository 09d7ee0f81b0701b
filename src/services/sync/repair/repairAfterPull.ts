// What a large pull may have brought is put right at once, not only at the next start of the app.
import { databaseService } from '../../../database/databaseService';
import { repairDuplicatedExclusionTrails } from '../../../database/repairs/observationRepairs';
import { logger } from '../../../ground/logger/logger';

const log = logger.child('ObservationRepairs');

/** The label names the pull in the log. Never fails: the pulled rows are good without the repair. */
export async function repairAfterPull(label: string): Promise<void> {
  try {
    await databaseService.ensurePendingChangesTable();
    const repaired = await repairDuplicatedExclusionTrails(await databaseService.getDatabase());
    log.info(`${label}: repaired ${repaired} duplicated exclusion trails`);
  } catch (error) {
    log.warn(`${label}: repair of duplicated exclusion trails failed`, error);
  }
}
