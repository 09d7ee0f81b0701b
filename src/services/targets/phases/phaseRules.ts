// The phases that a target passes through, and the rules that move it on or back by its scores: what they are, which
// ones hold together, and how they read. Pure functions; storage and evaluation have modules of their own.

import { combineGuidsStrict, generateIdFromValue } from '../../../ground/ids/ids';
import { GOAL_STATUS_OPTIONS } from '../../../shared/targets/goalStatus';

export type ProgressionPhase = 'baseline' | 'in-progress' | 'generalization' | 'maintenance' | 'mastered';

/** What data must show before a rule is met. */
export interface RuleCriteria {
  readonly id: string;
  readonly comparison: 'atOrAbove' | 'below';
  /** A percentage, which may have a fraction. */
  readonly score: number;
  /** How many sessions, or days, one after another. */
  readonly count: number;
  readonly basis: 'sessions' | 'days';
  /** How many different providers must have collected the counted data; null for any. */
  readonly minimumProviders: number | null;
}

export interface PhaseRule extends RuleCriteria {
  /** The phase in which the rule applies. */
  readonly phase: ProgressionPhase;
  readonly changeTo: ProgressionPhase;
}

export interface PhaseProgressionConfig {
  readonly enabled: boolean;
  /** In their order. */
  readonly phases: readonly ProgressionPhase[];
  readonly rules: readonly PhaseRule[];
}

/** The rules can't be stored as they are. The message is meant for the user. */
export class RulesRefusedError extends Error {
  override readonly name = 'RulesRefusedError';
}

export const PHASE_ORDER: readonly ProgressionPhase[] = [
  'baseline',
  'in-progress',
  'generalization',
  'maintenance',
  'mastered',
];

export const MIN_PROVIDER_MINIMUM = 2;
export const MAX_PROVIDER_MINIMUM = 100;

const DEFAULT_PHASES: readonly ProgressionPhase[] = ['baseline', 'in-progress', 'maintenance', 'mastered'];

/** A target leaves these by rule; it never leaves mastered by itself. */
export function isEvaluatedPhase(phase: string): phase is Exclude<ProgressionPhase, 'mastered'> {
  return phase !== 'mastered' && PHASE_ORDER.some((known) => known === phase);
}

export function progressionPhaseLabel(phase: ProgressionPhase): string {
  return GOAL_STATUS_OPTIONS.find(({ value }) => value === phase)?.label ?? phase;
}

// --- Configurations -------------------------------------------------------------------------------------

export function disabledPhaseProgressionConfig(): PhaseProgressionConfig {
  return { enabled: false, phases: DEFAULT_PHASES, rules: [] };
}

export function phaseProgressionConfigFromRules(rules: readonly PhaseRule[]): PhaseProgressionConfig {
  if (rules.length === 0) return disabledPhaseProgressionConfig();
  const named = new Set([
    'in-progress',
    'mastered',
    ...rules.flatMap(({ phase, changeTo }) => [phase, changeTo]),
  ]);
  return { enabled: true, phases: PHASE_ORDER.filter((phase) => named.has(phase)), rules };
}

/** The rules with which a progression starts. */
const DEFAULT_RULES: readonly Omit<PhaseRule, 'id'>[] = [
  defaultRule('baseline', 'maintenance', 'atOrAbove', 3),
  defaultRule('baseline', 'in-progress', 'below', 1),
  defaultRule('in-progress', 'maintenance', 'atOrAbove', 3),
  defaultRule('maintenance', 'mastered', 'atOrAbove', 3),
  defaultRule('maintenance', 'in-progress', 'below', 2),
];

function defaultRule(
  phase: ProgressionPhase,
  changeTo: ProgressionPhase,
  comparison: PhaseRule['comparison'],
  count: number,
): Omit<PhaseRule, 'id'> {
  return { phase, changeTo, comparison, score: 80, count, basis: 'sessions', minimumProviders: null };
}

/**
 * Two devices that switch the progression on for one owner make the same rules, with the same ids. The criteria by which
 * the owner is mastered already stay.
 */
export function defaultPhaseProgressionConfig(
  ownerId?: string,
  mastery: { readonly score?: number | null; readonly count?: number | null } = {},
): PhaseProgressionConfig {
  const { score, count } = mastery;
  const withCriteria = (rule: Omit<PhaseRule, 'id'>): Omit<PhaseRule, 'id'> => {
    if (rule.changeTo === 'mastered') {
      return { ...rule, score: score ?? rule.score, count: count || rule.count };
    }
    // Otherwise one score could lead on and back.
    const isBack = rule.phase === 'maintenance' && rule.comparison === 'below';
    return isBack ? { ...rule, score: Math.min(score ?? rule.score, rule.score) } : rule;
  };
  return {
    enabled: true,
    phases: DEFAULT_PHASES,
    rules: DEFAULT_RULES.map((rule) => ({
      id: combineGuidsStrict(ownerId, generateIdFromValue(`${rule.phase} to ${rule.changeTo}`)),
      ...withCriteria(rule),
    })),
  };
}

export function removeProgressionPhase(
  config: PhaseProgressionConfig,
  removed: ProgressionPhase,
): PhaseProgressionConfig {
  return {
    ...config,
    phases: config.phases.filter((phase) => phase !== removed),
    rules: config.rules.filter(({ phase, changeTo }) => phase !== removed && changeTo !== removed),
  };
}

export function addProgressionPhase(
  config: PhaseProgressionConfig,
  added: ProgressionPhase,
): PhaseProgressionConfig {
  return {
    ...config,
    phases: PHASE_ORDER.filter((phase) => phase === added || config.phases.includes(phase)),
  };
}

// --- Checks ---------------------------------------------------------------------------------------------

/** The first problem of a phase rule, or of a step rule, which has no phase; null when it is sound. */
export function validatePhaseRule(
  rule: RuleCriteria & Partial<Pick<PhaseRule, 'phase' | 'changeTo'>>,
): string | null {
  if (rule.phase && rule.changeTo === rule.phase) return 'moves to its own phase';
  if (!(rule.score >= 0 && rule.score <= 100)) return 'score outside 0–100';
  if (!Number.isInteger(rule.count) || rule.count < 1) return 'count below 1';
  return isProviderMinimum(rule.minimumProviders) ? null : 'provider minimum outside 2–100';
}

export function isProviderMinimum(minimum: number | null): boolean {
  if (minimum === null) return true;
  return Number.isInteger(minimum) && minimum >= MIN_PROVIDER_MINIMUM && minimum <= MAX_PROVIDER_MINIMUM;
}

/** Pairs of rules of one phase that one score could meet both. */
export function findOverlappingRules(rules: readonly PhaseRule[]): [PhaseRule, PhaseRule][] {
  return rules.flatMap((first, index) =>
    rules
      .slice(index + 1)
      .filter((second) => second.phase === first.phase && scoresIntersect(first, second))
      .map((second): [PhaseRule, PhaseRule] => [first, second]),
  );
}

function scoresIntersect(first: PhaseRule, second: PhaseRule): boolean {
  const [firstLow, firstHigh] = scoreRange(first);
  const [secondLow, secondHigh] = scoreRange(second);
  return Math.max(firstLow, secondLow) <= Math.min(firstHigh, secondHigh);
}

/** The whole percentages that meet the rule. */
const scoreRange = ({ comparison, score }: PhaseRule): [low: number, high: number] =>
  comparison === 'below' ? [0, Math.ceil(score) - 1] : [Math.ceil(score), 100];

// --- Texts ----------------------------------------------------------------------------------------------

export function describePhaseRule(rule: PhaseRule): { title: string; detail: string } {
  const isAhead = PHASE_ORDER.indexOf(rule.changeTo) > PHASE_ORDER.indexOf(rule.phase);
  const unit = rule.basis === 'days' ? 'day' : 'session';
  const score = rule.comparison === 'below' ? `Below ${rule.score}%` : `${rule.score}% or higher`;
  const count = rule.count === 1 ? `in 1 ${unit}` : `across ${rule.count} consecutive ${unit}s`;
  const providers = rule.minimumProviders === null ? '' : ` and at least ${rule.minimumProviders} providers`;
  return {
    title: `Moves ${isAhead ? 'ahead' : 'back'} to ${progressionPhaseLabel(rule.changeTo)}`,
    detail: `${score} ${count}${providers}`,
  };
}

// --- The mastery rule -----------------------------------------------------------------------------------

/** Of the rules into mastered, the one that starts in the latest phase. */
export function findMasteryRule({ rules }: PhaseProgressionConfig): PhaseRule | null {
  return rules
    .filter(({ changeTo }) => changeTo === 'mastered')
    .reduce<PhaseRule | null>(
      (latest, rule) =>
        latest && PHASE_ORDER.indexOf(latest.phase) >= PHASE_ORDER.indexOf(rule.phase) ? latest : rule,
      null,
    );
}

export function masteryRuleCriteria(config: PhaseProgressionConfig): { score: number; count: number } | null {
  const rule = findMasteryRule(config);
  return rule && { score: rule.score, count: rule.count };
}

export function masteryRuleBasis(config: PhaseProgressionConfig): PhaseRule['basis'] | null {
  return (config.enabled && findMasteryRule(config)?.basis) || null;
}
