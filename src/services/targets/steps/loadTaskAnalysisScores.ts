// How a task analysis scored in each session: over the whole chain, or over one step of it. One read serves several
// lists, so that the rules of the newest step and those of all steps see the same trials.
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { TA_NA_ID, TA_YES_ID } from '../../../config/taskAnalysis';
import { isActiveOrNewSql } from '../../../queries/clinicalSql';
import {
  hasComponentStatusSql,
  isTaskAnalysisTrialComplete,
  TA_TRIAL_STATE_COLUMNS_SQL,
  type TaTrialState,
} from '../../../queries/observations/taskAnalysisTrials';
import { idsEqual } from '../../../shared/ids/idsEqual';
import {
  type CountedDataOptions,
  type CountedEntry,
  dropBackdatedManualEntries,
  oldestFirst,
  performersOf,
  readCountedData,
} from '../counting/countedData';
import type { SessionScore } from '../counting/countedWindows';

export interface StepScoreOptions extends CountedDataOptions {
  /** One list of scores for each: of that step, or of all steps for null. */
  readonly slots: readonly (string | null)[];
  /** A trial that was broken off counts only when it answered these. */
  readonly taughtStepIds?: readonly string[];
  /** Only trials that answered all of these count. */
  readonly wholeChain?: readonly string[];
}

interface AnswerRow extends TaTrialState {
  readonly trialId: string;
  readonly stepId: string | null;
  readonly answerId: string | null;
  readonly performerId: string | null;
}

interface Trial {
  readonly state: TaTrialState;
  readonly answers: readonly AnswerRow[];
  /** In lower case. */
  readonly stepIds: ReadonlySet<string>;
}

export async function loadTaskAnalysisChainScores(
  targetId: string,
  stepIds: readonly string[],
  options: CountedDataOptions,
): Promise<SessionScore[]> {
  const [scores] = await loadTaskAnalysisScores(targetId, { ...options, slots: [null], wholeChain: stepIds });
  return scores ?? [];
}

/** Each list has the same sessions, oldest first; a session may have no trial in one of them. */
export async function loadTaskAnalysisScores(
  targetId: string,
  options: StepScoreOptions,
): Promise<SessionScore[][]> {
  const { entries, minimumTrials } = await readCountedData<AnswerRow>(targetId, options, {
    codes: [OBSERVATION_CODE_IDS.TaskAnalysis],
    columns: `oc.id AS trialId, gto.kvt_goaltarget_id AS stepId,
      gto.kvt_valuecodeableconcept_id AS answerId, obs.kvt_performer_id AS performerId,
      ${TA_TRIAL_STATE_COLUMNS_SQL}`,
    joins: `JOIN msemr_observationcomponent oc ON oc.msemr_observation_id = obs.id
      JOIN kvt_goaltargetobservation gto ON gto.kvt_observationcomponent_id = oc.id`,
    condition: `${isActiveOrNewSql('oc')} AND ${isActiveOrNewSql('gto')}
      AND NOT COALESCE(${hasComponentStatusSql('oc', ['Incomplete'])}, 0)`,
  });
  const sessions = entries
    .map((entry) => ({ ...entry, trials: countedTrials(entry, options) }))
    .filter(({ trials }) => trials.length > 0);
  const scored = dropBackdatedManualEntries(sessions)
    .filter(({ trials }) => trials.length >= minimumTrials)
    .sort(oldestFirst);
  return options.slots.map((slot) => scored.map((session) => scoreOf(session, slot)));
}

function scoreOf(
  { id, start, day, isManual, trials }: CountedEntry<AnswerRow> & { readonly trials: readonly Trial[] },
  slot: string | null,
): SessionScore {
  const answers = trials.flatMap((trial) => trial.answers);
  const scored = answers.filter(
    ({ stepId, answerId }) => !idsEqual(answerId, TA_NA_ID) && (slot === null || idsEqual(stepId, slot)),
  );
  return {
    sessionId: id,
    start: new Date(start).toISOString(),
    day,
    performers: performersOf(answers),
    trials: scored.length,
    correct: scored.filter(({ answerId }) => idsEqual(answerId, TA_YES_ID)).length,
    ...(isManual && { manual: true }),
  };
}

/** The trials with a result: complete ones, in which some step was applicable. */
function countedTrials({ rows }: CountedEntry<AnswerRow>, options: StepScoreOptions): Trial[] {
  const answersByTrial = new Map<string, AnswerRow[]>();
  for (const row of rows) {
    if (row.defined > 0 && !row.currentStep) continue;
    answersByTrial.set(row.trialId, [...(answersByTrial.get(row.trialId) ?? []), row]);
  }
  const trials = [...answersByTrial.values()].flatMap((answers): Trial[] => {
    const [state] = answers;
    const stepIds = new Set(answers.flatMap(({ stepId }) => stepId?.toLowerCase() ?? []));
    return state ? [{ state, answers, stepIds }] : [];
  });
  const mostSteps = Math.max(0, ...trials.map(({ stepIds }) => stepIds.size));
  return trials.filter(
    (trial) =>
      isTaskAnalysisTrialComplete(trial.state, trial.stepIds.size, mostSteps) &&
      !isBrokenOff(trial, options.taughtStepIds) &&
      answersAll(trial, options.wholeChain) &&
      trial.answers.some(({ answerId }) => !idsEqual(answerId, TA_NA_ID)),
  );
}

const isBrokenOff = (trial: Trial, taughtStepIds: readonly string[] | undefined): boolean =>
  !trial.state.completed && trial.stepIds.size < trial.state.defined && !answersAll(trial, taughtStepIds);

const answersAll = ({ stepIds }: Trial, wanted: readonly string[] = []): boolean =>
  wanted.every((id) => stepIds.has(id.toLowerCase()));
