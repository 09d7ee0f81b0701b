// Rules that teach a chained task analysis step by step: one adds the next step when the scores are good, the other takes
// the newest step back when they are not.
import { TA_CHAINING_BACKWARD } from '../../../config/taskAnalysis';
import { combineGuidsStrict, generateIdFromValue } from '../../../ground/ids/ids';
import type { RuleCriteria } from '../phases/phaseRules';

export type StepRuleKind = 'addStep' | 'moveBack';

/** The kind decides the comparison: a step is added at or above the score, and taken back below it. */
export interface TaStepRule extends RuleCriteria {
  readonly kind: StepRuleKind;
  /** Which steps are scored: the newest taught one, or all that are taught. */
  readonly scoreUsed: 'newest' | 'all';
  /** Whether prompting begins anew with an added step. */
  readonly promptReset: 'stay' | 'restart';
}

export type StepRules = Readonly<Record<StepRuleKind, TaStepRule | null>>;

export const comparisonOf = (kind: StepRuleKind): RuleCriteria['comparison'] =>
  kind === 'addStep' ? 'atOrAbove' : 'below';

/** Two devices that add the rule to one target make the same one, with the same id. */
export function defaultStepRule(kind: StepRuleKind, targetId?: string): TaStepRule {
  return {
    id: combineGuidsStrict(targetId, generateIdFromValue(kind)),
    kind,
    comparison: comparisonOf(kind),
    score: kind === 'addStep' ? 80 : 50,
    count: kind === 'addStep' ? 3 : 2,
    basis: 'sessions',
    minimumProviders: null,
    scoreUsed: 'newest',
    promptReset: 'stay',
  };
}

/** For the rule editor. */
export function describeStepRule(rule: TaStepRule): string {
  const subject = rule.scoreUsed === 'newest' ? 'the newest step scores' : 'the steps being taught score';
  const period = `${rule.count} ${countedUnit(rule)} in a row`;
  return rule.kind === 'addStep'
    ? `Add the next step when ${subject} ${rule.score}% or more for ${period}`
    : `Move back a step when ${subject} below ${rule.score}% for ${period}`;
}

/** For a line of the target's history. */
export function describeStepRuleShort(rule: TaStepRule): string {
  const scored = rule.scoreUsed === 'newest' ? 'newest step' : 'steps being taught';
  const sign = rule.comparison === 'below' ? 'below' : '≥';
  return `${scored} ${sign} ${rule.score}% for ${rule.count} consecutive ${countedUnit(rule)}`;
}

export function countedUnit({ basis, count }: RuleCriteria): string {
  return `${basis === 'days' ? 'day' : 'session'}${count === 1 ? '' : 's'}`;
}

/** The step that is taught as the nth, counted from 1; null for a number outside the chain. */
export function chainStepAt<Step>(steps: readonly Step[], chaining: number, n: number): Step | null {
  if (n < 1) return null;
  return steps[chaining === TA_CHAINING_BACKWARD ? steps.length - n : n - 1] ?? null;
}
