// The phases that a target passes through by itself, each with the rules that move it on or back.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { LocalFlagMarker } from '../../../../components/display/LocalFlagMarker';
import { ToggleSwitch } from '../../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { generateId } from '../../../../ground/ids/ids';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import {
  addProgressionPhase,
  defaultPhaseProgressionConfig,
  describePhaseRule,
  isEvaluatedPhase,
  PHASE_ORDER,
  type PhaseProgressionConfig,
  type PhaseRule,
  type ProgressionPhase,
  progressionPhaseLabel,
  removeProgressionPhase,
} from '../../../../services/targets/phases/phaseRules';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { RemoveCircleButton } from '../../../observations/RemoveCircleButton';
import { isOptionalPhase, phaseProgressionProblem } from '../../../observations/rules/phaseProgressionRules';
import { PhaseRuleSheet } from './PhaseRuleSheet';
import { RuleRow } from './RuleRow';

/**
 * Everything the section needs from its owner. It keeps no copy of the configuration; apart from
 * which rule is open, all it shows comes from here.
 */
export interface PhaseProgressionSectionProps {
  /** A learner's target, or a library target. */
  readonly ownerId: string;
  /** The criteria that the owner has without rules: the first ones take them over. */
  readonly mastery: { readonly score: number | null; readonly count: number | null };
  /**
   * The configuration as it stands now. A change is seen only once the owner passes the new one
   * back in.
   */
  readonly config: PhaseProgressionConfig;
  /** A task that is taught step by step. */
  readonly isChained?: boolean;
  /**
   * False leaves the phases and rules readable, but disables the switch, hides the buttons that
   * add or remove, and opens no rule.
   */
  readonly isEditable: boolean;
  /**
   * Gets a whole new configuration with each change, never a part of one.
   */
  readonly onChange: (config: PhaseProgressionConfig) => void;
}

/**
 * Each handler builds its next configuration from the `config` of the current render and hands it
 * to `onChange`. Rules lie in one flat list for all phases; each card gets those whose `phase` is
 * its own, in the order of that list.
 */
export function PhaseProgressionSection(props: PhaseProgressionSectionProps) {
  const { ownerId, mastery, config, isChained = false, isEditable, onChange } = props;
  const palette = usePalette();
  // Only the id is held, not the rule, so that the sheet shows the rule as it is in `config` after
  // each change.
  const [editedId, setEditedId] = useState<string | null>(null);
  const { enabled, phases, rules } = config;
  // Undefined while no rule is open, and also when the rule with this id is no longer in the
  // configuration; either way the sheet isn't rendered.
  const editedRule = rules.find(({ id }) => id === editedId);
  // Worked out anew on each render and shown whether the progression is on or off.
  const problem = phaseProgressionProblem(config);
  // Replaces the list of rules and leaves the phases and the switch as they are.
  const setRules = (next: readonly PhaseRule[]) => onChange({ ...config, rules: next });
  // Switching on without any rules replaces the whole configuration, phases included, by the
  // default one, built from the owner's mastery criteria. With rules present only `enabled`
  // changes, so switching off and on again brings back the same rules.
  const switchOn = (isOn: boolean) =>
    onChange(
      isOn && rules.length === 0
        ? defaultPhaseProgressionConfig(ownerId, mastery)
        : { ...config, enabled: isOn },
    );
  // Stores a ready rule first and lets it be edited afterwards: closing the sheet at once leaves a
  // rule with the starting values.
  const addRule = (phase: ProgressionPhase) => {
    const rule = newRule(phase, phases);
    // The new rule goes to the end of the flat list, so it is also the last one in the card of its
    // phase.
    setRules([...rules, rule]);
    // Opens the sheet for the new rule. It appears as soon as the configuration that holds this id
    // has come back through the props.
    setEditedId(rule.id);
  };
  return (
    <>
      <FormSection title="PHASE PROGRESSION">
        <ConfigurationRow
          label="Change phases automatically"
          leadingAccessory={<LocalFlagMarker flag="enablePhaseProgression" />}
          trailingAccessory={
            <ToggleSwitch
              value={enabled}
              disabled={!isEditable}
              onValueChange={switchOn}
              accessibilityLabel="Automatic phase progression"
            />
          }
        />
      </FormSection>
      {isChained ? (
        <Text style={[styles.note, { color: palette.textSecondary }]}>
          Applies once all steps are taught.
        </Text>
      ) : null}
      {problem ? <Text style={[styles.problem, { color: palette.errorTextStrong }]}>{problem}</Text> : null}
      {enabled
        ? phases.map((phase) => (
            <PhaseCard
              key={phase}
              phase={phase}
              rules={rules.filter((rule) => rule.phase === phase)}
              isEditable={isEditable}
              onOpenRule={setEditedId}
              onAddRule={() => addRule(phase)}
              onRemove={() => onChange(removeProgressionPhase(config, phase))}
            />
          ))
        : null}
      {enabled && isEditable ? (
        <View style={styles.addPhases}>
          {PHASE_ORDER.filter((phase) => !phases.includes(phase)).map((phase) => (
            <SmallButton
              key={phase}
              label={`Add ${progressionPhaseLabel(phase)}`}
              onPress={() => onChange(addProgressionPhase(config, phase))}
            />
          ))}
        </View>
      ) : null}
      {editedRule ? (
        <PhaseRuleSheet
          rule={editedRule}
          phases={phases}
          onChange={(changed) => setRules(rules.map((rule) => (rule.id === changed.id ? changed : rule)))}
          onRemove={() => {
            // Forgets the id together with the rule, so that no id of a removed rule stays behind
            // in the state.
            setEditedId(null);
            setRules(rules.filter(({ id }) => id !== editedRule.id));
          }}
          onClose={() => setEditedId(null)}
        />
      ) : null}
    </>
  );
}

interface PhaseCardProps {
  readonly phase: ProgressionPhase;
  /**
   * Only the rules of this phase; the section has filtered them already.
   */
  readonly rules: readonly PhaseRule[];
  readonly isEditable: boolean;
  readonly onOpenRule: (ruleId: string) => void;
  readonly onAddRule: () => void;
  /**
   * Takes the whole phase out of the progression, not a single rule.
   */
  readonly onRemove: () => void;
}

/**
 * One phase with its rules. What is offered depends on the phase as well as on the right to edit:
 * only an optional phase can be removed, and only an evaluated one can get further rules.
 */
function PhaseCard({ phase, rules, isEditable, onOpenRule, onAddRule, onRemove }: PhaseCardProps) {
  const palette = usePalette();
  const label = progressionPhaseLabel(phase);
  return (
    <GroupedList separatorInset={spacing.md}>
      <View style={styles.phase}>
        {isEditable && isOptionalPhase(phase) ? (
          <RemoveCircleButton accessibilityLabel={`Remove ${label}`} onPress={onRemove} />
        ) : null}
        <Text accessibilityRole="header" aria-level={3} style={[styles.phaseName, { color: palette.text }]}>
          {label}
        </Text>
      </View>
      {rules.map((rule) => (
        <RuleRow
          key={rule.id}
          {...describePhaseRule(rule)}
          onPress={isEditable ? () => onOpenRule(rule.id) : undefined}
        />
      ))}
      {isEditable && isEvaluatedPhase(phase) ? (
        <ConfigurationRow
          label="Add rule"
          labelColor={palette.primaryTextStrong}
          showChevron={false}
          accessibilityLabel={`Add rule in ${label}`}
          onPress={onAddRule}
        />
      ) : null}
    </GroupedList>
  );
}

/** Into the next phase of the progression. */
function newRule(phase: ProgressionPhase, phases: readonly ProgressionPhase[]): PhaseRule {
  // The target phase is the one behind `phase` in the list. With the phases A and B, a rule in A
  // leads to B; for B the index 2 is past the end, so the rule leads to 'mastered'. The other
  // values start at 80 or above, three sessions in a row, with null for any provider.
  return {
    id: generateId(),
    phase,
    changeTo: phases[phases.indexOf(phase) + 1] ?? 'mastered',
    comparison: 'atOrAbove',
    score: 80,
    count: 3,
    basis: 'sessions',
    minimumProviders: null,
  };
}

/**
 * The heading row of a card has a minimum height, so it doesn't shrink when the phase has no
 * remove button.
 */
const styles = StyleSheet.create({
  note: { ...typography.footnote, paddingHorizontal: spacing.md, paddingBottom: spacing.sm },
  problem: { ...typography.subhead, paddingHorizontal: spacing.lg, paddingBottom: spacing.sm },
  phase: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 44,
    paddingHorizontal: spacing.md,
  },
  phaseName: { ...typography.headline, flex: 1 },
  addPhases: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
});
