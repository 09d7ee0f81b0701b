// The sessions, and the entries made by hand, that moved a target to another phase by rule: counted as they were then, but
// without data that have been excluded since.
import type { SessionScore } from '../../../../services/targets/counting/countedWindows';
import {
  loadSpentManualEntries,
  withoutSpentManualEntries,
} from '../../../../services/targets/counting/spentManualEntries';
import { evaluatePhaseRules } from '../../../../services/targets/phases/evaluatePhaseRules';
import { readLifecycleActivities } from '../../../../services/targets/phases/lifecycleActivities';
import { loadSessionScores } from '../../../../services/targets/phases/loadSessionScores';
import { loadPhaseRule } from '../../../../services/targets/phases/phaseRuleStorage';
import { describePhaseRule, type PhaseRule } from '../../../../services/targets/phases/phaseRules';
import { idsEqual } from '../../../../shared/ids/idsEqual';

export interface QualifyingSessions {
  /** What the rule asks for. */
  readonly ruleText: string;
  /** Oldest first; none when the data no longer meet the rule. */
  readonly sessions: readonly SessionScore[];
}

/** Null for a change that no rule of phases made. */
export async function loadQualifyingSessions(
  targetId: string,
  activityId: string,
): Promise<QualifyingSessions | null> {
  const activities = await readLifecycleActivities(targetId);
  const index = activities.findIndex(({ id }) => idsEqual(id, activityId));
  const change = activities[index];
  const before = activities[index + 1];
  const rule = change?.ruleId ? await loadPhaseRule(change.ruleId) : null;
  if (!change?.time || !before?.time || !rule) return null;
  const options = {
    since: new Date(before.time).toISOString(),
    until: new Date(change.time).toISOString(),
    liveExclusion: true,
  };
  const scores = await withoutSpentManualEntries(
    targetId,
    (spent) => loadSessionScores(targetId, { ...options, spent }),
    (read) => read,
    () => loadSpentManualEntries(targetId, before.id),
  );
  return { ruleText: describePhaseRule(rule).detail, sessions: sessionsThatMeet(targetId, rule, scores) };
}

function sessionsThatMeet(
  targetId: string,
  rule: PhaseRule,
  sessions: readonly SessionScore[],
): readonly SessionScore[] {
  const config = { enabled: true, phases: [rule.phase, rule.changeTo], rules: [rule] };
  const result = evaluatePhaseRules({ targetId, currentPhase: rule.phase, config, sessions });
  return result.kind === 'move' ? result.qualifyingSessions : [];
}
