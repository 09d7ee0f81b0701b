// Everything that decides whether a target changes its phase now: where it stands, its rules, and its scores since the
// last change.

import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { LIFECYCLE_STATUS_OPTIONS } from '../../../database/tables/optionSetMaps';
import { goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';
import { optionLabel } from '../../../shared/text/optionLabels';
import type { CountedSessions } from '../counting/countedData';
import { loadCountingStart } from '../counting/countingPeriod';
import { type SpentEntries, withoutSpentManualEntries } from '../counting/spentManualEntries';
import { loadTaskAnalysisState } from '../steps/taskAnalysisState';
import type { PhaseEvaluationInput } from './evaluatePhaseRules';
import { readLifecycleActivities } from './lifecycleActivities';
import { loadSessionScores } from './loadSessionScores';
import { loadPhaseProgressionConfig } from './phaseRuleStorage';

/** Null for an unknown target. */
export async function loadPhaseEvaluationInput(
  targetId: string,
  counted: CountedSessions = 'ended',
  loadSpent?: () => Promise<SpentEntries>,
): Promise<PhaseEvaluationInput | null> {
  const [target] = await databaseService.executeSql<{
    status: string | number | null;
    achievementStatusId: string | null;
  }>(
    `SELECT kvtemr_lifecyclestatus AS status, kvtemr_achievementstatus_id AS achievementStatusId
     FROM msemr_goal WHERE id ${IN_ID_LIST}`,
    [idInAnyCase(targetId)],
  );
  if (!target) return null;
  const config = await loadPhaseProgressionConfig({ kind: 'target', targetId });
  const [newest] = await readLifecycleActivities(targetId);
  const { status, achievementStatusId } = newest ?? target;
  const currentPhase = goalStatusFromLifecycle(
    optionLabel(status, LIFECYCLE_STATUS_OPTIONS),
    achievementStatusId?.toLowerCase(),
  );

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
