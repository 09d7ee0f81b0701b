// The end of a session with its data: settles the summary of every target that has data, ends the session, and lets the
// prompts of mastered targets fade. Rejects when the session could not be ended.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { DIRECT_TREATMENT_SERVICE_TYPES } from '../../config/sessionCodes';
import { databaseService } from '../../database/databaseService';
import { HS_SVC_JOIN } from '../../database/sessionSqlFragments';
import { SERVICE_CHAIN_GAP_SQL, type ServiceChainGap } from '../../queries/serviceChainGapSql';
import { combineGuids } from '../../shared/ids';
import { idsEqual } from '../../shared/measures';
import { observationUpdateCommands } from '../dataCollection/observationUpdateCommands';
import { awaitDataCollectionWrites } from '../dataCollection/persistence/dataCollectionWrites';
import { logger } from '../logger/logger';
import type { EndSessionCallbacks } from './captureEndLocation';
import { type EarlyEndChoice, type EndSessionResult, EndSessionService } from './EndSessionService';
import { fadePromptsAfterSession } from './fadePromptsAfterSession';
import { scoreSessionRates } from './scoreSessionRates';
import { activeStopwatchTargetIds } from './stopwatchStorage';

export interface EndObservationsRequest extends EarlyEndChoice, EndSessionCallbacks {
  readonly encounterServiceId: string;
}

interface SessionService {
  readonly serviceType: string | null;
  /** A link to the service is missing on this device: the type isn't known. */
  readonly serviceChainGap: ServiceChainGap | null;
}

/** A target with data in the session. */
interface CollectedTarget {
  readonly targetId: string;
  readonly codeId: string;
  readonly minimumTrials: number;
}

const { DTTGoal, Prompt, TaskAnalysis, Count, AverageDuration, TotalDuration, RatePerHour, RatePerMinute } =
  OBSERVATION_CODE_IDS;

const TIMED_CODES: readonly string[] = [AverageDuration, TotalDuration, RatePerHour, RatePerMinute];

const log = logger.child('EndObservationsService');

export const EndObservationsService = {
  async endObservations({
    encounterServiceId: id,
    ...request
  }: EndObservationsRequest): Promise<EndSessionResult> {
    if (!id) throw new Error('encounterServiceId is required');
    // The last data points may still be on their way to the database.
    await awaitDataCollectionWrites();
    const service = await readService(id);
    if (!service) throw new Error(`EncounterService returned null for id "${id}"`);
    const data = await databaseService.getObservationDataForEncounters([id]);
    const end = (isDirectTreatmentSession: boolean) =>
      EndSessionService.endSession({
        ...request,
        // A verified visit that ran late gets its final length only now.
        onEndTimeUpdated(iso) {
          void scoreSessionRates(id);
          request.onEndTimeUpdated?.(iso);
        },
        encounterAssignmentId: id,
        isDirectTreatmentSession,
        hasSessionNote: (data.get(id)?.narrativeLength ?? 0) > 0,
      });
    const hasUnknownService = service.serviceChainGap !== null;
    const isDirectTreatment =
      DIRECT_TREATMENT_SERVICE_TYPES.has(service.serviceType ?? '') ||
      (hasUnknownService && (await databaseService.assignmentHas1OrMoreObservations(id)) === true);
    if (!isDirectTreatment) return end(false);

    const targets = await readCollectedTargets(id, hasUnknownService);
    await settleSummaries(id, targets);
    const result = await end(true);
    // A rate over the session needs its final duration.
    await observationUpdateCommands.updateRateObservationDetails(
      id,
      idsOf(targets, RatePerHour, RatePerMinute),
    );
    await fadePromptsAfterSession(id, idsOf(targets, Prompt));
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

/**
 * A summary without entries of its own, as other clients write it, is left out: scoring it anew would empty it. None when
 * the read fails: the session still ends.
 */
async function readCollectedTargets(
  sessionId: string,
  hasUnknownService: boolean,
): Promise<CollectedTarget[]> {
  try {
    const rows = await databaseService.executeSql<CollectedTarget & { id: string }>(
      `SELECT o.id, o.kvt_target_id AS targetId, lower(o.msemr_code_id) AS codeId,
         COALESCE(g.kvt_minimumtrials, 0) AS minimumTrials
       FROM msemr_observation o LEFT JOIN msemr_goal g ON g.id = o.kvt_target_id
       WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL AND EXISTS (
         SELECT 1 FROM msemr_observation entry
         JOIN msemr_observationcomponent c ON c.msemr_observation_id = entry.id
         WHERE entry.kvt_encounterservice_id = o.kvt_encounterservice_id AND entry.kvt_target_id = o.kvt_target_id)`,
      [sessionId],
    );
    const targets = rows.filter(({ id, targetId }) => idsEqual(id, combineGuids(targetId, sessionId)));
    if (!hasUnknownService) return targets;
    // The clinician may go on timing these: nobody was asked about their stopwatches.
    const timed = new Set(await activeStopwatchTargetIds(sessionId));
    return targets.filter(({ targetId, codeId }) => !TIMED_CODES.includes(codeId) || !timed.has(targetId));
  } catch (error) {
    log.warn('could not read the targets of an ending session', { sessionId }, error);
    return [];
  }
}

async function settleSummaries(sessionId: string, targets: readonly CollectedTarget[]): Promise<void> {
  const of = (...codes: string[]) => targets.filter(({ codeId }) => codes.includes(codeId));
  const commands = observationUpdateCommands;
  await commands.updateDttObservationDetails(sessionId, of(DTTGoal));
  await commands.updatePromptObservationDetails(sessionId, of(Prompt));
  await commands.updateTaskAnalysisObservationDetails(sessionId, of(TaskAnalysis));
  await commands.updateCountObservationDetails(sessionId, idsOf(targets, Count));
  await commands.updateDurationObservationDetails(
    sessionId,
    of(AverageDuration, TotalDuration).map(({ targetId }) => ({ targetId, isObservationFinalized: true })),
  );
}

const idsOf = (targets: readonly CollectedTarget[], ...codes: string[]): string[] =>
  targets.filter(({ codeId }) => codes.includes(codeId)).map(({ targetId }) => targetId);
