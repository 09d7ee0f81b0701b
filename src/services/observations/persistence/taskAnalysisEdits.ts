// Writes the corrected trials of a task analysis. Trials that an older device recorded keep their form: an observation
// for each trial, with an entry for each step. New ones join them there as long as any is left.
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { databaseService } from '../../../database/databaseService';
import { combineGuids } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { preserveExcludedStatus } from '../../../queries/observations/exclusionStatus';
import { requirePerformerId } from '../../../queries/observations/observations';
import { deleteRow, deleteWithParts, type QueuedWriter, updateFields } from '../../../queries/queuedWrites';
import type { SummaryStatus } from '../../../shared/measures/Measure';
import type { TargetListItem } from '../TargetListItem';
import type { TaskAnalysisStepAnswer, TaskAnalysisTrial } from '../TaskAnalysisTrial';
import { goalTargetIdOfStep, isAnswered, trialNumberFromLabel } from '../taskAnalysisSteps';
import { UnstorableTaskAnalysisAnswersError } from '../UnstorableTaskAnalysisAnswersError';
import { type DataOwner, insertEntry, pruneObservationIfEmpty } from './summaryObservation';
import {
  componentStatusCode,
  persistTaskAnalysisStepToDb,
  persistTaskAnalysisTrialToDb,
  stepConceptIdOf,
  withTrialStatus,
} from './taskAnalysisWrites';

const log = logger.child('DataCollectionStore');

/**
 * Both lists are complete and matched by trial id: a trial missing from `after` is to be deleted,
 * one missing from `before` is new.
 */
export interface TrialEdits {
  readonly owner: DataOwner;
  readonly target: TargetListItem;
  readonly before: readonly TaskAnalysisTrial[];
  readonly after: readonly TaskAnalysisTrial[];
}

/** "v2": an entry of the session's summary. "v1": an observation of its own. */
type ObservationShape = 'v2' | 'v1';

/**
 * Made before the transaction from what the database holds, so that `writeTrialEdits` finds each
 * decision taken. `shapes` has no key for a trial of `before` that isn't stored; the steps below
 * rely on that to tell the two apart.
 */
export interface TrialEditPlan extends TrialEdits {
  readonly shapes: ReadonlyMap<string, ObservationShape>;
  /** Numbered anew, after all stored trials. */
  readonly newTrials: readonly TaskAnalysisTrial[];
  readonly newShape: ObservationShape;
}

/** Rejects when an answer could not be stored: nothing may be written then. */
export async function planTrialEdits(edits: TrialEdits): Promise<TrialEditPlan> {
  const { owner, target, before, after } = edits;
  const shapes = new Map<string, ObservationShape>();
  // The database decides what counts as stored, not the list: a trial that was only shown on the
  // screen gets no shape and, once answered, is inserted like a new one.
  for (const { id } of before) {
    const shape = await detectObservationShape(id);
    if (shape) shapes.set(id, shape);
  }
  // A trial that was started and never answered has not been stored yet.
  const added = after.filter(
    ({ id, steps }) => !shapes.has(id) && (!findTrial(before, id) || steps.some(isAnswered)),
  );
  // Without additions the query is spared. The shape then comes out as "v2", which no trial uses.
  const stored = added.length > 0 ? await readStoredTrials(owner.sessionId, target.id) : NO_STORED_TRIALS;
  // With no older trials this is true, so the first trial of a target becomes an entry. An older
  // one that `before` doesn't contain, perhaps from another device, counts as left and keeps new
  // trials in the older form.
  const isOlderGone = stored.olderIds.every((id) => findTrial(before, id) && !findTrial(after, id));
  const newShape = stored.hasEntries || isOlderGone ? 'v2' : 'v1';
  const lastNumber = newShape === 'v1' ? stored.lastOlderNumber : stored.lastNumber;
  // The numbers are read before anything is deleted: with entries 1 to 3 stored, of which 3 is
  // removed, two added trials get 4 and 5. Where new entries replace older trials that all go,
  // `lastNumber` is 0 and they start at 1.
  const newTrials = added.map((trial, index) => ({ ...trial, trialNumber: lastNumber + index + 1 }));
  const plan: TrialEditPlan = { ...edits, shapes, newTrials, newShape };
  refuseUnstorableAnswers(plan);
  return plan;
}

/**
 * Runs inside the caller's transaction, with a plan that has passed the checks. Trials are deleted
 * first, then added, then edited, and the summary is looked at last.
 */
export async function writeTrialEdits(
  tx: QueuedWriter,
  plan: TrialEditPlan,
  sessionStartedAt: string | null,
): Promise<void> {
  const { owner, target, before, after, shapes, newTrials } = plan;
  const removed = before.filter(({ id }) => !findTrial(after, id));
  for (const { id } of removed) await deleteTrial(tx, id, shapes.get(id));
  for (const trial of newTrials) {
    if (plan.newShape === 'v1') {
      await insertOlderTrial(tx, plan, trial);
      continue;
    }
    // The trial is written twice: as in progress before its answers, and with its own status once
    // they are all stored.
    const write = { ...owner, target, trial, addedAfterSession: true };
    await persistTaskAnalysisTrialToDb(tx, withTrialStatus(write, 'in-progress'), sessionStartedAt);
    for (const step of trial.steps.filter(isAnswered)) {
      await persistTaskAnalysisStepToDb(tx, trial.id, step, target);
    }
    await persistTaskAnalysisTrialToDb(tx, write, sessionStartedAt);
  }
  // Trials that `before` doesn't have were written above. One that was known but not stored can
  // come by here again; `saveEditedTaTrial` passes it over because it has no shape.
  for (const trial of after) {
    const previous = findTrial(before, trial.id);
    if (previous && !isSame(previous, trial)) await saveEditedTaTrial(tx, plan, previous, trial);
  }
  // Has to come after the inserts: if the only entry is replaced by a new one, an earlier check
  // would find the summary empty and delete it or clear its values.
  if (removed.length > 0) await pruneObservationIfEmpty(tx, combineGuids(target.id, owner.sessionId));
}

/** The edited trials with the numbers under which they are stored. */
export function trialsAsSaved({ after, newTrials }: TrialEditPlan): TaskAnalysisTrial[] {
  return after.map((trial) => findTrial(newTrials, trial.id) ?? trial);
}

/** Null when there is no such trial or data point. */
export async function detectObservationShape(id: string): Promise<ObservationShape | null> {
  // An entry and an observation can't be told apart by their id, so both tables are asked at once.
  const [row] = await databaseService.executeSql<{ isEntry: number; isObservation: number }>(
    `SELECT EXISTS (SELECT 1 FROM msemr_observationcomponent WHERE id = ?) AS isEntry,
       EXISTS (SELECT 1 FROM msemr_observation WHERE id = ?) AS isObservation`,
    [id, id],
  );
  if (row?.isEntry) return 'v2';
  return row?.isObservation ? 'v1' : null;
}

// --- Planning -------------------------------------------------------------------------------------

interface StoredTrials {
  readonly hasEntries: boolean;
  readonly lastNumber: number;
  readonly olderIds: readonly string[];
  readonly lastOlderNumber: number;
}

/**
 * Also the base for the results of `readStoredTrials`, which sets just the fields that apply.
 */
const NO_STORED_TRIALS: StoredTrials = { hasEntries: false, lastNumber: 0, olderIds: [], lastOlderNumber: 0 };

async function readStoredTrials(sessionId: string, targetId: string): Promise<StoredTrials> {
  const summaryId = combineGuids(targetId, sessionId);
  const [entries] = await databaseService.executeSql<{ count: number; lastNumber: number | null }>(
    `SELECT count(*) AS count, max(kvt_sequence) AS lastNumber FROM msemr_observationcomponent
     WHERE msemr_observation_id = ?`,
    [summaryId],
  );
  // Any entry settles the form of new trials, so older ones needn't be read. The highest number
  // counts, not the count: after entries 1, 2 and 5 comes 6.
  if (entries?.count) return { ...NO_STORED_TRIALS, hasEntries: true, lastNumber: entries.lastNumber ?? 0 };
  // Older trials are known by their label. The summary of the same session and target is left out
  // by its id, as it is no trial.
  const older = await databaseService.executeSql<{ id: string; label: string }>(
    `SELECT id, msemr_valuestring AS label FROM msemr_observation
     WHERE kvt_encounterservice_id = ? AND kvt_target_id = ? AND id <> ? AND msemr_valuestring IS NOT NULL`,
    [sessionId, targetId, summaryId],
  );
  // The 0 covers a target without older trials: `Math.max` of nothing would be -Infinity.
  return {
    ...NO_STORED_TRIALS,
    olderIds: older.map(({ id }) => id),
    lastOlderNumber: Math.max(0, ...older.map(({ label }) => trialNumberFromLabel(label))),
  };
}

/**
 * Refuses the whole save for either of two reasons: a new answer in a "v2" trial whose step has no
 * goal target, or a step marked 'na' in a "v1" trial. It runs while planning, so an error leaves
 * the database untouched.
 */
function refuseUnstorableAnswers(plan: TrialEditPlan): void {
  const { target, before, after, shapes, newTrials, newShape } = plan;
  // New trials have no key in `shapes` and take the planned shape. A trial that was started but
  // not answered has neither, and passes both checks.
  const shapeOf = ({ id }: TaskAnalysisTrial) => (findTrial(newTrials, id) ? newShape : shapes.get(id));
  const homeless = after.flatMap((trial) => {
    if (shapeOf(trial) !== 'v2') return [];
    // An answer that is already stored has its own row and is changed through the id of that row,
    // which needs no goal target. In a trial that isn't stored yet, every answer has to be
    // checked.
    const answeredBefore = answeredStepNumbers(
      shapes.has(trial.id) ? findTrial(before, trial.id) : undefined,
    );
    const steps = trial.steps.filter(
      (step) =>
        isAnswered(step) &&
        !answeredBefore.has(step.stepNumber) &&
        !goalTargetIdOfStep(step, target.taskAnalysisSteps),
    );
    return steps.length > 0 ? { id: trial.id, steps: steps.map(({ stepNumber }) => stepNumber) } : [];
  });
  if (homeless.length > 0) {
    log.error('task-analysis step answers have no goal target to store against — the save was refused', {
      targetId: target.id,
      trials: homeless.map(({ id, steps }) => `${id}:${steps.join('/')}`).join(','),
    });
    throw new UnstorableTaskAnalysisAnswersError(homeless.map(({ id }) => id));
  }

  // The older form holds 1 or 0 for a step: 'na' would be stored as 0, just like a step that
  // wasn't done independently.
  const notApplicable = after.filter(
    (trial) => shapeOf(trial) === 'v1' && trial.steps.some(({ result }) => result === 'na'),
  );
  if (notApplicable.length > 0) {
    throw new UnstorableTaskAnalysisAnswersError(
      notApplicable.map(({ id }) => id),
      'naOnLegacyTrial',
    );
  }
}

/**
 * Without a trial the set is empty, so that each of its answers counts as new.
 */
const answeredStepNumbers = (trial: TaskAnalysisTrial | undefined): ReadonlySet<number> =>
  new Set(trial?.steps.filter(isAnswered).map(({ stepNumber }) => stepNumber));

// --- Writing --------------------------------------------------------------------------------------

async function saveEditedTaTrial(
  tx: QueuedWriter,
  { target, shapes }: TrialEditPlan,
  previous: TaskAnalysisTrial,
  trial: TaskAnalysisTrial,
): Promise<void> {
  const shape = shapes.get(trial.id);
  if (!shape) return;
  // A number is written only when it differs from the one before the edit. In the older form it is
  // part of the label.
  const hasNewNumber = trial.trialNumber !== previous.trialNumber;
  if (shape === 'v2') {
    await updateFields(tx, 'msemr_observationcomponent', trial.id, {
      statuscode: componentStatusCode(trial.status),
      ...(hasNewNumber && { kvt_sequence: trial.trialNumber }),
    });
  } else {
    await updateFields(tx, 'msemr_observation', trial.id, {
      msemr_status: await preserveExcludedStatus(trial.id, olderTrialStatus(trial)),
      ...(hasNewNumber && { msemr_valuestring: trialLabel(trial) }),
    });
  }
  // Steps are paired by number. To take an answer back, the step must stay in the list without
  // one: the loop doesn't reach a step that is missing from it.
  for (const step of trial.steps) {
    const before = previous.steps.find(({ stepNumber }) => stepNumber === step.stepNumber);
    await saveEditedStep(tx, { shape, trialId: trial.id, target }, before, step);
  }
}

async function saveEditedStep(
  tx: QueuedWriter,
  { shape, trialId, target }: { shape: ObservationShape; trialId: string; target: TargetListItem },
  before: TaskAnalysisStepAnswer | undefined,
  step: TaskAnalysisStepAnswer,
): Promise<void> {
  // `msemr_observationcomponent` has two roles: under "v2" its rows are whole trials, under "v1"
  // they are the steps of one. The wrong shape would therefore hit rows of another kind.
  const table = shape === 'v2' ? 'kvt_goaltargetobservation' : 'msemr_observationcomponent';
  const wasAnswered = before !== undefined && isAnswered(before);
  // Answer taken back: its row goes. First answer: a row is inserted. Changed answer: the row is
  // updated under the id from `before`, as that is the one stored.
  if (!isAnswered(step)) {
    if (wasAnswered) await deleteRow(tx, table, before.id);
  } else if (!wasAnswered) {
    if (shape === 'v2') await persistTaskAnalysisStepToDb(tx, trialId, step, target);
    else await insertOlderStep(tx, trialId, step);
  } else if (shape === 'v1') {
    if (before.result !== step.result) await updateFields(tx, table, before.id, olderStepValue(step));
  } else if (before.result !== step.result || before.promptLevelId !== step.promptLevelId) {
    await updateFields(tx, table, before.id, {
      kvt_valuecodeableconcept_id: stepConceptIdOf(step.result),
      ...(before.promptLevelId && { kvt_promptlevel_id: step.promptLevelId ?? null }),
    });
  }
}

/**
 * Without a shape nothing was stored, and nothing is deleted.
 */
async function deleteTrial(
  tx: QueuedWriter,
  trialId: string,
  shape: ObservationShape | undefined,
): Promise<void> {
  if (shape === 'v2') await deleteWithParts(tx, 'msemr_observationcomponent', trialId);
  else if (shape === 'v1') await deleteWithParts(tx, 'msemr_observation', trialId);
}

/**
 * The observation comes first, since the steps point to it by its id. The ids of the trial and its
 * steps are kept, so writing them again updates the same rows through `insertEntry`.
 */
async function insertOlderTrial(
  tx: QueuedWriter,
  { owner, target }: TrialEditPlan,
  trial: TaskAnalysisTrial,
): Promise<void> {
  await insertEntry(tx, 'msemr_observation', trial.id, {
    kvt_encounterservice_id: owner.sessionId,
    msemr_subjecttypepatient_id: owner.patientId,
    kvt_target_id: target.id,
    msemr_code_id: OBSERVATION_CODE_IDS.TaskAnalysis,
    msemr_status: olderTrialStatus(trial),
    msemr_effectivetypedatetime: trial.timestamp,
    msemr_valuestring: trialLabel(trial),
    kvt_performer_id: requirePerformerId(owner.performerId),
  });
  for (const step of trial.steps.filter(isAnswered)) await insertOlderStep(tx, trial.id, step);
}

const insertOlderStep = (tx: QueuedWriter, trialId: string, step: TaskAnalysisStepAnswer): Promise<void> =>
  insertEntry(tx, 'msemr_observationcomponent', step.id, {
    msemr_observation_id: trialId,
    kvt_sequence: step.stepNumber,
    ...olderStepValue(step),
    statuscode: 'Completed',
  });

const olderStepValue = ({ result }: TaskAnalysisStepAnswer) => ({
  msemr_valuequantityvalue: result === 'independent' ? 1 : 0,
});

/**
 * `readStoredTrials` gets the number back from this text through `trialNumberFromLabel`, so the
 * wording can't change on one side alone.
 */
const trialLabel = ({ trialNumber }: TaskAnalysisTrial): string => `Trial ${trialNumber}`;

const olderTrialStatus = ({ status }: TaskAnalysisTrial): SummaryStatus =>
  status === 'completed' ? 'final' : 'preliminary';

const findTrial = (trials: readonly TaskAnalysisTrial[], id: string): TaskAnalysisTrial | undefined =>
  trials.find((trial) => trial.id === id);

/**
 * Compares the order of properties, too. A false difference does little harm: the status is
 * written again, while `saveEditedStep` still compares the answers one by one.
 */
const isSame = (first: TaskAnalysisTrial, second: TaskAnalysisTrial): boolean =>
  JSON.stringify(first) === JSON.stringify(second);
