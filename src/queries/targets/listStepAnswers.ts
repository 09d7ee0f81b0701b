/*
 * Reads, with a single query, the answers to a target's steps from three joined tables: the
 * observation, its components and the answers under each. One row comes back per answer, so the
 * observation's columns repeat for all its steps and trials.
 */
import { databaseService } from '../../database/databaseService';
import { isActiveRecordSql } from '../clinicalSql';
import { notExcludedSql } from '../observations/exclusionStatus';
import { hasComponentStatusSql } from '../observations/taskAnalysisTrials';

export interface StepAnswer {
  readonly observationId: string;
  readonly observedDate: string | null;
  readonly categoryId: string | null;
  /** In lower case, as the answer's. */
  readonly stepId: string;
  /**
   * An answer stored without a value gives an empty string, not null.
   */
  readonly answerId: string;
}

/** Every answer that was given to a step of the target in a completed trial. */
export function listStepAnswers(targetId: string): Promise<StepAnswer[]> {
  // Sorting by observation id keeps the rows of one observation together, but says nothing about
  // time: whoever needs that sorts by `observedDate`.
  return databaseService.executeSql<StepAnswer>(
    `SELECT o.id AS observationId, o.msemr_effectivetypedatetime AS observedDate, o.kvt_category_id AS categoryId,
       lower(answer.kvt_goaltarget_id) AS stepId, lower(COALESCE(answer.kvt_valuecodeableconcept_id, '')) AS answerId
     FROM msemr_observation o
     JOIN msemr_observationcomponent trial ON trial.msemr_observation_id = o.id
     JOIN kvt_goaltargetobservation answer ON answer.kvt_observationcomponent_id = trial.id
     WHERE o.kvt_target_id = ? AND ${isActiveRecordSql('o')} AND ${notExcludedSql('o')}
       AND answer.kvt_goaltarget_id IS NOT NULL AND ${hasComponentStatusSql('trial', ['Completed'])}
     ORDER BY o.id`,
    [targetId],
  );
}
