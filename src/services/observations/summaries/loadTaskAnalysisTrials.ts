// The trials of a task analysis in a session, in the order in which screens show them. Reads both forms of storage: an
// entry of the session's summary for each trial, or an observation of its own.
import { OBSERVATION_COMPONENT_STATUS_CODES } from '../../../config/optionSets';
import { type TaStepAnswer, taStepAnswerFromConceptId } from '../../../config/taskAnalysis';
import { generateId } from '../../../ground/ids/ids';
import {
  getGoalTargetObservationsForTrialComponent,
  getObservationComponentsForTrials,
  getTaskAnalysisTrialRows,
  type StepAnswerRow,
  type TaskAnalysisTrialRow,
} from '../../../queries/observations/observations';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { percentScore } from '../../../shared/measures/entries';
import { optionLabel } from '../../../shared/text/optionLabels';
import { countStepResults, type ObservationComponent, type TaTrialStatus } from '../scores';
import type { TargetListItem, TaskAnalysisStep } from '../TargetListItem';
import type { TaskAnalysisStepAnswer, TaskAnalysisTrial } from '../TaskAnalysisTrial';
import { isAnswered, trialNumberFromLabel } from '../taskAnalysisSteps';

/**
 * Both forms of storage end in this shape, but only v2 rows yield step components; trials read
 * from v1 rows come with an empty list.
 */
export interface TaskAnalysisData {
  /** The highest number first. */
  readonly trials: TaskAnalysisTrial[];
  /** The stored answers to steps. */
  readonly stepComponents: ObservationComponent[];
}

/**
 * Narrows the union by its shape, so that each reader can touch only the columns of its own form.
 */
type RowOfShape<Shape extends TaskAnalysisTrialRow['shape']> = Extract<
  TaskAnalysisTrialRow,
  { shape: Shape }
>;

/**
 * Splits the rows by form, lets one reader build the trials, then sorts them and adds hints to the
 * open one. Without steps on the target an empty list is used.
 */
export async function loadTaskAnalysisTrials(
  sessionId: string,
  {
    id: targetId,
    taskAnalysisSteps: steps = [],
    taAllSteps,
  }: Pick<TargetListItem, 'id' | 'taskAnalysisSteps' | 'taAllSteps'>,
): Promise<TaskAnalysisData> {
  const rows = await getTaskAnalysisTrialRows(sessionId, targetId);
  const current = rows.filter((row) => row.shape === 'v2');
  const older = rows.filter((row) => row.shape === 'v1');
  // One v2 row is enough for all v1 rows of the session to be left out; the two forms are never
  // mixed in a result.
  const { trials, stepComponents } =
    current.length > 0
      ? await readTrials(current, targetId, steps, taAllSteps)
      : { trials: await readSessionOlderTrials(older, targetId, steps), stepComponents: [] };
  // withPreviousResults relies on this order: it searches from the end for the lowest number and
  // from the start for the highest.
  trials.sort((first, second) => second.trialNumber - first.trialNumber);
  return { trials: withPreviousResults(trials), stepComponents };
}

/** A trial also shows its answers to steps that are no longer taught. */
export async function readTrials(
  rows: readonly RowOfShape<'v2'>[],
  targetId: string,
  taughtSteps: readonly TaskAnalysisStep[],
  steps = taughtSteps,
): Promise<TaskAnalysisData> {
  // Promise.all keeps the order of the rows, so answers[index] below belongs to rows[index].
  const answers = await Promise.all(rows.map(({ id }) => getGoalTargetObservationsForTrialComponent(id)));
  const trials = rows.map((row, index) => {
    // Walks the wider list of steps, so the order of that list, not of the answers, decides what
    // is shown. When taAllSteps is undefined the default makes both lists the same.
    const allSteps = steps.flatMap((step) => {
      const answer = answers[index]?.find((other) => idsEqual(other.kvt_goaltarget_id, step.id));
      if (answer) return answeredStep(step, answer);
      // Without an answer a step appears only if it is still taught; flatMap drops the empty array
      // of any other.
      return taughtSteps.some(({ id }) => id === step.id) ? openStep(step) : [];
    });
    const label = optionLabel(row.statuscode, OBSERVATION_COMPONENT_STATUS_CODES)?.toLowerCase();
    // This has to come before the status is worked out: a completed trial with 3 answers among 5
    // steps keeps those 3 and stays completed, where all 5 would make it in progress.
    const trialSteps = label === 'completed' ? askedSteps(allSteps) : allSteps;
    // A stored label of incomplete wins over what the answers say, and such a trial gets no score.
    // Any other label leaves the status to the steps.
    return {
      id: row.id,
      observationId: targetId,
      trialNumber: row.trialNumber ?? 1,
      ...trialState(trialSteps, label === 'incomplete' ? 'incomplete' : statusOf(trialSteps)),
      timestamp: row.msemr_effectivetypedatetime ?? new Date().toISOString(),
    };
  });
  // The sequence runs on across trials: with two trials of 3 answers each, the second starts at 3.
  // Only an independent answer has the value 1; prompted or not applicable ones have 0.
  const stepComponents = answers.flat().map((answer, index) => {
    const isCorrect = answerOf(answer) === 'independent';
    return {
      id: answer.id,
      observationId: targetId,
      timestamp: answer.kvt_datetime ?? new Date().toISOString(),
      sequence: index,
      value: isCorrect ? 1 : 0,
      isCorrect,
    };
  });
  return { trials, stepComponents };
}

/**
 * Loads the entries of all rows in one query, then hands them out by observation id. It returns
 * one trial per row in the same order, which readSessionOlderTrials depends on.
 */
export async function readOlderTrials(
  rows: readonly RowOfShape<'v1'>[],
  targetId: string,
  steps: readonly TaskAnalysisStep[],
): Promise<TaskAnalysisTrial[]> {
  const entries = await getObservationComponentsForTrials(rows.map(({ id }) => id));
  return rows.map((row) => {
    const trialSteps = steps.map((step): TaskAnalysisStepAnswer => {
      // These entries know their step only by number, and one without a number counts as 0, so it
      // can match only a step numbered 0.
      const entry = entries.find(
        (other) => other.msemr_observation_id === row.id && (other.kvt_sequence ?? 0) === step.stepNumber,
      );
      if (!entry) return openStep(step);
      // The older form knows two outcomes: a value above 0 is independent, while 0 or null is not
      // completed.
      const isIndependent = (entry.msemr_valuequantityvalue ?? 0) > 0;
      return { ...openStep(step), id: entry.id, result: isIndependent ? 'independent' : 'notCompleted' };
    });
    // statusOf calls a trial without steps empty, which would hide that its row exists; here it
    // becomes completed instead.
    return {
      id: row.id,
      observationId: targetId,
      trialNumber: trialNumberFromLabel(row.msemr_valuestring),
      // Such a trial may have been stored without its steps.
      ...trialState(trialSteps, trialSteps.length === 0 ? 'completed' : statusOf(trialSteps)),
      timestamp: row.msemr_effectivetypedatetime ?? new Date().toISOString(),
    };
  });
}

/** A value from a sheet of paper stands among them, but is no trial that waits for answers. */
async function readSessionOlderTrials(
  rows: readonly RowOfShape<'v1'>[],
  targetId: string,
  steps: readonly TaskAnalysisStep[],
): Promise<TaskAnalysisTrial[]> {
  const trials = await readOlderTrials(rows, targetId, steps);
  // The index leads back to the row because nothing has been sorted or removed yet. An empty trial
  // stays only if its row holds a text.
  return trials.filter(({ status }, index) => status !== 'empty' || rows[index]?.msemr_valuestring);
}

/**
 * The id is put in lower case before the lookup.
 */
const answerOf = (answer: StepAnswerRow): TaStepAnswer =>
  taStepAnswerFromConceptId(answer.kvt_valuecodeableconcept_id?.toLowerCase());

/** What a completed trial has no answer for wasn't taught then, or wasn't a step of the target yet. */
function askedSteps(steps: readonly TaskAnalysisStepAnswer[]): readonly TaskAnalysisStepAnswer[] {
  const answered = steps.filter(isAnswered);
  // With no answer at all the full list is kept, so the trial still shows its steps and counts as
  // empty.
  return answered.length > 0 ? answered : steps;
}

/**
 * The id is new on each call, so an unanswered step has a different one after every load.
 */
const openStep = (step: TaskAnalysisStep): TaskAnalysisStepAnswer => ({
  id: generateId(),
  goalTargetId: step.id,
  stepNumber: step.stepNumber,
  description: step.description,
  result: 'notAttempted',
});

/**
 * Starts from the open step and overrides its made-up id and result; the spread must stay first.
 * The prompt keys are absent, not undefined, when no prompt level was stored.
 */
const answeredStep = (step: TaskAnalysisStep, answer: StepAnswerRow): TaskAnalysisStepAnswer => ({
  ...openStep(step),
  id: answer.id,
  result: answerOf(answer),
  answeredAt: answer.kvt_datetime ?? undefined,
  ...(answer.kvt_promptlevel_id && {
    promptLevelId: answer.kvt_promptlevel_id,
    promptLevelName: answer.promptLevelName ?? undefined,
  }),
});

function statusOf(steps: readonly TaskAnalysisStepAnswer[]): TaTrialStatus {
  // This check also catches an empty list, for which every() below would be true and report a
  // completed trial.
  if (!steps.some(isAnswered)) return 'empty';
  return steps.every(isAnswered) ? 'completed' : 'in-progress';
}

function trialState(steps: readonly TaskAnalysisStepAnswer[], status: TaTrialStatus) {
  const { correct, scored } = countStepResults(steps);
  // Only a completed trial is scored, so a half-answered one shows no percentage that would still
  // change. A null score leaves the key out.
  const score = status === 'completed' ? percentScore(correct, scored) : null;
  return { steps, status, ...(score !== null && { score }) };
}

/** The trial that is under way shows how each step went in the first completed one. */
function withPreviousResults(trials: readonly TaskAnalysisTrial[]): TaskAnalysisTrial[] {
  // With trials 3 (in progress), 2 and 1 (both completed), findLast picks 1 as the source and find
  // picks 3 as the one to receive hints.
  const source = trials.findLast(({ status }) => status === 'completed');
  const open = trials.find(({ status }) => status === 'in-progress' || status === 'empty');
  if (!source || !open) return [...trials];
  return trials.map((trial) =>
    trial === open ? { ...trial, steps: withHints(trial.steps, source) } : trial,
  );
}

export function withHints(
  steps: readonly TaskAnalysisStepAnswer[],
  source: TaskAnalysisTrial,
): TaskAnalysisStepAnswer[] {
  // Steps are paired by number, not by id; one that the source doesn't have gets undefined.
  return steps.map((step) => ({
    ...step,
    previousResult: source.steps.find(({ stepNumber }) => stepNumber === step.stepNumber)?.result,
  }));
}
