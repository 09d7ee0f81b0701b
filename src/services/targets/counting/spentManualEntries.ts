// An entry made without a session may be dated after the automatic change that it helped to cause. Such an entry is
// spent: it must not count a second time, toward the next change. So is a later entry for the day of a session that the change
// counted: it often repeats what that session recorded.
import { idsEqual } from '../../../shared/ids/idsEqual';
import { phaseChangeHistoryId } from '../phases/evaluatePhaseRules';
import { readLifecycleActivities } from '../phases/lifecycleActivities';
import { loadSessionScores } from '../phases/loadSessionScores';
import { loadPhaseRule } from '../phases/phaseRuleStorage';
import { phaseRuleCountedSessions, type SessionScore } from './countedWindows';

export type SpentEntries = ReadonlySet<string>;

/** What the given activity, or the target's newest, used up: ids in lower case. Changes of steps use nothing up. */
export async function loadSpentManualEntries(targetId: string, activityId?: string): Promise<SpentEntries> {
  const activities = await readLifecycleActivities(targetId);
  const index = activityId ? activities.findIndex(({ id }) => idsEqual(id, activityId)) : 0;
  const change = activities[index];
  const countedSince = activities[index + 1]?.time;
  if (!change?.ruleId || !countedSince) return new Set();
  const rule = await loadPhaseRule(change.ruleId);
  if (!rule) return new Set();

  const scores = await loadSessionScores(targetId, { since: new Date(countedSince).toISOString() });
  const last = scores.find(({ sessionId }) =>
    idsEqual(phaseChangeHistoryId(targetId, rule.id, sessionId), change.id),
  );
  const counted = last ? phaseRuleCountedSessions(rule, scores, last.sessionId) : [];
  return new Set(counted.filter(({ manual }) => manual).map(({ sessionId }) => sessionId.toLowerCase()));
}

/** Reads what is spent only when the first answer holds a manual entry at all. */
export async function withoutSpentManualEntries<Scores>(
  targetId: string,
  loadScores: (spent?: SpentEntries) => Promise<Scores>,
  entriesOf: (scores: Scores) => readonly SessionScore[],
  loadSpent: () => Promise<SpentEntries> = () => loadSpentManualEntries(targetId),
): Promise<Scores> {
  const scores = await loadScores();
  if (!entriesOf(scores).some(({ manual }) => manual)) return scores;
  const spent = await loadSpent();
  return spent.size > 0 ? loadScores(spent) : scores;
}
