// What the screens ask about the phase progression of a target: whether it applies, what stands in the way of saving it,
// whether it was changed, and which mastery criteria its rules set.
import {
  findMasteryRule,
  findOverlappingRules,
  masteryRuleBasis,
  masteryRuleCriteria,
  PHASE_ORDER,
  type PhaseProgressionConfig,
  type PhaseRule,
  type ProgressionPhase,
} from '../../../services/targets/phases/phaseRules';
import { measureFormOfCode } from '../../../shared/measures/MEASURES';
import { fieldVisibilityForMeasureType } from '../../../shared/targets/measureFields';

export interface MasteryCriteria {
  /** Percent */
  readonly score: number;
  readonly count: number;
  readonly basis: PhaseRule['basis'];
}

type OptionalConfig = PhaseProgressionConfig | null | undefined;

const OPTIONAL_PHASES: readonly ProgressionPhase[] = ['baseline', 'generalization', 'maintenance'];

/** A configuration may leave these phases out. */
export function isOptionalPhase(phase: ProgressionPhase): boolean {
  return OPTIONAL_PHASES.includes(phase);
}

/** Whether a change between the phases goes back. For callers outside this program. */
export function isEarlierPhase(from: ProgressionPhase, to: ProgressionPhase): boolean {
  return PHASE_ORDER.indexOf(to) < PHASE_ORDER.indexOf(from);
}

export function supportsPhaseProgression(
  isSwitchedOn: boolean,
  formOfMeasure: string | null | undefined,
): boolean {
  if (!isSwitchedOn || !formOfMeasure) return false;
  return (
    fieldVisibilityForMeasureType(formOfMeasure).showPromptingWorkflow ||
    measureFormOfCode(formOfMeasure) === 'taskAnalysis'
  );
}

/** Null when no rule of the configuration decides about mastery. */
export function masteryCriteriaFromProgression(config: OptionalConfig): MasteryCriteria | null {
  const criteria = config && masteryRuleCriteria(config);
  const basis = config && masteryRuleBasis(config);
  return criteria && basis ? { ...criteria, basis } : null;
}

/** Whether the rules set other criteria than those stored with the target. For callers outside this program. */
export function masteryCriteriaDiffers(
  config: PhaseProgressionConfig,
  stored: { readonly percentCorrect: number | null; readonly consecutiveSessions: number | null },
): boolean {
  const criteria = masteryCriteriaFromProgression(config);
  if (!criteria) return false;
  return criteria.score !== stored.percentCorrect || criteria.count !== stored.consecutiveSessions;
}

/** Why the configuration can't be saved; null when it can. */
export function phaseProgressionProblem(config: PhaseProgressionConfig): string | null {
  if (!config.enabled) return null;
  if (findOverlappingRules(config.rules).length > 0) {
    return 'Some rules overlap: the same score could meet both. Change one of them before saving.';
  }
  return findMasteryRule(config)
    ? null
    : 'Add a rule that moves the target to Mastered. It sets the Mastery Criteria.';
}

/** Two configurations with one signature hold the same; the order of the rules says nothing. */
export function phaseProgressionSignature(config: OptionalConfig): string {
  if (!config) return '';
  const rules = [...config.rules].sort((first, second) => first.id.localeCompare(second.id));
  return [config.enabled ? '1' : '0', config.phases.join(','), ...rules.map(ruleSignature)].join('|');
}

/** Of the whole rule: a criterion that isn't named here counts, too. */
function ruleSignature(rule: PhaseRule): string {
  const { id, phase, changeTo, comparison, score, count, basis, minimumProviders, ...others } = rule;
  const named = [id, phase, changeTo, comparison, score, count, basis, minimumProviders ?? ''];
  return [...named, ...Object.values(others)].join(':');
}

export function consecutiveBasisLabel(basis: PhaseRule['basis'] | null): string {
  return basis === 'days' ? 'Consecutive days' : 'Consecutive sessions';
}
