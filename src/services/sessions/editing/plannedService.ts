// The service that a planned activity of a care plan stands for.
import { databaseService } from '../../../database/databaseService';

export interface PlannedService {
  authorizationServiceId: string | null;
  healthcareServiceId: string | null;
}

/** Null when the activity isn't on this device. */
export async function readPlannedService(carePlanActivityId: string): Promise<PlannedService | null> {
  const [service] = await databaseService.executeSql<PlannedService>(
    `SELECT cpa.kvt_authorizationservice_id AS authorizationServiceId, ipb.kvt_service_id AS healthcareServiceId
     FROM msemr_careplanactivity cpa
     LEFT JOIN kvtemr_authorizationservice aus ON aus.id = cpa.kvt_authorizationservice_id
     LEFT JOIN kvt_insuranceplanbenefit ipb ON ipb.id = aus.kvt_servicecode_id
     WHERE cpa.id = ?`,
    [carePlanActivityId],
  );
  return service ?? null;
}
