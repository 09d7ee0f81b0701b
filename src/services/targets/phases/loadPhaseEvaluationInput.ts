// Everything that decides whether a target changes its phase now: where it stands, its rules, and its scores since the
// last change.

import { goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';
import type { CountedSessions } from '../counting/countedData';
import { loadCountingStart } from '../counting/countingPeriod';
import { type SpentEntries, withoutSpentManualEntries } from '../counting/spentManualEntries';
import { loadTaskAnalysisState } from '../steps/taskAnalysisState';
import type { PhaseEvaluationInput } from './evaluatePhaseRules';
import { readPhaseInForce } from './lifecycleActivities';
import { loadSessionScores } from './loadSessionScores';
import { loadPhaseProgressionConfig } from './phaseRuleStorage';

/** Null for an unknown target. */
export async function loadPhaseEvaluationInput(
  targetId: string,
  counted: CountedSessions = 'ended',
  loadSpent?: () => Promise<SpentEntries>,
): Promise<PhaseEvaluationInput | null> {
  const phase = await readPhaseInForce(targetId);
  if (!phase) return null;
  const config = await loadPhaseProgressionConfig({ kind: 'target', targetId });
  const currentPhase = goalStatusFromLifecycle(phase.status, phase.achievementStatusId?.toLowerCase());

  const start = await loadCountingStart(targetId);
  const { stepIds, taught } = await loadTaskAnalysisState(targetId);
  // A chained task analysis waits until all of its steps are taught.
  if (!config.enabled || !start || taught < stepIds.length) {
    return { targetId, currentPhase, config, sessions: [] };
  }
  const sessions = await withoutSpentManualEntries(
    targetId,
    (spent) => loadSessionScores(targetId, { ...start, counted, spent }),
    (scores) => scores,
    loadSpent,
  );
  return { targetId, currentPhase, config, sessions };
}
