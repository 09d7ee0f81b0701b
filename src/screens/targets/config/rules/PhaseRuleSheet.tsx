/*
 * Edits a single phase rule in a sheet that holds no draft. Each field shows the value of the rule
 * it was given and reports a change as a complete new rule, which the caller must store and pass
 * back for the sheet to show it. Closing therefore neither saves nor discards anything. The button
 * in the footer is exported because the sheet for step rules uses it too.
 */
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { DoneSheet } from '../../../../components/modals/DoneSheet';
import { typography } from '../../../../ground/theme/themeTokens';
import {
  type PhaseRule,
  type ProgressionPhase,
  progressionPhaseLabel,
} from '../../../../services/targets/phases/phaseRules';
import { useExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { OptionPickerField } from '../pickers/OptionPickerField';
import { RuleCriteriaFields } from './RuleCriteriaFields';

interface PhaseRuleSheetProps {
  readonly rule: PhaseRule;
  /** The phases of the progression. */
  readonly phases: readonly ProgressionPhase[];
  /**
   * Gets the rule with its id unchanged; the section finds the entry to replace by that id.
   */
  readonly onChange: (rule: PhaseRule) => void;
  readonly onRemove: () => void;
  readonly onClose: () => void;
}

/**
 * The values are kept as literal types by `as const`, so that a picked one fits `comparison`
 * without a cast.
 */
const COMPARISON_OPTIONS = [
  { label: 'At or above the score', value: 'atOrAbove' },
  { label: 'Below the score', value: 'below' },
] as const;

/** Edits one rule; each change is taken over at once. */
export function PhaseRuleSheet({ rule, phases, onChange, onRemove, onClose }: PhaseRuleSheetProps) {
  // Shared with the criteria fields below, so the names given to `of` must differ across both
  // components.
  const field = useExpandedField();
  // The later spread wins: `{ score: 90 }` over a rule with 80 and a count of 3 gives 90 and still
  // 3.
  const change = (part: Partial<PhaseRule>) => onChange({ ...rule, ...part });
  return (
    <DoneSheet
      visible
      title={`Rule in ${progressionPhaseLabel(rule.phase)}`}
      onClose={onClose}
      footer={<RemoveRuleButton onPress={onRemove} />}
    >
      <OptionPickerField
        {...field.of('changeTo')}
        label="Moves to"
        value={rule.changeTo}
        options={phases
          .filter((phase) => phase !== rule.phase)
          .map((value) => ({ value, label: progressionPhaseLabel(value) }))}
        onChange={(changeTo) => change({ changeTo })}
      />
      <OptionPickerField
        {...field.of('comparison')}
        label="When data are"
        value={rule.comparison}
        options={COMPARISON_OPTIONS}
        onChange={(comparison) => change({ comparison })}
      />
      <RuleCriteriaFields criteria={rule} field={field} onChange={change} />
    </DoneSheet>
  );
}

/**
 * Calls `onPress` at once, without asking first. Closing the sheet is left to the caller.
 */
export function RemoveRuleButton({ onPress }: { readonly onPress: () => void }) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel="Remove rule"
      onPress={onPress}
      style={styles.remove}
    >
      <Text style={[typography.body, { color: usePalette().errorTextStrong }]}>Remove rule</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  remove: { minHeight: 52, alignItems: 'center', justifyContent: 'center' },
});
