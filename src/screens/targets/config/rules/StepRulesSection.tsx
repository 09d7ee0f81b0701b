// The two rules that teach a chained task analysis step by step.
import { useState } from 'react';
import { usePalette } from '../../../../components/hooks/usePalette';
import { DoneSheet } from '../../../../components/modals/DoneSheet';
import {
  defaultStepRule,
  describeStepRule,
  type StepRuleKind,
  type StepRules,
  type TaStepRule,
} from '../../../../services/targets/steps/stepRules';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { useExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { OptionPickerField } from '../pickers/OptionPickerField';
import { RemoveRuleButton } from './PhaseRuleSheet';
import { RuleCriteriaFields } from './RuleCriteriaFields';
import { RuleRow } from './RuleRow';

interface StepRulesSectionProps {
  readonly targetId: string;
  /**
   * Holds one slot for each kind; a slot without a rule is null.
   */
  readonly rules: StepRules;
  readonly isEditable: boolean;
  /**
   * Gets both slots each time, also when only one of them changed.
   */
  readonly onChange: (rules: StepRules) => void;
}

/**
 * The order here is the order of the rows. `add` labels the row while there is no rule of that
 * kind, `title` heads the sheet once there is one.
 */
const KINDS: readonly { readonly kind: StepRuleKind; readonly add: string; readonly title: string }[] = [
  { kind: 'addStep', add: 'Add a rule to teach the next step', title: 'Add a Step' },
  { kind: 'moveBack', add: 'Add a rule to move back a step', title: 'Move Back a Step' },
];
/**
 * Which steps supply the score that the rule compares.
 */
const SCORE_OPTIONS = [
  { label: 'The newest step', value: 'newest' },
  { label: 'All steps being taught', value: 'all' },
] as const;
/**
 * What happens to the prompts when a step is added. Offered for 'addStep' only.
 */
const RESET_OPTIONS = [
  { label: 'Stay as they are', value: 'stay' },
  { label: 'Start again', value: 'restart' },
] as const;

/**
 * Shows one row for each kind, either the rule in words or an offer to add it. Both lead through
 * `open`, so there can't be more than one rule of a kind.
 */
export function StepRulesSection({ targetId, rules, isEditable, onChange }: StepRulesSectionProps) {
  const palette = usePalette();
  // The kind is enough to find the rule again, as each kind has one slot at most.
  const [edited, setEdited] = useState<StepRuleKind | null>(null);
  // Null while no kind is open, and also while the open kind has no rule yet; the sheet is
  // rendered only when there is a rule to edit.
  const editedRule = edited && rules[edited];
  const open = (kind: StepRuleKind) => {
    // A missing rule is stored with its defaults before the sheet opens, as the sheet can't work
    // without one. Closing it without a change keeps that rule; only "Remove rule" takes it away.
    // An existing rule is left untouched.
    if (!rules[kind]) onChange({ ...rules, [kind]: defaultStepRule(kind, targetId) });
    setEdited(kind);
  };
  return (
    <>
      <FormSection title="STEP RULES">
        {KINDS.map(({ kind, add }) => {
          // Narrowed by the check below, so that the description gets a rule and not null.
          const rule = rules[kind];
          if (rule) {
            return (
              <RuleRow
                key={kind}
                title={describeStepRule(rule)}
                onPress={isEditable ? () => open(kind) : undefined}
              />
            );
          }
          // Who can't edit still sees that this rule isn't set, as a disabled row in a paler
          // colour.
          return (
            <ConfigurationRow
              key={kind}
              label={add}
              labelColor={isEditable ? palette.primaryTextStrong : palette.textTertiaryStronger}
              disabled={!isEditable}
              showChevron={false}
              accessibilityLabel={add}
              onPress={() => open(kind)}
            />
          );
        })}
      </FormSection>
      {editedRule ? (
        <StepRuleSheet
          rule={editedRule}
          onChange={(rule) => onChange({ ...rules, [rule.kind]: rule })}
          onRemove={() => {
            // Closes the sheet as well; otherwise the kind would stay open, and its sheet would
            // return as soon as a rule of that kind existed again.
            setEdited(null);
            // Writes null instead of dropping the key, so the object keeps both slots.
            onChange({ ...rules, [editedRule.kind]: null });
          }}
          onClose={() => setEdited(null)}
        />
      ) : null}
    </>
  );
}

interface StepRuleSheetProps {
  readonly rule: TaStepRule;
  /**
   * The rule must keep its `kind`, since the section uses it to choose the slot to write to.
   */
  readonly onChange: (rule: TaStepRule) => void;
  readonly onRemove: () => void;
  readonly onClose: () => void;
}

/**
 * Edits one step rule in place, without a draft. The criteria are the same fields that phase rules
 * have; what is scored and what becomes of the prompts are added around them.
 */
function StepRuleSheet({ rule, onChange, onRemove, onClose }: StepRuleSheetProps) {
  const field = useExpandedField();
  // Takes parts from the pickers here as well as from the shared criteria fields, and lays them
  // over the rule so that `kind` and the untouched values remain.
  const change = (part: Partial<TaStepRule>) => onChange({ ...rule, ...part });
  return (
    <DoneSheet
      visible
      title={KINDS.find(({ kind }) => kind === rule.kind)?.title ?? ''}
      onClose={onClose}
      footer={<RemoveRuleButton onPress={onRemove} />}
    >
      <OptionPickerField
        {...field.of('scoreUsed')}
        label="Scored on"
        value={rule.scoreUsed}
        options={SCORE_OPTIONS}
        onChange={(scoreUsed) => change({ scoreUsed })}
      />
      <RuleCriteriaFields criteria={rule} field={field} onChange={change} />
      {rule.kind === 'addStep' ? (
        <OptionPickerField
          {...field.of('promptReset')}
          label="Prompts"
          value={rule.promptReset}
          options={RESET_OPTIONS}
          onChange={(promptReset) => change({ promptReset })}
        />
      ) : null}
    </DoneSheet>
  );
}
