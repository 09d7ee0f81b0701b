// Brings the edit of a target's rules into the rules that are stored by now, rule by rule: colleagues may have changed
// others meanwhile. A rule that somebody took out stays out.
import { changedFields, mergeEditedIds } from '../../../shared/edits/mergeEdit';
import { idsEqual } from '../../../shared/ids/idsEqual';
import {
  defaultContentOf,
  PHASE_ORDER,
  type PhaseProgressionConfig,
  type PhaseRule,
  type RuleCriteria,
} from './phaseRules';

export function mergePhaseProgression(
  shown: PhaseProgressionConfig,
  edited: PhaseProgressionConfig,
  stored: PhaseProgressionConfig,
): PhaseProgressionConfig {
  const idsOf = ({ rules }: PhaseProgressionConfig) => rules.map(({ id }) => id);
  const rules = mergeEditedIds(idsOf(shown), idsOf(edited), idsOf(stored)).flatMap((id) => {
    const ruleOf = (config: PhaseProgressionConfig) => config.rules.find((rule) => idsEqual(rule.id, id));
    return mergeRule<PhaseRule>(ruleOf(shown), ruleOf(edited), ruleOf(stored), defaultContentOf) ?? [];
  });
  const phases = new Set<string>([
    ...mergeEditedIds(shown.phases, edited.phases, stored.phases),
    ...rules.flatMap(({ phase, changeTo }) => [phase, changeTo]),
  ]);
  return {
    enabled: edited.enabled === shown.enabled ? stored.enabled : edited.enabled,
    phases: PHASE_ORDER.filter((phase) => phases.has(phase)),
    rules,
  };
}

/** Of a rule that two people added, `startOf` tells what it was before they changed it. */
export function mergeRule<Rule extends RuleCriteria>(
  shown: Rule | null | undefined,
  edited: Rule | null | undefined,
  stored: Rule | null | undefined,
  startOf: (rule: Rule) => Partial<Rule> | undefined,
): Rule | null {
  if (!edited || !stored) return edited ?? stored ?? null;
  const { id: _id, ...changes } = changedFields<Partial<Rule>>(shown ?? startOf(edited) ?? {}, edited);
  return { ...stored, ...changes };
}
