// Scores what a session has collected: the summary of every target follows from its entries.
import { databaseService } from '../../../database/databaseService';
import { combineGuids } from '../../../ground/ids/ids';
import { hasObservationStatusSql } from '../../../queries/clinicalSql';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { FORMS, isTimedForm, measureFormOfObservation } from '../../../shared/measures/MEASURES';
import type { MeasureForm } from '../../../shared/measures/Measure';
import { observationUpdateCommands } from '../../observations/observationUpdateCommands';
import { SCORE_TARGETS } from '../../observations/scoreTargets';

/** A target with data in the session. */
export interface CollectedTarget {
  readonly targetId: string;
  readonly codeId: string;
  readonly minimumTrials: number;
  /** Its summary doesn't count yet. */
  readonly isPreliminary: boolean | 0 | 1 | null;
}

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
  for (const { form } of Object.values(FORMS)) {
    // The callers settle rates once they know how long the session was.
    if (form === 'rate') continue;
    const measured = targets
      .filter((target) => formOf(target) === form)
      .map((target) => ({ ...target, isObservationFinalized: isEnd || !target.isPreliminary }));
    await SCORE_TARGETS[form](sessionId, measured);
  }
}

/** A rate over the session follows from its duration too. */
export const settleRates = (sessionId: string, targets: readonly CollectedTarget[]): Promise<void> =>
  observationUpdateCommands.updateRateObservationDetails(sessionId, idsOf(targets, 'rate'));

export const isTimedTarget = (target: CollectedTarget): boolean => isTimedForm(formOf(target));

export const idsOf = (targets: readonly CollectedTarget[], form: MeasureForm): string[] =>
  targets.filter((target) => formOf(target) === form).map(({ targetId }) => targetId);

const formOf = ({ codeId }: CollectedTarget) => measureFormOfObservation(codeId);
