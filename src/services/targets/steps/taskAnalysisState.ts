// How much of a task analysis is taught, now and at an earlier time, and since when its steps are chained as they are.
import { CONDITION_CHANGE_CODE_ID, MANUAL_CONDITION_CHANGE_CATEGORY_ID } from '../../../config/clinicalIds';
import { GOALTARGET_MEASURE_TA_CHAINING } from '../../../config/measures';
import { TA_CHAINING_LABELS, taTaughtSteps } from '../../../config/taskAnalysis';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { isActiveRecordSql, isTaskAnalysisTargetSql } from '../../../queries/clinicalSql';
import { loadStepsForTargets, loadTaskAnalysisSettings } from '../../../queries/targets/targetDetails';
import { sqlLowerIn, sqlQuote } from '../../../shared/text/sqlText';
import { parseUtcMs, sqlUtcDateTimeExpr } from '../../../shared/time/dates';
import { readLifecycleActivities } from '../phases/lifecycleActivities';

export interface TaskAnalysisState {
  /** A chaining code. */
  readonly chaining: number;
  /** In sequence order; none for a target that is no task analysis. */
  readonly stepIds: readonly string[];
  /** How many of them are taught. */
  readonly taught: number;
}

export interface ChainingAt {
  readonly chaining: number | null;
  readonly stepsTaught: number | null;
}

export async function loadTaskAnalysisState(targetId: string): Promise<TaskAnalysisState> {
  const [target] = await databaseService.executeSql<{ id: string }>(
    `SELECT g.id FROM msemr_goal g WHERE g.id ${IN_ID_LIST} AND ${isTaskAnalysisTargetSql('g.id')}`,
    [idInAnyCase(targetId)],
  );
  if (!target) return { chaining: 0, stepIds: [], taught: 0 };
  const settings = (await loadTaskAnalysisSettings([target.id])).get(target.id);
  const stepIds = (await loadStepsForTargets([target.id])).map(({ stepId }) => stepId);
  const chaining = settings?.taChaining ?? 0;
  return { chaining, stepIds, taught: taTaughtSteps(stepIds, chaining, settings?.taStepsTaught).length };
}

/** The detail row that holds the chaining and the number of taught steps. */
export async function loadChainingRowId(targetId: string): Promise<string | null> {
  const [row] = await databaseService.executeSql<{ id: string }>(
    `SELECT id FROM kvtemr_goaltarget WHERE kvtemr_goalid_id ${IN_ID_LIST}
       AND lower(kvtemr_measure_id) = ${sqlQuote(GOALTARGET_MEASURE_TA_CHAINING)}
     ORDER BY kvtemr_goalid_id = ? DESC, kvt_sequence, id LIMIT 1`,
    [idInAnyCase(targetId), targetId],
  );
  return row?.id ?? null;
}

/** ISO-8601; null when the chaining never changed. */
export async function loadNewestChainingChangeAt(targetId: string): Promise<string | null> {
  const [newest] = await readChainingChanges(targetId);
  return newest ? new Date(newest.time).toISOString() : null;
}

/** What was taught at that time; a number of steps from before the last change of chaining says nothing about it. */
export async function loadChainingAt(targetId: string, at: string): Promise<ChainingAt> {
  const moment = parseUtcMs(at);
  const change = (await readChainingChanges(targetId)).find(({ time }) => time <= moment);
  const activity = (await readLifecycleActivities(targetId)).find(
    ({ stepsTaught, time }) => stepsTaught !== null && time !== null && time <= moment,
  );
  const isCurrent = activity && (!change || (activity.time ?? 0) >= change.time);
  return { chaining: change?.chaining ?? null, stepsTaught: isCurrent ? activity.stepsTaught : null };
}

/** Newest first. */
async function readChainingChanges(targetId: string): Promise<{ time: number; chaining: number }[]> {
  const rows = await databaseService.executeSql<{ changedOn: string; label: string }>(
    `SELECT ${sqlUtcDateTimeExpr('obs.msemr_effectivetypedatetime')} AS changedOn, obs.kvtemr_valuetext AS label
     FROM msemr_observation obs
     WHERE obs.kvt_target_id ${IN_ID_LIST} AND ${isActiveRecordSql('obs')}
       AND ${sqlLowerIn('obs.msemr_code_id', [CONDITION_CHANGE_CODE_ID])}
       AND ${sqlLowerIn('obs.kvt_category_id', [MANUAL_CONDITION_CHANGE_CATEGORY_ID])}
       AND obs.msemr_effectivetypedatetime IS NOT NULL
       AND obs.kvtemr_valuetext IN (${Object.values(TA_CHAINING_LABELS).map(sqlQuote).join(', ')})
       AND ${isTaskAnalysisTargetSql('obs.kvt_target_id')}
     ORDER BY changedOn DESC, obs.CreatedAt DESC, obs.id DESC`,
    [idInAnyCase(targetId)],
  );
  return rows.flatMap(({ changedOn, label }) => {
    const time = parseUtcMs(changedOn);
    const code = Object.keys(TA_CHAINING_LABELS).find((known) => TA_CHAINING_LABELS[Number(known)] === label);
    return time && code ? { time, chaining: Number(code) } : [];
  });
}
