// The end of a session with its data: settles the summary of every target that has data, ends the session, and lets the
// prompts of mastered targets fade. Rejects when the session could not be ended.

import { DIRECT_TREATMENT_SERVICE_TYPES } from '../../../config/sessionCodes';
import { HS_SVC_JOIN } from '../../../database/base/sessionSqlFragments';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import { SERVICE_CHAIN_GAP_SQL, type ServiceChainGap } from '../../../queries/sessions/serviceChainGapSql';
import {
  assignmentHas1OrMoreObservations,
  getObservationDataForEncounters,
} from '../../../queries/sessions/sessionDataState';
import { awaitDataCollectionWrites } from '../../observations/persistence/dataCollectionWrites';
import { activeStopwatchTargetIds } from '../stopwatchStorage';
import type { EndSessionCallbacks } from './captureEndLocation';
import { type EarlyEndChoice, type EndSessionResult, EndSessionService } from './EndSessionService';
import { fadePromptsAfterSession } from './fadePromptsAfterSession';
import {
  type CollectedTarget,
  findCollectedTargets,
  idsOf,
  isTimedTarget,
  settleRates,
  settleSummaries,
} from './scoreCollectedTargets';

export interface EndObservationsRequest extends EarlyEndChoice, EndSessionCallbacks {
  readonly encounterServiceId: string;
  /** When the clinician ended the session; now unless given. */
  readonly endedAt?: Date;
}

interface SessionService {
  readonly serviceType: string | null;
  /** A link to the service is missing on this device: the type isn't known. */
  readonly serviceChainGap: ServiceChainGap | null;
}

const log = logger.child('EndObservationsService');

export const EndObservationsService = {
  async endObservations({
    encounterServiceId: id,
    endedAt = presentTime(),
    ...request
  }: EndObservationsRequest): Promise<EndSessionResult> {
    if (!id) throw new Error('encounterServiceId is required');
    // The last data points may still be on their way to the database.
    await awaitDataCollectionWrites();
    const service = await readService(id);
    if (!service) throw new Error(`EncounterService returned null for id "${id}"`);
    const data = await getObservationDataForEncounters([id]);
    const end = (isDirectTreatmentSession: boolean) =>
      EndSessionService.endSession({
        ...request,
        encounterAssignmentId: id,
        endedAt,
        isDirectTreatmentSession,
        hasSessionNote: (data.get(id)?.narrativeLength ?? 0) > 0,
      });
    const hasUnknownService = service.serviceChainGap !== null;
    const isDirectTreatment =
      DIRECT_TREATMENT_SERVICE_TYPES.has(service.serviceType ?? '') ||
      (hasUnknownService && (await assignmentHas1OrMoreObservations(id)) === true);
    if (!isDirectTreatment) return end(false);

    await settleSummaries(id, await readCollectedTargets(id, hasUnknownService), true);
    const result = await end(true);
    // A sync scores what it brings only once the session has ended: what came until then is counted here.
    const targets = await readCollectedTargets(id, hasUnknownService);
    await settleSummaries(id, targets, true);
    // A rate over the session needs its final duration.
    await settleRates(id, targets);
    if (result.assignmentId !== null) await fadePromptsAfterSession(id, idsOf(targets, 'prompt'));
    return result;
  },
};

async function readService(sessionId: string): Promise<SessionService | undefined> {
  const [service] = await databaseService.executeSql<SessionService>(
    `SELECT hs_svc.kvt_servicetype AS serviceType, ${SERVICE_CHAIN_GAP_SQL} AS serviceChainGap
     FROM kvt_encounterassignment ea LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id ${HS_SVC_JOIN}
     WHERE ea.id = ?`,
    [sessionId],
  );
  return service;
}

/** None when the read fails: the session still ends. */
async function readCollectedTargets(
  sessionId: string,
  hasUnknownService: boolean,
): Promise<CollectedTarget[]> {
  try {
    const targets = await findCollectedTargets(sessionId);
    if (!hasUnknownService) return targets;
    // The clinician may go on timing these: nobody was asked about their stopwatches.
    const timed = new Set(await activeStopwatchTargetIds(sessionId));
    return targets.filter((target) => !isTimedTarget(target) || !timed.has(target.targetId));
  } catch (error) {
    log.warn('could not read the targets of an ending session', { sessionId }, error);
    return [];
  }
}
