// How an objective is measured, and what it takes to master it.
import { NumberStepper } from '../../../components/fields/NumberStepper';
import { usePalette } from '../../../components/hooks/usePalette';
import { LockIcon } from '../../../components/icons/LockIcon';
import { FORMS } from '../../../shared/measures/MEASURES';
import { formOfMeasureLabel } from '../../../shared/targets/measureRules';
import { DurationPickerField } from '../../targets/config/pickers/DurationPickerField';
import { OptionPickerField } from '../../targets/config/pickers/OptionPickerField';
import { ConfigurationRow } from './ConfigurationRow';
import { FormSection } from './FormSection';
import { ObservationPeriodField, SessionDurationRow } from './ObservationPeriodFields';
import type { ConfigurationForm } from './useConfigurationForm';
import { type ExpandedField, useExpandedField } from './useExpandedField';

/**
 * The values are the stored integers, so they must not be renumbered when an option is added or
 * moved.
 */
export const RATE_PERIOD_OPTIONS = [
  { label: 'Per Minute', value: 0 },
  { label: 'Per Hour', value: 1 },
];
/**
 * Stored as integers as well. The tests switch between the two with `1 - value`, which holds as
 * long as they are 0 and 1.
 */
export const DURATION_TYPE_OPTIONS = [
  { label: 'Average duration', value: 0 },
  { label: 'Total duration', value: 1 },
];

/**
 * `field` is handed down instead of being created in each card, so that both cards share the same
 * expanded picker.
 */
interface SettingsProps {
  readonly form: ConfigurationForm;
  readonly field: ExpandedField;
}

/**
 * Shows the rows that the form of measure lists in its settings. The mastery card depends on
 * `consecutiveWeeks`, so a form without that setting shows no criteria at all, even if it listed
 * another one.
 */
export function ObjectiveMeasureSettings({ form }: { readonly form: ConfigurationForm }) {
  const { saved, edits, isEditable, change } = form;
  const { formOfMeasure } = saved;
  // A form of measure without objective settings gives an empty list, which leaves just the locked
  // row with its name.
  const settings = FORMS[formOfMeasure].objective?.settings ?? [];
  // One state for both cards: opening Consecutive Weeks closes an open Maximum Count, and the same
  // goes for the Duration Type in the card above.
  const field = useExpandedField();
  // How long is observed stays once there are data.
  const period = { values: edits, field, isEditable: isEditable && !saved.hasData, onChange: change };
  return (
    <>
      <FormSection title="OBSERVATIONS">
        <ConfigurationRow
          label="Form of Measure"
          value={formOfMeasureLabel(formOfMeasure)}
          trailingAccessory={<LockIcon size={14} />}
        />
        {settings.includes('durationType') ? <DurationTypeField form={form} field={field} /> : null}
        {settings.includes('observationPeriod') ? <ObservationPeriodField {...period} /> : null}
        {settings.includes('isSessionDuration') ? (
          <SessionDurationRow {...period} isPale={!isEditable} />
        ) : null}
      </FormSection>
      {settings.includes('consecutiveWeeks') ? <MasteryCriteria form={form} field={field} /> : null}
    </>
  );
}

/** A type that was chosen once stays when there are data. */
function DurationTypeField({ form, field }: SettingsProps) {
  // The lock looks at `saved`, not at `edits`; otherwise the first choice would lock itself before
  // it could be corrected. The test against null matters because 0 is a real type: with data and a
  // stored 0 the picker is locked, with data and a stored null it can still be set.
  const { saved, edits, isEditable, change } = form;
  return (
    <OptionPickerField
      {...field.of('durType')}
      label="Duration Type"
      value={edits.durationType}
      options={DURATION_TYPE_OPTIONS}
      onChange={(durationType) => change({ durationType })}
      disabled={!isEditable || (saved.hasData && saved.durationType !== null)}
    />
  );
}

/**
 * Has no check for the weeks at its end, since the caller renders this card only when they are
 * among the settings. The fields stay editable when there are data, unlike the duration type and
 * the observation period.
 */
function MasteryCriteria({ form, field }: SettingsProps) {
  const { saved, edits, isEditable, change } = form;
  // The settings are read from `saved` because the form of measure can't be edited here.
  const settings = FORMS[saved.formOfMeasure].objective?.settings ?? [];
  // The props that the steppers have in common. An unset count or rate uses a `nullDefault` of 0,
  // but the weeks use 1, which is also their minimum.
  const shared = { theme: usePalette(), disabled: !isEditable };
  return (
    <FormSection title="MASTERY CRITERIA">
      {settings.includes('maximumCount') ? (
        <NumberStepper
          {...field.of('maxCount')}
          {...shared}
          label="Maximum Count"
          max={10}
          nullDefault={0}
          value={edits.maximumCount}
          onChange={(maximumCount) => change({ maximumCount })}
        />
      ) : null}
      {settings.includes('maximumDuration') ? (
        <DurationPickerField
          {...field.of('maxDur')}
          label="Maximum Duration"
          valueSecs={edits.maximumDuration}
          onChange={(maximumDuration) => change({ maximumDuration })}
          disabled={!isEditable}
        />
      ) : null}
      {settings.includes('maximumRate') ? (
        <NumberStepper
          {...field.of('maxRate')}
          {...shared}
          label="Maximum Rate"
          max={30}
          nullDefault={0}
          value={edits.maximumRate}
          onChange={(maximumRate) => change({ maximumRate })}
        />
      ) : null}
      {settings.includes('ratePeriod') ? (
        <OptionPickerField
          {...field.of('ratePeriod')}
          label="Rate Period"
          value={edits.ratePeriod}
          options={RATE_PERIOD_OPTIONS}
          onChange={(ratePeriod) => change({ ratePeriod })}
          disabled={!isEditable}
        />
      ) : null}
      <NumberStepper
        {...field.of('consecWeeks')}
        {...shared}
        label="Consecutive Weeks"
        min={1}
        max={30}
        nullDefault={1}
        value={edits.consecutiveWeeks}
        onChange={(consecutiveWeeks) => change({ consecutiveWeeks })}
      />
    </FormSection>
  );
}
