// The rows of collected data: a target's observation in a session, its components (trials and other entries), and the
// answers to the steps of a task analysis. Reads know the older shape too, with an observation of its own per trial.
import { TARGET_DATA_POINT_CODE_IDS } from '../../config/clinicalIds';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import type { SqlRow } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { combineGuids } from '../../ground/ids/ids';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr } from '../../shared/time/dates';
import { changeAndSend, deleteRow } from '../queuedWrites';

/**
 * Thrown by requirePerformerId; the separate class and name let a caller tell a missing performer
 * from other failures of a write.
 */
export class MissingPerformerError extends Error {
  override name = 'MissingPerformerError';

  constructor() {
    super(
      'Cannot write an observation without a performer: the signed-in practitioner id is missing or empty',
    );
  }
}

/**
 * One entry as getObservationsForTarget returns it, whether it was read from a component or from
 * an observation without components.
 */
export interface TargetDataPoint {
  /**
   * The component's id, or the observation's own id when it has no components; in that case it
   * equals msemr_observation_id.
   */
  id: string;
  msemr_observation_id: string;
  msemr_obscomponentcode_id: string | null;
  kvt_componentresponse_id: string | null;
  msemr_valuerationumerator: number | null;
  msemr_valueratiodenominator: number | null;
  msemr_valuequantityvalue: number | null;
  msemr_valuedatetime: string | null;
  /**
   * Fixed at 0 for an observation without components.
   */
  kvt_sequence: number | null;
  /**
   * Filled only from an observation without components; null for each component.
   */
  msemr_valuetypequantityvalue: number | null;
  /**
   * The reverse: read from components, and null for an observation that stands for itself.
   */
  kvt_addedaftersession: number | null;
}

/** A trial of a task analysis: a component of the session's summary, or an observation in the older shape. */
export type TaskAnalysisTrialRow =
  | {
      /**
       * Written as a literal by the query, so it tells which of the two reads produced the row and
       * narrows the union.
       */
      shape: 'v2';
      id: string;
      /**
       * Same value as kvt_sequence; the query selects that column under both names.
       */
      trialNumber: number | null;
      kvt_sequence: number | null;
      statuscode: string | null;
      msemr_effectivetypedatetime: string | null;
      /**
       * Comes from the summary observation, not from the trial, so it repeats on each trial of the
       * session.
       */
      msemr_valuerationumeratorvalue: number | null;
      msemr_valueratiodenominatorvalue: number | null;
    }
  | {
      shape: 'v1';
      id: string;
      msemr_valuestring: string | null;
      msemr_effectivetypedatetime: string | null;
      msemr_valuerationumeratorvalue: number | null;
      msemr_valueratiodenominatorvalue: number | null;
    };

/**
 * The query selects all columns; the ones named here are those given a type.
 */
export interface TrialComponentRow extends SqlRow {
  id: string;
  msemr_observation_id: string;
  kvt_sequence: number | null;
  msemr_valuequantityvalue: number | null;
}

/**
 * An answer with all its columns, plus the name of its prompt level, which is null when no level
 * is set or its row is not stored.
 */
export interface StepAnswerRow extends SqlRow {
  id: string;
  kvt_goaltarget_id: string | null;
  kvt_valuecodeableconcept_id: string | null;
  kvt_datetime: string | null;
  kvt_promptlevel_id: string | null;
  promptLevelName: string | null;
}

// --- Writes -------------------------------------------------------------------------------------

export function requirePerformerId(id: string | null | undefined): string {
  // Trimming serves the test only: an id of blanks throws, while one with blanks around it is
  // returned unchanged.
  if (!id?.trim()) throw new MissingPerformerError();
  return id;
}

/** Sent at once: colleagues may be reading it. */
export function deleteObservation(id: string): Promise<void> {
  return changeAndSend((tx) => deleteRow(tx, 'msemr_observation', id));
}

// --- Reads for one target -----------------------------------------------------------------------

/** All entries of a target in a session, the last one first; what was recorded without entries counts as one. */
export function getObservationsForTarget(sessionId: string, targetId: string): Promise<TargetDataPoint[]> {
  // The first half takes components with one of the data point codes; the second takes
  // observations that hold at least one value and have no component, whatever their code. NOT
  // EXISTS keeps an observation from appearing beside its own components. Columns of a union match
  // by position and take the first half's names, so kvtemr_valueinteger arrives as
  // msemr_valuequantityvalue: keep both lists aligned. Sequences 3, 2 and 0 come in that order,
  // equal ones by the later date. Each half binds session and target, hence four parameters.
  return databaseService.executeSql<TargetDataPoint>(
    `SELECT * FROM (
     SELECT c.id, c.msemr_observation_id, c.msemr_obscomponentcode_id, c.kvt_componentresponse_id,
       c.msemr_valuerationumerator, c.msemr_valueratiodenominator, c.msemr_valuequantityvalue,
       c.msemr_valuedatetime, c.kvt_sequence, NULL AS msemr_valuetypequantityvalue, c.kvt_addedaftersession
     FROM msemr_observation o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id = ?
       AND ${sqlLowerIn('o.msemr_code_id', TARGET_DATA_POINT_CODE_IDS)}
     UNION ALL
     SELECT o.id, o.id, NULL, o.msemr_valuecodeableconcept_id, o.msemr_valuerationumeratorvalue,
       o.msemr_valueratiodenominatorvalue, o.kvtemr_valueinteger, o.msemr_effectivetypedatetime, 0,
       o.msemr_valuetypequantityvalue, NULL
     FROM msemr_observation o
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id = ?
       AND COALESCE(o.msemr_valuerationumeratorvalue, o.kvtemr_valueinteger, o.msemr_valuecodeableconcept_id,
         o.msemr_valuetypequantityvalue) IS NOT NULL
       AND NOT EXISTS (SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id)
     ) ORDER BY kvt_sequence DESC, ${sqlNormalizedDateTimeExpr('msemr_valuedatetime')} DESC`,
    [sessionId, targetId, sessionId, targetId],
  );
}

export async function getTaskAnalysisTrialRows(
  sessionId: string,
  targetId: string,
): Promise<TaskAnalysisTrialRow[]> {
  // The summary's id is derived from target and session, so it can be looked up directly and also
  // recognised in the older read below.
  const summaryId = combineGuids(targetId, sessionId);
  const trials = await databaseService.executeSql<TaskAnalysisTrialRow>(
    `SELECT 'v2' AS shape, c.id, c.kvt_sequence AS trialNumber, c.kvt_sequence, c.statuscode,
       c.msemr_valuedatetime AS msemr_effectivetypedatetime, o.msemr_valuerationumeratorvalue,
       o.msemr_valueratiodenominatorvalue
     FROM msemr_observation o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.id = ? ORDER BY c.kvt_sequence, c.id`,
    [summaryId],
  );
  // One component is enough to settle the shape: observations in the older shape are then not
  // read, and the two are never mixed.
  if (trials.length > 0) return trials;
  // Reached also when the summary exists without components; excluding its id keeps it from being
  // returned as a trial. These rows come latest first, unlike the rising sequence above, with the
  // id settling equal times.
  return databaseService.executeSql<TaskAnalysisTrialRow>(
    `SELECT 'v1' AS shape, id, msemr_valuestring, msemr_effectivetypedatetime, msemr_valuerationumeratorvalue,
       msemr_valueratiodenominatorvalue
     FROM msemr_observation WHERE kvt_encounterservice_id = ? AND kvt_target_id = ? AND id <> ?
     ORDER BY ${sqlNormalizedDateTimeExpr('msemr_effectivetypedatetime')} DESC, id`,
    [sessionId, targetId, summaryId],
  );
}

export async function getObservationComponentsForTrials(
  observationIds: readonly string[],
): Promise<TrialComponentRow[]> {
  // Without ids there is nothing to find, so the database is not asked.
  if (observationIds.length === 0) return [];
  // The whole list is bound as one parameter. Rows are ordered by sequence across all the
  // observations, so components of different ones may alternate; group them by
  // msemr_observation_id where that matters.
  return databaseService.executeSql<TrialComponentRow>(
    `SELECT * FROM msemr_observationcomponent WHERE msemr_observation_id ${IN_ID_LIST} ORDER BY kvt_sequence, id`,
    [idList(observationIds)],
  );
}

/** The answers to the steps of one trial. */
export function getGoalTargetObservationsForTrialComponent(componentId: string): Promise<StepAnswerRow[]> {
  // The left join keeps answers that have no prompt level. No order is requested, so callers must
  // not rely on one.
  return databaseService.executeSql<StepAnswerRow>(
    `SELECT answer.*, level.kvt_name AS promptLevelName FROM kvt_goaltargetobservation answer
     LEFT JOIN kvt_promptlevel level ON level.id = answer.kvt_promptlevel_id
     WHERE answer.kvt_observationcomponent_id = ?`,
    [componentId],
  );
}
