// What data must show before a rule is met: the part of the editor that rules of phases and of steps share.
import { NumberStepper } from '../../../../components/fields/NumberStepper';
import { usePalette } from '../../../../components/hooks/usePalette';
import { MIN_PROVIDER_MINIMUM, type RuleCriteria } from '../../../../services/targets/phases/phaseRules';
import type { ExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { OptionPickerField } from '../pickers/OptionPickerField';

interface RuleCriteriaFieldsProps {
  readonly criteria: RuleCriteria;
  /**
   * Comes from the sheet around these fields, which uses the same object for its own pickers.
   */
  readonly field: ExpandedField;
  /**
   * Gets only the criterion that changed; the caller merges it into its rule, whichever kind of
   * rule that is.
   */
  readonly onChange: (part: Partial<RuleCriteria>) => void;
}

const BASIS_OPTIONS = [
  { label: 'Sessions', value: 'sessions' },
  { label: 'Days', value: 'days' },
] as const;
/**
 * Stands for "no minimum" in the picker only. In the rule itself this is null.
 */
const ANY_PROVIDER = 1;
const MAX_OFFERED_PROVIDERS = 10;
/**
 * "Any provider" is followed by 10 - 1 = 9 entries, which count up from `MIN_PROVIDER_MINIMUM`; if
 * that is 2, they run from 2 to 10.
 */
const PROVIDER_OPTIONS = [
  { label: 'Any provider', value: ANY_PROVIDER },
  ...Array.from({ length: MAX_OFFERED_PROVIDERS - ANY_PROVIDER }, (_, index) => ({
    label: `At least ${index + MIN_PROVIDER_MINIMUM}`,
    value: index + MIN_PROVIDER_MINIMUM,
  })),
];

export function RuleCriteriaFields({ criteria, field, onChange }: RuleCriteriaFieldsProps) {
  const palette = usePalette();
  const { minimumProviders } = criteria;
  // A stored minimum above the offered range gets an entry of its own, so that the picker can name
  // it: 12 adds "At least 12". Once a smaller one is picked, that entry is gone.
  const providerOptions =
    minimumProviders !== null && minimumProviders > MAX_OFFERED_PROVIDERS
      ? [...PROVIDER_OPTIONS, { label: `At least ${minimumProviders}`, value: minimumProviders }]
      : PROVIDER_OPTIONS;
  // The steppers keep the score within 0 to 100 and the count within 1 to 30. For providers null
  // is shown as 1, and picking 1 writes null again, so the 1 never reaches the rule.
  return (
    <>
      <NumberStepper
        {...field.of('score')}
        label="Score"
        valueSuffix="%"
        min={0}
        max={100}
        value={criteria.score}
        onChange={(score) => onChange({ score })}
        theme={palette}
      />
      <NumberStepper
        {...field.of('count')}
        label="In a row"
        min={1}
        max={30}
        value={criteria.count}
        onChange={(count) => onChange({ count })}
        theme={palette}
      />
      <OptionPickerField
        {...field.of('basis')}
        label="Counted in"
        value={criteria.basis}
        options={BASIS_OPTIONS}
        onChange={(basis) => onChange({ basis })}
      />
      <OptionPickerField
        {...field.of('providers')}
        label="Recorded by"
        value={minimumProviders ?? ANY_PROVIDER}
        options={providerOptions}
        onChange={(count) => onChange({ minimumProviders: count === ANY_PROVIDER ? null : count })}
      />
    </>
  );
}
