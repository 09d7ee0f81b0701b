// Judges targets by their rules once new data have settled, and makes at most one automatic change of each. It works on
// fresh data or not at all: what is skipped now is evaluated again with the next change of data.
import { makeConnectionGenerationGuard } from '../../database/base/connectionGeneration';
import { isPhaseProgressionEnabled } from '../../ground/flags/combinedFlags';
import { logger } from '../../ground/logger/logger';
import { serverNow } from '../../ground/platform/serverClock';
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';
import { settleWithin } from '../../shared/time/waiting';
import { isRecordedDataInPart } from '../sync/backfill/historyBounds';
import { completedPullCount } from '../sync/cycle/pullCounters';
import { syncService } from '../sync/syncService';
import { loadNewestDataTime } from './counting/countingPeriod';
import { mayBeInPart } from './counting/mayBeInPart';
import { loadSpentManualEntries, type SpentEntries } from './counting/spentManualEntries';
import {
  automaticChangeDate,
  buildPhaseChange,
  evaluatePhaseRules,
  sharesSession,
} from './phases/evaluatePhaseRules';
import { loadPhaseEvaluationInput } from './phases/loadPhaseEvaluationInput';
import { hasPendingPhaseChange } from './phases/pendingPhaseChanges';
import { applyPhaseChange } from './phases/phaseChangePush';
import { changeStepsByRule, type TargetEvaluation } from './steps/stepRuleEvaluation';

export type EvaluatedTarget = Pick<TargetEvaluation, 'targetId' | 'mode'>;

/**
 * Bounds each of the two waits in refreshData on its own, so a refresh that finds a sync running
 * may take twice this, 240 seconds.
 */
export const PHASE_PROGRESSION_SYNC_WAIT_MS = 120_000;

const log = logger.child('PhaseProgressionEvaluation');

/** Never rejects. */
export async function evaluateTargets(
  targets: readonly EvaluatedTarget[],
  generation: number,
): Promise<void> {
  if (!isPhaseProgressionEnabled()) {
    log.info('phase progression skipped: the flag is off on this device');
    return;
  }
  if (targets.length === 0) return;
  if (!syncService.getIsOnline()) {
    log.info('phase progression skipped: offline');
    return;
  }
  const guard = makeConnectionGenerationGuard(generation);
  try {
    if (!(await refreshData())) {
      log.info('phase progression skipped: the refresh before evaluation did not complete');
      return;
    }
    // A sync also completes without a table that the server could not give.
    if (isRecordedDataInPart()) {
      log.info('phase progression skipped: recorded data are still missing');
      return;
    }
    // One after another, with the guard before each, so that a changed connection ends the loop
    // and not just one target.
    for (const target of targets) {
      guard();
      await evaluateTarget(target, guard);
    }
  } catch (error) {
    if (error instanceof SyncCancelledError) return;
    log.warn('phase progression failed (no target moved):', error);
  }
}

/** Whether a pull has finished since. */
async function refreshData(): Promise<boolean> {
  if (syncService.syncInFlight) {
    await syncService.waitForSyncSettled(PHASE_PROGRESSION_SYNC_WAIT_MS);
    if (syncService.syncInFlight) return false;
  }
  // Read only after an earlier sync has settled, so that its pull is not taken for a newer one.
  // With 7 pulls before, 8 afterwards means fresh data; still 7, after a failure or a timeout,
  // makes evaluateTargets skip everything.
  const pullsBefore = completedPullCount();
  // A sync that started in between stands in for this one.
  const refreshed = syncService.sync('phase-progression').then(() => syncService.waitForSyncSettled());
  await settleWithin(refreshed, PHASE_PROGRESSION_SYNC_WAIT_MS);
  return completedPullCount() !== pullsBefore;
}

async function evaluateTarget({ targetId, mode }: EvaluatedTarget, guard: () => void): Promise<void> {
  // Handed to the step rules and to both phase inputs, so the entries are read at most once per
  // target, and only when asked for. The promise itself is kept: a failed read fails for every
  // later caller too.
  let spent: Promise<SpentEntries> | undefined;
  const loadSpent = () => {
    spent ??= loadSpentManualEntries(targetId);
    return spent;
  };
  try {
    if (await hasPendingPhaseChange(targetId)) {
      log.info('evaluation skipped: a change is still queued for this target', { targetId });
      return;
    }
    const evaluation: TargetEvaluation = { targetId, mode, guard, loadSpent };
    // Steps go first, and a change of them leaves the phase for a later evaluation: a target gets
    // one automatic change at most.
    if (!(await changeStepsByRule(evaluation))) await changePhaseByRule(evaluation);
  } catch (error) {
    // Passed on to end the whole run; any other error costs only this target, and the next one
    // still gets its turn.
    if (error instanceof SyncCancelledError) throw error;
    log.warn('phase progression failed for a target (it did not move):', error);
  }
}

async function changePhaseByRule({ targetId, mode, guard, loadSpent }: TargetEvaluation): Promise<void> {
  const input = await loadPhaseEvaluationInput(targetId, 'ended', loadSpent);
  const result = input && evaluatePhaseRules(input);
  if (result?.kind !== 'move' || mayBeInPart(result.qualifyingSessions)) return;
  // One unsubmitted session among the qualifying ones is enough: if A and B are submitted and C is
  // not, the target moves; if all three are submitted, it stays.
  if (mode === 'unsubmitted') {
    const unsubmitted = await loadPhaseEvaluationInput(targetId, 'unsubmitted', loadSpent);
    if (!sharesSession(result.qualifyingSessions, unsubmitted?.sessions ?? [])) {
      log.info('phase rule met only on submitted data: a rule save moves nothing', { targetId });
      return;
    }
  }
  // Decides the date. If the last qualifying session began at 10:00:00, the change is dated
  // 10:00:01, but data from 10:30 would then count toward the next phase, so the change is dated
  // now instead.
  const newestDataTime = await loadNewestDataTime(targetId);
  const now = serverNow() ?? Date.now();
  const changedOn = automaticChangeDate(result, input?.sessions ?? [], now, newestDataTime);
  // The loads above took time in which the connection may have changed; applyPhaseChange gets the
  // same guard for the moment before it writes.
  guard();
  const outcome = await applyPhaseChange(buildPhaseChange(targetId, result, changedOn), {
    beforeWrite: guard,
  });
  log.info('automatic phase change', { from: result.from, to: result.to, ...outcome });
}
