// The trials of the open task analysis. A trial is stored with its first answer, and as completed only after its last.

import { isTaPromptingStepRulesEnabled } from '../../ground/flags/combinedFlags';
import { logger } from '../../ground/logger/logger';
import { presentTime } from '../../ground/platform/serverClock';
import { enqueueDataCollectionWrite } from '../../services/observations/persistence/dataCollectionWrites';
import type { DataOwner } from '../../services/observations/persistence/summaryObservation';
import {
  markTrialIncompleteInDb,
  recordTaskAnalysisAnswers,
  undoTaskAnalysisStepsFromDb,
} from '../../services/observations/persistence/taskAnalysisWrites';
import { summarizeTaTrials, type TaStepResult } from '../../services/observations/scores';
import { withHints } from '../../services/observations/summaries/loadTaskAnalysisTrials';
import { totalsFromTrials } from '../../services/observations/summaries/totalsFromTrials';
import type { TargetListItem } from '../../services/observations/TargetListItem';
import type {
  TaskAnalysisStepAnswer,
  TaskAnalysisTrial,
} from '../../services/observations/TaskAnalysisTrial';
import {
  goalTargetIdOfStep,
  isAnswered,
  linkedProbeStoppedSteps,
  nextStepAnswerTime,
  stopsAtFirstIncorrect,
} from '../../services/observations/taskAnalysisSteps';
import type { DataCollectionStore, TaskAnalysisActions } from './DataCollectionState';
import { findListRow, findOpenTarget, setListRowSummary } from './listRows';
import { reportNotSaved, reportObservationSaveFailure } from './reportObservationSaveFailure';
import { createTrial, reopenTaSteps, replaceTrial, withSteps } from './taskAnalysisTrials';
import { dataOwner, guardDataCollectionWrite } from './writeGuard';

const STEP_GONE_MESSAGE =
  'A task analysis answer was not saved: its step no longer matches this target’s steps. Reopen the target and record it again.';

const log = logger.child('DataCollectionStore');

/** The open target with one of its trials, in the session that the data belong to. */
interface OpenTrial {
  /**
   * The four are read at one moment, and trial is an element of trials. After a wait they may be
   * out of date; latestOf fetches them anew.
   */
  readonly owner: DataOwner;
  readonly target: TargetListItem;
  readonly trial: TaskAnalysisTrial;
  readonly trials: readonly TaskAnalysisTrial[];
}

/**
 * Answers and incomplete marks are shown first and written through the queue; a failed write takes
 * back just its own change. Undoing goes the other way round: first the database, then the screen.
 */
export const createTaskAnalysisActions = (store: DataCollectionStore): TaskAnalysisActions => ({
  startNewTrial(targetId) {
    const { currentTrials } = store.getState();
    const open = findOpenTarget(store, targetId);
    if (!open) return;
    // The steps of the list row replace those of the open target. Without a row, or without steps
    // on it, nothing is spread and the open target keeps its own.
    const target = { ...open, ...stepsByNow(store, targetId) };
    const trial = createTrial(target, currentTrials, 'in-progress');
    // New trials are put in front, so findLast takes the oldest one that isn't incomplete. With
    // trials 3, 2, 1 and the first of them incomplete, the hints come from trial 2.
    const source = currentTrials.findLast(({ status }) => status !== 'incomplete');
    const steps = source ? withHints(trial.steps, source) : trial.steps;
    store.setState({ currentTarget: target, currentTrials: [{ ...trial, steps }, ...currentTrials] });
  },

  collectTaskAnalysisStep(targetId, trialId, stepNumber, answer, promptLevelId) {
    if (!guardDataCollectionWrite(store, { targetId }) || store.getState().taSettings !== 'ready') return;
    const open = findOpenTrial(store, targetId, trialId);
    const step = open?.trial.steps.find((other) => other.stepNumber === stepNumber);
    // An answered step is left alone: it has to be undone before it can be answered again.
    if (!open || !step || isAnswered(step)) return;
    const answers = answerStep(open, step, resultOf(answer), promptLevelId);
    if (answers) recordAnswers(store, open, answers);
  },

  undoTaskAnalysisStep(targetId, trialId, stepNumber) {
    if (!guardDataCollectionWrite(store, { targetId })) return undefined;
    const open = findOpenTrial(store, targetId, trialId);
    // Without an answer to this step nothing is queued, and the caller gets undefined instead of a
    // promise.
    if (!open || !findAnswer(open.trial, stepNumber)) return undefined;
    return enqueueDataCollectionWrite(() => undoAnswer(store, open, stepNumber));
  },

  markTrialIncomplete(trialId) {
    if (!guardDataCollectionWrite(store, { requireIds: false })) return;
    const { currentTrials, currentTarget, encounterServiceId } = store.getState();
    const trial = currentTrials.find(({ id }) => id === trialId);
    if (!trial) return;
    // The score is taken off altogether, as an incomplete trial carries none. The constant trial
    // still has it for the way back.
    const { score: _score, ...unscored } = trial;
    const trials = replaceTrial(currentTrials, { ...unscored, status: 'incomplete' });
    if (currentTarget) applyTaTrials(store, currentTarget.id, encounterServiceId, currentTrials, trials);
    enqueueDataCollectionWrite(() => markTrialIncompleteInDb(trialId)).catch((error) => {
      log.warn('TA trial mark-incomplete error:', error);
      // Looked up again, because the target may have been closed or another session loaded since.
      // The former trial goes into the trials of now, so that answers given to others meanwhile
      // stay.
      const open = currentTarget && findOpenTrial(store, currentTarget.id, trialId);
      if (open?.owner.sessionId === encounterServiceId) {
        const shown = replaceTrial(open.trials, trial);
        applyTaTrials(store, open.target.id, encounterServiceId, open.trials, shown);
      }
      reportObservationSaveFailure(error);
    });
  },
});

/** A supervisor may have changed them while the last trial was being answered. */
function stepsByNow(store: DataCollectionStore, targetId: string) {
  const { taskAnalysisSteps, taAllSteps } = findListRow(store, targetId) ?? {};
  return taskAnalysisSteps && { taskAnalysisSteps, taAllSteps };
}

// --- Answering ------------------------------------------------------------------------------------

function resultOf(answer: boolean | 'na'): TaStepResult {
  // A tap gives one of three results; "prompted" doesn't come from here.
  if (answer === 'na') return 'na';
  return answer ? 'independent' : 'notCompleted';
}

/** The answer, with the steps that it stops in a baseline probe. Null when one could not be stored. */
function answerStep(
  { target, trial }: OpenTrial,
  step: TaskAnalysisStepAnswer,
  result: TaStepResult,
  promptLevelId: string | null | undefined,
): TaskAnalysisStepAnswer[] | null {
  // In a target that stops at the first incorrect answer, the steps still open are stopped with
  // it. Of five steps with 1 and 2 answered, an incorrect step 3 returns three answers: its own,
  // and "probeStopped" for 4 and 5.
  const isStopped = result === 'notCompleted' && stopsAtFirstIncorrect(target);
  const stopped = isStopped ? trial.steps.filter((other) => other !== step && !isAnswered(other)) : [];
  // Checked before anything is shown or written: if one of the steps has no goal target, the whole
  // answer is refused, so no half of it gets stored.
  const unstorable = [step, ...stopped].filter(
    (other) => !goalTargetIdOfStep(other, target.taskAnalysisSteps),
  );
  if (unstorable.length > 0) {
    log.error(
      'a task-analysis step answer has no goal target to store against — the answer was not recorded',
      {
        trialId: trial.id,
        targetId: target.id,
        stepNumber: step.stepNumber,
        unstorableSteps: unstorable.map(({ stepNumber }) => stepNumber).join('/'),
      },
    );
    reportNotSaved(STEP_GONE_MESSAGE);
    return null;
  }
  // The answer and the steps that it stops share one time.
  const answeredAt = nextStepAnswerTime(trial.steps, presentTime());
  // An empty or missing level, or rules that are off, make this falsy, and the spread then adds no
  // promptLevelId.
  const keepsPrompt = promptLevelId && isTaPromptingStepRulesEnabled();
  return [
    { ...step, result, answeredAt, ...(keepsPrompt && { promptLevelId }) },
    ...stopped.map((other) => ({ ...other, result: 'probeStopped' as const, answeredAt })),
  ];
}

function recordAnswers(store: DataCollectionStore, open: OpenTrial, answers: TaskAnalysisStepAnswer[]): void {
  const { owner, target, trials } = open;
  const steps = open.trial.steps.map((step) => answers.find(({ id }) => id === step.id) ?? step);
  const trial = withSteps(open.trial, steps);
  // This holds the answers already. If the target is closed before the write runs, latestOf falls
  // back on it; with open in its place, the trial would be written without them.
  const answered = { ...open, trial, trials: replaceTrial(trials, trial) };
  applyTaTrials(store, target.id, owner.sessionId, trials, answered.trials);
  // The trial is looked up when the write runs. If step 2 is answered while step 1 still waits,
  // the first write gets a trial with both answers but lists step 1 alone as its own.
  enqueueDataCollectionWrite(() =>
    recordTaskAnalysisAnswers({ ...owner, target, trial: latestOf(store, answered).trial }, answers),
  ).catch((error) => {
    // Taken from the trials of now, so that later answers stay on screen and just the steps of
    // this failed write are opened again, stopped ones included.
    const latest = latestOf(store, answered);
    const stepNumbers = new Set(answers.map(({ stepNumber }) => stepNumber));
    const reopened = reopenTaSteps(latest.trials, latest.trial, stepNumbers);
    applyTaTrials(store, target.id, owner.sessionId, latest.trials, reopened.trials);
    reportObservationSaveFailure(error);
  });
}

/** The answer stays on screen until it is gone from the database. */
async function undoAnswer(store: DataCollectionStore, open: OpenTrial, stepNumber: number): Promise<void> {
  // Writes queued earlier have run by now, so the trial is read again instead of taken from the
  // tap.
  const { owner, target, trial, trials } = latestOf(store, open);
  const answer = findAnswer(trial, stepNumber);
  // The answer may be gone already: its own write failed and reopened the step, or the same undo
  // was asked for twice.
  if (!answer) return;
  const undone = [answer, ...linkedProbeStoppedSteps(trial.steps, answer)];
  const stepNumbers = new Set(undone.map((step) => step.stepNumber));
  // The database call needs the trial as it will be without these answers; it isn't shown yet.
  const reopened = reopenTaSteps(trials, trial, stepNumbers);
  try {
    await undoTaskAnalysisStepsFromDb(
      { ...owner, target, trial: reopened.trial },
      undone.map(({ id }) => id),
    );
  } catch (error) {
    // The screen still has the answer, so there is nothing to put back.
    log.warn('TA undo step error:', error);
    reportObservationSaveFailure(error);
    return;
  }
  // Read once more after the delete, since steps may have been answered during it; showing the
  // trials from before would drop those.
  const latest = latestOf(store, open);
  const shown = reopenTaSteps(latest.trials, latest.trial, stepNumbers);
  applyTaTrials(store, target.id, owner.sessionId, latest.trials, shown.trials);
}

// --- The open trials ------------------------------------------------------------------------------

function findOpenTrial(store: DataCollectionStore, targetId: string, trialId: string): OpenTrial | null {
  const owner = dataOwner(store);
  const target = findOpenTarget(store, targetId);
  const { currentTrials: trials } = store.getState();
  const trial = trials.find(({ id }) => id === trialId);
  return owner && target && trial ? { owner, target, trial, trials } : null;
}

/** As it stands now; when its target has been closed, as it stood. */
function latestOf(store: DataCollectionStore, open: OpenTrial): OpenTrial {
  // The session is compared as well, because another one may list the same target. The first owner
  // is kept, so a write stays with the one it began with.
  const latest = findOpenTrial(store, open.target.id, open.trial.id);
  return latest?.owner.sessionId === open.owner.sessionId ? { ...latest, owner: open.owner } : open;
}

const findAnswer = (trial: TaskAnalysisTrial, stepNumber: number): TaskAnalysisStepAnswer | undefined =>
  trial.steps.find((step) => step.stepNumber === stepNumber && isAnswered(step));

/** Shows changed trials on the open target, and on its row also when the target was closed. */
function applyTaTrials(
  store: DataCollectionStore,
  targetId: string,
  sessionId: string | null,
  before: readonly TaskAnalysisTrial[],
  trials: TaskAnalysisTrial[],
): void {
  // A write can end after another session was loaded. Its trials must not reach that session's
  // list.
  if (store.getState().encounterServiceId !== sessionId) return;
  const row = findListRow(store, targetId);
  const open = findOpenTarget(store, targetId);
  const target = open ?? row;
  if (!target) return;
  const summary = totalsFromTrials(target, trials);
  if (open) store.setState({ currentTrials: trials, currentTarget: { ...open, ...summary } });
  // The row may count trials that stand in another form of storage.
  const change = summary.totalTrials - summarizeTaTrials(before).completedTrials;
  // The open target shows the totals of its own trials, while the row moves by the difference. A
  // row of 5 with 2 completed trials before and 3 now becomes 6. A missing row counts as 0, and
  // the total doesn't fall below 0.
  const totalTrials = Math.max(0, (row?.totalTrials ?? 0) + change);
  setListRowSummary(store, targetId, { ...summary, totalTrials });
}
