// Stores the trials of a task analysis: a trial is an entry of the session's summary, with a row for the answer to each
// step. A trial counts as completed only once all its answers are stored.
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { TA_NA_ID, TA_YES_ID, taStepConceptId } from '../../../config/taskAnalysis';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { combineGuids } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import { requirePerformerId } from '../../../queries/observations/observations';
import {
  EMPTY_TA_TOTALS,
  hasComponentStatusSql,
  type TaTotals,
} from '../../../queries/observations/taskAnalysisTrials';
import { changeAndSend, deleteRow, type QueuedWriter, updateFields } from '../../../queries/queuedWrites';
import { notRefusedSql } from '../../../queries/refusedRows';
import type { TaStepResult, TaTrialStatus } from '../scores';
import type { TargetListItem } from '../TargetListItem';
import type { TaskAnalysisStepAnswer, TaskAnalysisTrial } from '../TaskAnalysisTrial';
import { goalTargetIdOfStep } from '../taskAnalysisSteps';
import {
  type DataOwner,
  insertEntry,
  localMidnightIso,
  pruneObservationIfEmpty,
  resolveSessionStartIso,
  upsertSummary,
} from './summaryObservation';

/**
 * What one write of a trial needs: the owner that gives the session and performer, the target that
 * is scored, and the trial itself. The ids of target and session combine into the id of the
 * summary, and the target's steps are what turns an answer into a goal target id.
 */
export interface TrialWrite extends DataOwner {
  readonly target: Pick<TargetListItem, 'id' | 'observationCategoryId' | 'taskAnalysisSteps'>;
  readonly trial: TaskAnalysisTrial;
  /**
   * Left out, it is written as false, and an update of a stored trial writes it again; a trial
   * added after the session needs it on every write.
   */
  readonly addedAfterSession?: boolean;
}

const log = logger.child('DataCollectionPersistence');

/** Stores answers to steps of the trial, and with the first ones the trial. */
export async function recordTaskAnalysisAnswers(
  write: TrialWrite,
  answers: readonly TaskAnalysisStepAnswer[],
): Promise<void> {
  const { trial, target } = write;
  const isIncomplete = trial.status === 'incomplete';
  try {
    const startedAt = await resolveSessionStartIso(write.sessionId);
    await changeAndSend(async (tx) => {
      const [stored] = await tx.executeSql('SELECT 1 FROM msemr_observationcomponent WHERE id = ?', [
        trial.id,
      ]);
      if (!stored) {
        // Even a trial whose steps are all answered starts as in progress, because its answers are
        // stored only afterwards; the completed status has to wait for the count below.
        const status = isIncomplete ? 'incomplete' : 'in-progress';
        await persistTaskAnalysisTrialToDb(tx, withTrialStatus(write, status), startedAt);
      }
      for (const step of answers) await persistTaskAnalysisStepToDb(tx, trial.id, step, target);
      // A step without a goal target still takes a place in the list, so its length stays the
      // number of steps in the trial.
      const stepIds = trial.steps.map((step) => goalTargetIdOfStep(step, target.taskAnalysisSteps) ?? '');
      // A trial that was given up keeps its status however many answers it has. Otherwise the
      // stored answers decide, not the trial in memory: with three steps and two stored, 2 < 3
      // leaves it in progress, and the third answer lets it go on.
      if (isIncomplete || (await countAnsweredGoalTargets(tx, trial.id, stepIds)) < stepIds.length) return;
      // The second write finds the row, changes its status and scores the summary again, now with
      // the answers of this trial.
      await persistTaskAnalysisTrialToDb(tx, withTrialStatus(write, 'completed'), startedAt);
    });
  } catch (error) {
    log.error('recordTaskAnalysisAnswers failed:', error);
    throw error;
  }
}

/** The trial is as it stands without the answers. */
export async function undoTaskAnalysisStepsFromDb(
  write: TrialWrite,
  answerIds: readonly string[],
): Promise<void> {
  const { trial, target, sessionId } = write;
  const startedAt = await resolveSessionStartIso(sessionId);
  await changeAndSend(async (tx) => {
    for (const id of answerIds) await deleteRow(tx, 'kvt_goaltargetobservation', id);
    // Looks for what is left only after the deletions, since a trial row stays just as long as it
    // has an answer.
    const [answer] = await tx.executeSql(
      'SELECT 1 FROM kvt_goaltargetobservation WHERE kvt_observationcomponent_id = ? LIMIT 1',
      [trial.id],
    );
    if (answer) {
      // The status is taken from the caller's trial, not worked out from the answers that remain.
      // It has to be stored before the summary is scored, which reads completed trials from the
      // database.
      const statuscode = componentStatusCode(trial.status);
      await updateFields(tx, 'msemr_observationcomponent', trial.id, { statuscode });
    } else {
      await deleteRow(tx, 'msemr_observationcomponent', trial.id);
    }
    await upsertTaskAnalysisSummary(tx, write, startedAt);
    // Comes last, because scoring may itself have written the summary row that is now without
    // entries.
    await pruneObservationIfEmpty(tx, combineGuids(target.id, sessionId));
  });
}

/** Does nothing for a trial that has no answers yet. */
export async function markTrialIncompleteInDb(trialId: string): Promise<void> {
  const statuscode = componentStatusCode('incomplete');
  // Changes the status alone; the score on the summary is not worked out again here.
  await changeAndSend((tx) => updateFields(tx, 'msemr_observationcomponent', trialId, { statuscode }));
}

/**
 * Updates the trial or inserts it, and scores the summary in between. An update comes first so
 * that the scoring sees the new status; an insert comes last so that the summary which the entry
 * points to is written before it. A newly inserted trial is therefore not part of the score until
 * a later write.
 */
export async function persistTaskAnalysisTrialToDb(
  tx: QueuedWriter,
  write: TrialWrite,
  startedAt: string | null,
): Promise<void> {
  const { trial, target } = write;
  const fields = {
    msemr_observation_id: combineGuids(target.id, write.sessionId),
    kvt_sequence: trial.trialNumber,
    statuscode: componentStatusCode(trial.status),
    msemr_valuedatetime: trial.timestamp,
    kvt_addedaftersession: write.addedAfterSession ?? false,
  };
  const isStored = await updateFields(tx, 'msemr_observationcomponent', trial.id, fields);
  await upsertTaskAnalysisSummary(tx, write, startedAt);
  if (!isStored) await insertEntry(tx, 'msemr_observationcomponent', trial.id, fields);
}

/**
 * Stores one answer under its own id, the id by which undoing deletes it. The answer needs a
 * matching step in the target, or the method throws before anything is inserted. A missing answer
 * time becomes the present time, and without a prompt level that column is left out of the row.
 */
export async function persistTaskAnalysisStepToDb(
  tx: QueuedWriter,
  trialId: string,
  step: TaskAnalysisStepAnswer,
  target: Pick<TargetListItem, 'taskAnalysisSteps'>,
): Promise<void> {
  const goalTargetId = goalTargetIdOfStep(step, target.taskAnalysisSteps);
  if (!goalTargetId) throw new Error('A task-analysis answer has no step to be stored against');
  await insertEntry(tx, 'kvt_goaltargetobservation', step.id, {
    kvt_observationcomponent_id: trialId,
    kvt_goaltarget_id: goalTargetId,
    kvt_valuecodeableconcept_id: stepConceptIdOf(step.result),
    kvt_datetime: step.answeredAt ?? presentTime().toISOString(),
    ...(step.promptLevelId && { kvt_promptlevel_id: step.promptLevelId }),
  });
}

/** How many of the target's steps the trial has an answer for. */
export async function countAnsweredGoalTargets(
  tx: QueuedWriter,
  trialId: string,
  goalTargetIds: readonly string[],
): Promise<number> {
  if (goalTargetIds.length === 0) return 0;
  // Two answers to the same step count once, and answers to steps outside the list do not count,
  // so the result can be compared with the number of steps.
  const [answered] = await tx.executeSql<{ count: number }>(
    `SELECT count(DISTINCT kvt_goaltarget_id) AS count FROM kvt_goaltargetobservation
     WHERE kvt_observationcomponent_id = ? AND kvt_goaltarget_id ${IN_ID_LIST}`,
    [trialId, idList(goalTargetIds)],
  );
  return answered?.count ?? 0;
}

/**
 * Both 'in-progress' and 'empty' become 'InProgress'.
 */
export function componentStatusCode(status: TaTrialStatus): 'Completed' | 'Incomplete' | 'InProgress' {
  if (status === 'completed') return 'Completed';
  return status === 'incomplete' ? 'Incomplete' : 'InProgress';
}

/** A step that was done with a prompt counts as not done. */
export const stepConceptIdOf = (result: TaStepResult): string =>
  taStepConceptId(result === 'prompted' || result === 'notAttempted' ? 'notCompleted' : result);

/** Scores the completed trials as they are stored: what is shown may be ahead of that. */
async function upsertTaskAnalysisSummary(
  tx: QueuedWriter,
  { target, trial, ...owner }: TrialWrite,
  startedAt: string | null,
): Promise<void> {
  const summaryId = combineGuids(target.id, owner.sessionId);
  const { trials, correct, scored } = await readCompletedTrials(tx, summaryId);
  // All trials of a session share the local midnight of its start; the trial's own time serves
  // only when the start is unknown.
  const effectiveAt = startedAt ? localMidnightIso(startedAt) : trial.timestamp;
  // Null means that no completed trial exists, which differs from a score of zero: one completed
  // trial with only NA answers gives 0 of 0.
  const values = {
    msemr_valuerationumeratorvalue: trials > 0 ? correct : null,
    msemr_valueratiodenominatorvalue: trials > 0 ? scored : null,
  };
  if (trials === 0) {
    // A score that is gone has to reach the server as a change: a new row leaves out what is empty.
    const cleared = {
      msemr_code_id: OBSERVATION_CODE_IDS.TaskAnalysis,
      msemr_effectivetypedatetime: effectiveAt,
      ...values,
    };
    requirePerformerId(owner.performerId);
    // If there is no summary row to clear, the update reports so and the upsert below creates one
    // with null values.
    if (await updateFields(tx, 'msemr_observation', summaryId, cleared)) return;
  }
  await upsertSummary(tx, {
    ...owner,
    targetId: target.id,
    categoryId: target.observationCategoryId,
    codeId: OBSERVATION_CODE_IDS.TaskAnalysis,
    status: 'preliminary',
    effectiveAt,
    values,
  });
}

/**
 * Adds up the answers of all completed trials of the summary. The join gives a row for each
 * answer, hence the distinct count of trials, and drops trials without answers. An answer without
 * a concept still counts as scored: one yes, one NA and one empty concept give 1 correct of 2
 * scored. Ids are compared in lower case, and a sum over no rows becomes 0.
 */
async function readCompletedTrials(tx: QueuedWriter, summaryId: string): Promise<TaTotals> {
  const [totals] = await tx.executeSql<TaTotals>(
    `SELECT count(DISTINCT c.id) AS trials,
       COALESCE(SUM(lower(answer.kvt_valuecodeableconcept_id) = '${TA_YES_ID}'), 0) AS correct,
       COALESCE(SUM(COALESCE(lower(answer.kvt_valuecodeableconcept_id), '') <> '${TA_NA_ID}'), 0) AS scored
     FROM msemr_observationcomponent c
     JOIN kvt_goaltargetobservation answer ON answer.kvt_observationcomponent_id = c.id
     WHERE c.msemr_observation_id = ? AND ${notRefusedSql('kvt_goaltargetobservation', 'answer')} AND ${hasComponentStatusSql('c', ['Completed'])}`,
    [summaryId],
  );
  return totals ?? EMPTY_TA_TOTALS;
}

/**
 * Copies the write and its trial, so the caller's objects keep their status.
 */
export const withTrialStatus = (write: TrialWrite, status: TaTrialStatus): TrialWrite => ({
  ...write,
  trial: { ...write.trial, status },
});
