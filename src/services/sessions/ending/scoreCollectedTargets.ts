// Scores what a session has collected: the summary of every target follows from its entries.
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { databaseService } from '../../../database/databaseService';
import { combineGuids } from '../../../ground/ids/ids';
import { hasObservationStatusSql } from '../../../queries/clinicalSql';
import { idsEqual } from '../../../shared/targets/measures';
import { observationUpdateCommands } from '../../observations/observationUpdateCommands';

/** A target with data in the session. */
export interface CollectedTarget {
  readonly targetId: string;
  readonly codeId: string;
  readonly minimumTrials: number;
  /** Its summary doesn't count yet. */
  readonly isPreliminary: boolean | 0 | 1 | null;
}

const { DTTGoal, Prompt, TaskAnalysis, Count, AverageDuration, TotalDuration, RatePerHour, RatePerMinute } =
  OBSERVATION_CODE_IDS;

const TIMED_CODES: readonly string[] = [AverageDuration, TotalDuration, RatePerHour, RatePerMinute];

/** A summary without entries of its own, as other clients write it, is left out: scoring it anew would empty it. */
export async function findCollectedTargets(sessionId: string): Promise<CollectedTarget[]> {
  const rows = await databaseService.executeSql<CollectedTarget & { id: string }>(
    `SELECT o.id, o.kvt_target_id AS targetId, lower(o.msemr_code_id) AS codeId,
       COALESCE(g.kvt_minimumtrials, 0) AS minimumTrials,
       ${hasObservationStatusSql('o', 'preliminary')} AS isPreliminary
     FROM msemr_observation o LEFT JOIN msemr_goal g ON g.id = o.kvt_target_id
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL AND EXISTS (
       SELECT 1 FROM msemr_observation entry
       JOIN msemr_observationcomponent c ON c.msemr_observation_id = entry.id
       WHERE entry.kvt_encounterservice_id = o.kvt_encounterservice_id AND entry.kvt_target_id = o.kvt_target_id)`,
    [sessionId],
  );
  return rows.filter(({ id, targetId }) => idsEqual(id, combineGuids(targetId, sessionId)));
}

/** The end of a session makes all timings final; later scores leave that as it is. */
export async function settleSummaries(
  sessionId: string,
  targets: readonly CollectedTarget[],
  isEnd: boolean,
): Promise<void> {
  const of = (...codes: string[]) => targets.filter(({ codeId }) => codes.includes(codeId));
  const commands = observationUpdateCommands;
  await commands.updateDttObservationDetails(sessionId, of(DTTGoal));
  await commands.updatePromptObservationDetails(sessionId, of(Prompt));
  await commands.updateTaskAnalysisObservationDetails(sessionId, of(TaskAnalysis));
  await commands.updateCountObservationDetails(sessionId, idsOf(targets, Count));
  await commands.updateDurationObservationDetails(
    sessionId,
    of(AverageDuration, TotalDuration).map(({ targetId, isPreliminary }) => ({
      targetId,
      isObservationFinalized: isEnd || !isPreliminary,
    })),
  );
}

/** A rate over the session follows from its duration too. */
export const settleRates = (sessionId: string, targets: readonly CollectedTarget[]): Promise<void> =>
  observationUpdateCommands.updateRateObservationDetails(
    sessionId,
    idsOf(targets, RatePerHour, RatePerMinute),
  );

export const isTimedTarget = ({ codeId }: CollectedTarget): boolean => TIMED_CODES.includes(codeId);

export const idsOf = (targets: readonly CollectedTarget[], ...codes: string[]): string[] =>
  targets.filter(({ codeId }) => codes.includes(codeId)).map(({ targetId }) => targetId);
