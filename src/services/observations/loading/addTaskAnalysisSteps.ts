// Gives the task analyses of a session their steps and the way in which answers are taken. Of a chained task only the
// taught steps are shown; in baseline the learner tries the whole chain.
import {
  isTaChained,
  TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT,
  TA_CHAINING_ANY_ORDER,
  taTaughtSteps,
} from '../../../config/taskAnalysis';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { hasComponentStatusSql } from '../../../queries/observations/taskAnalysisTrials';
import {
  loadStepsForTargets,
  loadTaskAnalysisSettings,
  type TargetStep,
  type TaskAnalysisSettings,
} from '../../../queries/targets/targetDetails';
import type { TargetListItem, TaskAnalysisStep } from '../TargetListItem';
import { isTaskAnalysis, OBSERVATION_CATEGORY_IDS } from '../targetRules';
import { numberedSteps } from '../taskAnalysisSteps';
import { type ChainedSession, sessionChainSetup } from './sessionChainSetups';

/** Steps answered in completed trials, in lower case; "all" when trials don't say which steps they answer. */
type AnsweredSteps = ReadonlySet<string> | 'all';

const log = logger.child('DataCollectionStore');

/**
 * Changes the targets in place. The observation category must already be on them, as it decides
 * whether a chain is cut down. A failed read of the steps is logged and the rest goes on without
 * them; a failure of the settings or the answers rejects the call.
 */
export async function addTaskAnalysisSteps(
  targets: TargetListItem[],
  session: ChainedSession,
): Promise<void> {
  const taskAnalyses = targets.filter(isTaskAnalysis);
  if (taskAnalyses.length === 0) return;
  const ids = taskAnalyses.map(({ id }) => id);
  const steps = await readSteps(ids);
  const settings = await loadTaskAnalysisSettings(ids);
  const answeredSteps = await loadAnsweredStepsBySession(session.id, ids);
  for (const target of taskAnalyses) {
    const allSteps = steps.get(target.id);
    const targetSettings = settings.get(target.id);
    // Has to come before applySessionChainSetup, which takes the full list of steps from the
    // target.
    if (allSteps) target.taskAnalysisSteps = allSteps;
    // Without settings a target keeps all its steps and gets no chaining fields.
    if (!targetSettings) continue;
    target.taStopAtFirstIncorrect =
      targetSettings.taBaselineProbe === TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT;
    applySessionChainSetup(target, session, targetSettings, answeredSteps.get(target.id));
  }
}

async function readSteps(targetIds: readonly string[]): Promise<Map<string, TaskAnalysisStep[]>> {
  const steps = new Map<string, TargetStep[]>();
  try {
    for (const step of await loadStepsForTargets(targetIds)) {
      // Keeps the order in which the steps were loaded. A target without steps gets no entry, and
      // after a failed read the map is empty.
      steps.set(step.goalId, [...(steps.get(step.goalId) ?? []), step]);
    }
  } catch (error) {
    log.warn('Failed to load TA steps:', error);
  }
  return new Map([...steps].map(([targetId, ofTarget]) => [targetId, numberedSteps(ofTarget)]));
}

function applySessionChainSetup(
  target: TargetListItem,
  session: ChainedSession,
  { taChaining, taStepsTaught }: TaskAnalysisSettings,
  answeredSteps: AnsweredSteps | undefined,
): void {
  const allSteps = target.taskAnalysisSteps ?? [];
  const taughtNow = taTaughtSteps(allSteps, taChaining, taStepsTaught);
  // Hands in what is taught at present, but may get back what was taught when this session began.
  // The code below therefore goes by the setup and not by the current settings.
  const setup = sessionChainSetup(session, target.id, { chaining: taChaining, taughtSteps: taughtNow });
  target.taChaining = setup.chaining;
  target.taAnyOrder = setup.chaining === TA_CHAINING_ANY_ORDER;

  const isBaseline = target.observationCategoryId === OBSERVATION_CATEGORY_IDS.Baseline;
  // In these cases the target keeps its full list and taAllSteps stays unset.
  if (!isTaChained(setup.chaining) || isBaseline || answeredSteps === 'all') return;
  // Recorded answers outrank the taught steps, so a step that was answered stays visible even if
  // it is not taught. Ids are compared in lower case, as the answers are read that way.
  const shownIds = answeredSteps ?? new Set(setup.taughtIds);
  const selected = allSteps.filter(({ id }) => shownIds.has(id.toLowerCase()));
  // Falls back to what is taught now when none of the ids belongs to a present step, so the task
  // is not shown empty.
  const shown = selected.length > 0 ? selected : taughtNow;
  if (shown.length === allSteps.length) return;
  // Set only when steps are left out: with 1 of 3 taught, taAllSteps holds 3 and taskAnalysisSteps
  // 1.
  target.taAllSteps = allSteps;
  target.taskAnalysisSteps = shown;
}

async function loadAnsweredStepsBySession(
  sessionId: string,
  targetIds: readonly string[],
): Promise<Map<string, AnsweredSteps>> {
  const componentsFrom = `FROM msemr_observation o
    JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id`;
  // Both queries share one parameter list, so the session id must stay the first placeholder and
  // the id list the second.
  const ofTargets = `o.kvt_encounterservice_id = ? AND o.kvt_target_id ${IN_ID_LIST}`;
  const params = [sessionId, idList(targetIds)];
  // The first query finds the steps that completed trials answer. The second finds targets with a
  // quantity stored on the component itself, which doesn't say which step it belongs to.
  const [answers, olderTrials] = await Promise.all([
    databaseService.executeSql<{ targetId: string; stepId: string }>(
      `SELECT DISTINCT o.kvt_target_id AS targetId, lower(answer.kvt_goaltarget_id) AS stepId ${componentsFrom}
       JOIN kvt_goaltargetobservation answer ON answer.kvt_observationcomponent_id = c.id
       WHERE ${ofTargets} AND answer.kvt_goaltarget_id IS NOT NULL AND ${hasComponentStatusSql('c', ['Completed'])}`,
      params,
    ),
    databaseService.executeSql<{ targetId: string }>(
      `SELECT DISTINCT o.kvt_target_id AS targetId ${componentsFrom}
       WHERE ${ofTargets} AND c.msemr_valuequantityvalue IS NOT NULL`,
      params,
    ),
  ]);
  const answered = new Map<string, Set<string>>();
  for (const { targetId, stepId } of answers) {
    answered.set(targetId, (answered.get(targetId) ?? new Set()).add(stepId));
  }
  // A later entry of a Map replaces an earlier one, so "all" wins for a target that is in both
  // results.
  return new Map<string, AnsweredSteps>([
    ...answered,
    ...olderTrials.map(({ targetId }) => [targetId, 'all'] as const),
  ]);
}
