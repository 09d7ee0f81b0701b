// Which rule moves a target to another phase now, and the change that follows from it. Every device derives the same
// change, with the same id, from the same data: so a change that another device made first is recognised.

import { nameBasedGuid } from '../../../ground/ids/nameBasedGuid';
import { idsEqual } from '../../../shared/ids/idsEqual';
import {
  countedSessions,
  isPhaseRuleMet,
  phaseRuleMetAt,
  type SessionScore,
  startOf,
} from '../counting/countedWindows';
import {
  isEvaluatedPhase,
  type PhaseProgressionConfig,
  type PhaseRule,
  type ProgressionPhase,
  type RuleCriteria,
} from './phaseRules';

export interface PhaseEvaluationInput {
  readonly targetId: string;
  /** The target's `GoalStatus`. */
  readonly currentPhase: string;
  readonly config: PhaseProgressionConfig;
  /** Oldest first. */
  readonly sessions: readonly SessionScore[];
}

export interface PhaseMove {
  readonly kind: 'move';
  readonly rule: PhaseRule;
  readonly from: ProgressionPhase;
  readonly to: ProgressionPhase;
  /** Oldest first. */
  readonly qualifyingSessions: readonly SessionScore[];
}

export type PhaseEvaluationResult =
  | { readonly kind: 'none'; readonly reason: 'disabled' | 'phaseNotEvaluated' | 'noRules' | 'notMet' }
  | PhaseMove;

export interface AutomaticPhaseChange {
  readonly targetId: string;
  readonly ruleId: string;
  readonly from: ProgressionPhase;
  readonly to: ProgressionPhase;
  /** ISO-8601, UTC. */
  readonly changedOn: string;
  /** Id of the lifecycle activity that records the change. */
  readonly historyRowId: string;
}

/** Never changes: the ids of all recorded automatic changes follow from it. */
export const PHASE_HISTORY_ID_NAMESPACE = '6f0e4a52-3344-4c1f-9d55-1a2b3c4d5e6f';

const DAY_MS = 86_400_000;

export function evaluatePhaseRules({
  config,
  currentPhase,
  sessions,
}: PhaseEvaluationInput): PhaseEvaluationResult {
  if (!config.enabled) return { kind: 'none', reason: 'disabled' };
  if (!isEvaluatedPhase(currentPhase)) return { kind: 'none', reason: 'phaseNotEvaluated' };
  const candidates = config.rules.filter(
    ({ phase, changeTo }) => phase === currentPhase && changeTo !== currentPhase,
  );
  if (candidates.length === 0) return { kind: 'none', reason: 'noRules' };
  const rule = firstMetRule(candidates, () => sessions);
  if (!rule) return { kind: 'none', reason: 'notMet' };
  const qualifyingSessions = countedSessions(rule, sessions).sort(
    (first, second) => startOf(first) - startOf(second),
  );
  return { kind: 'move', rule, from: currentPhase, to: rule.changeTo, qualifyingSessions };
}

/** Of the rules that are met now, the one that was met first; null when none is. */
export function firstMetRule<Rule extends RuleCriteria>(
  rules: readonly Rule[],
  sessionsOf: (rule: Rule) => readonly SessionScore[],
): Rule | null {
  const met = rules
    .filter((rule) => isPhaseRuleMet(rule, sessionsOf(rule)))
    .map((rule) => ({ rule, key: [phaseRuleMetAt(rule, sessionsOf(rule)) ?? '', rule.id.toLowerCase()] }));
  return (
    met.reduce<(typeof met)[number] | null>(
      (first, candidate) => (first && first.key.join() <= candidate.key.join() ? first : candidate),
      null,
    )?.rule ?? null
  );
}

export function phaseChangeHistoryId(targetId: string, ruleId: string, sessionId: string): string {
  return nameBasedGuid([targetId, ruleId, sessionId].join('|').toLowerCase(), PHASE_HISTORY_ID_NAMESPACE);
}

/**
 * A second after the last qualifying session began, so that what was recorded since counts toward the next phase; now,
 * when later data or a manual entry would end up on the wrong side of that.
 */
export function automaticChangeDate(
  { qualifyingSessions }: PhaseMove,
  sessions: readonly SessionScore[],
  now: number,
  newestDataTime: number | null,
): string {
  const lastStart = Math.max(...qualifyingSessions.filter(({ manual }) => !manual).map(startOf));
  const isDatedNow =
    !Number.isFinite(lastStart) ||
    sessions.some((entry) => entry.manual && startOf(entry) > lastStart - DAY_MS) ||
    (newestDataTime !== null && newestDataTime > lastStart);
  const afterLast = Math.floor(lastStart / 1000) * 1000 + 1000;
  return new Date(isDatedNow ? now : Math.min(now, afterLast)).toISOString();
}

export function buildPhaseChange(
  targetId: string,
  { rule, from, to, qualifyingSessions }: PhaseMove,
  changedOn: string,
): AutomaticPhaseChange {
  const lastSessionId = qualifyingSessions.at(-1)?.sessionId ?? '';
  const historyRowId = phaseChangeHistoryId(targetId, rule.id, lastSessionId);
  return { targetId, ruleId: rule.id, from, to, changedOn, historyRowId };
}

/** Whether any of the qualifying sessions is among the others. */
export function sharesSession(qualifying: readonly SessionScore[], others: readonly SessionScore[]): boolean {
  return qualifying.some((entry) => others.some(({ sessionId }) => idsEqual(sessionId, entry.sessionId)));
}
