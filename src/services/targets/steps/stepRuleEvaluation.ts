// Judges one target by its step rules, makes the change that follows, and tells the clinician about it.

import { isTaPromptingStepRulesEnabled } from '../../../ground/flags/combinedFlags';
import { logger } from '../../../ground/logger/logger';
import { serverNow } from '../../../ground/platform/serverClock';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import type { CountedSessions } from '../counting/countedData';
import { loadCountingStart } from '../counting/countingPeriod';
import { mayBeInPart } from '../counting/mayBeInPart';
import { type SpentEntries, withoutSpentManualEntries } from '../counting/spentManualEntries';
import { sharesSession } from '../phases/evaluatePhaseRules';
import { applyStepChange, finishPromptRestarts, warnOfOwedRestart } from '../phases/phaseChangePush';
import { loadPhaseProgressionConfig } from '../phases/phaseRuleStorage';
import {
  type AutomaticStepChange,
  buildStepChange,
  evaluateStepRules,
  loadStepRuleInput,
  type StepChangeResult,
  type StepRuleInput,
} from './evaluateStepRules';
import { loadStepNoticeTarget } from './loadStepNoticeTarget';
import {
  forgetStepChangeNotice,
  markStepChangeNoticePending,
  type StepChangeWording,
  setStepChangeNoticeWording,
  showStepChangeNotice,
  stepChangeNotice,
} from './stepChangeNotices';
import { loadChainingRowId } from './taskAnalysisState';

export interface TargetEvaluation {
  readonly targetId: string;
  /** "unsubmitted": submitted data alone moves nothing, because only the target's rules were saved. */
  readonly mode: CountedSessions;
  /** Fails once the connection is gone on which the evaluation began. */
  readonly guard: () => void;
  /** Reads what is spent once for all rules of the target. */
  readonly loadSpent: () => Promise<SpentEntries>;
}

const log = logger.child('PhaseProgressionEvaluation');

/** Whether a change was made, or is on its way: the phase rules then wait for the next evaluation. */
export async function changeStepsByRule(evaluation: TargetEvaluation): Promise<boolean> {
  // Finds a change, applies it, then restarts the prompt if asked, and tells of it last. False
  // lets the phase rules go on: no rule was met, the chaining row is missing, or the change was
  // refused.
  const { targetId, guard } = evaluation;
  const found = await findStepChange(evaluation);
  if (!found) return false;
  const chainingRowId = await loadChainingRowId(targetId);
  if (!chainingRowId) {
    log.info('step rules skipped: no chaining row', { targetId });
    return false;
  }
  // The reads above took time, so the connection is checked again before the change is built;
  // `applyStepChange` gets the same guard for its write.
  guard();
  // The device clock is used only while no server time is known.
  const now = new Date(serverNow() ?? Date.now()).toISOString();
  const change = buildStepChange(targetId, chainingRowId, found.result, now);
  const outcome = await applyStepChange(change, { beforeWrite: guard });
  const isQueued = outcome.status === 'queued';
  // Marked before the notice texts are read. The server may answer during those reads, and an
  // answer for an id that isn't marked is dropped.
  if (isQueued) markStepChangeNoticePending(change.historyRowId);
  log.info('automatic step change', { kind: change.kind, from: change.from, to: change.to, ...outcome });
  if (outcome.status === 'refused') return false;
  // A queued change isn't certain yet, so no restart is begun for it here.
  if (!isQueued && change.restartPrompt) await restartPrompt(guard);
  await tellOfChange(change, found, isQueued, guard);
  return true;
}

interface FoundChange {
  readonly input: StepRuleInput;
  readonly result: StepChangeResult;
}

async function findStepChange({ targetId, mode, loadSpent }: TargetEvaluation): Promise<FoundChange | null> {
  if (!isTaPromptingStepRulesEnabled()) {
    log.debug('step rules skipped: the flag is off on this device');
    return null;
  }
  const start = await loadCountingStart(targetId);
  if (!start) {
    log.info('step rules skipped: the target has no history row to count from', { targetId });
    return null;
  }
  // Spent manual entries are looked for in both score lists, the newest step's and that of all
  // steps, since either may feed a rule.
  const loadInput = (counted: CountedSessions) =>
    withoutSpentManualEntries(
      targetId,
      (spent) => loadStepRuleInput(targetId, { ...start, spent }, counted),
      (input) => (input ? [...input.sessions.newest, ...input.sessions.all] : []),
      loadSpent,
    );
  // The rules are always judged on ended sessions first, whatever the mode; the mode only adds a
  // condition further down.
  const input = await loadInput('ended');
  if (!input) {
    log.debug('step rules skipped: not a chained Task Analysis target, or no step rules', { targetId });
    return null;
  }
  const result = evaluateStepRules(input);
  if (result.kind !== 'change') {
    // Cut to 300 characters to keep the log line short.
    const text = JSON.stringify(result).slice(0, 300);
    log.debug('step rules not met', { targetId, since: start.since, result: text });
    return null;
  }
  if (mayBeInPart(result.qualifyingSessions)) return null;
  // After a mere rule save, the sessions that met the rule must overlap with the unsubmitted ones.
  // If the rule was met by sessions A and B and only C is unsubmitted, nothing moves. The second
  // read is made only once a rule is met.
  if (mode === 'unsubmitted') {
    const unsubmitted = await loadInput('unsubmitted');
    if (!sharesSession(result.qualifyingSessions, unsubmitted?.sessions.all ?? [])) {
      log.info('step rules met only on submitted data: a rule save moves nothing', { targetId });
      return null;
    }
  }
  return { input, result };
}

async function restartPrompt(guard: () => void): Promise<void> {
  try {
    await finishPromptRestarts(guard);
  } catch (error) {
    // The step change already stands here, so an ordinary failure only leads to a warning. A
    // cancelled sync must still end the evaluation, so it is passed on.
    if (error instanceof SyncCancelledError) throw error;
    warnOfOwedRestart(error);
  }
}

async function tellOfChange(
  { targetId, historyRowId, from, to }: AutomaticStepChange,
  { input: { chaining }, result: { rule } }: FoundChange,
  isQueued: boolean,
  guard: () => void,
): Promise<void> {
  try {
    const target = await loadStepNoticeTarget(targetId);
    const { enabled: phaseProgressionOn } = await loadPhaseProgressionConfig({ kind: 'target', targetId });
    // Both reads may outlast the connection, so this comes before anything is shown.
    guard();
    const wording: StepChangeWording = { ...target, rule, chaining, from, to, phaseProgressionOn };
    // For a queued change this shows the waiting text, or the outcome at once if the answer is
    // already in.
    if (isQueued) setStepChangeNoticeWording(historyRowId, wording);
    else showStepChangeNotice(stepChangeNotice(wording));
  } catch (error) {
    // Without a wording the entry could never be shown and would stay in memory, so it is dropped
    // before the error is judged. Other failures than a cancelled sync are logged, and the caller
    // still reports the change as made.
    if (isQueued) forgetStepChangeNotice(historyRowId);
    if (error instanceof SyncCancelledError) throw error;
    log.warn('step change notice failed (the change stands):', error);
  }
}
