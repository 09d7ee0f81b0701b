// What it takes to master a target.
import { NumberStepper } from '../../../../components/fields/NumberStepper';
import { usePalette } from '../../../../components/hooks/usePalette';
import type { PhaseProgressionConfig } from '../../../../services/targets/phases/phaseRules';
import { fieldVisibilityForMeasureType } from '../../../../shared/targets/measureFields';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { RATE_PERIOD_OPTIONS } from '../../../behaviors/configuration/ObjectiveMeasureSettings';
import {
  consecutiveBasisLabel,
  masteryCriteriaFromProgression,
} from '../../../observations/rules/phaseProgressionRules';
import { DurationPickerField } from '../pickers/DurationPickerField';
import { OptionPickerField } from '../pickers/OptionPickerField';
import type { SettingsSectionProps } from './MeasureSection';

/**
 * The settings of a section, plus the rules by which phases change.
 */
interface MasterySectionProps extends SettingsSectionProps {
  /** Null where phases don't change by themselves. */
  readonly progression: PhaseProgressionConfig | null;
}

/**
 * Shows the threshold, the rate period where there is one, and the number of consecutive sessions.
 * It keeps no state: each change goes out through onChange as the one field that changed.
 */
export function MasterySection(props: MasterySectionProps) {
  const { values, field, onChange, progression } = props;
  const palette = usePalette();
  const { showConsecutiveSessions, showRatePeriod } = fieldVisibilityForMeasureType(values.formOfMeasure);
  // Null when no such rule applies. Then the fields can be edited as far as the caller allows, and
  // the label of the stepper gets no basis.
  const criteria = masteryCriteriaFromProgression(progression);
  // A rule into the mastered phase sets them.
  const isEditable = props.isEditable && criteria === null;
  // Without consecutive sessions the whole section goes, including the threshold and the rate
  // period, whatever their own visibility says.
  if (!showConsecutiveSessions) return null;
  // For Threshold the narrowed isEditable has to follow the spread props; the other way round, the
  // caller's value would win and a threshold set by a rule could be edited. The session stepper
  // runs from 1 to 30.
  return (
    <FormSection title="MASTERY CRITERIA">
      <Threshold {...props} isEditable={isEditable} />
      {showRatePeriod ? (
        <OptionPickerField
          {...field.of('ratePeriod')}
          label="Rate Period"
          value={values.ratePeriod}
          options={RATE_PERIOD_OPTIONS}
          onChange={(ratePeriod) => onChange({ ratePeriod })}
          disabled={!isEditable}
        />
      ) : null}
      <NumberStepper
        {...field.of('consecutiveSessions')}
        label={consecutiveBasisLabel(criteria?.basis ?? null)}
        min={1}
        max={30}
        nullDefault={1}
        value={values.consecutiveSessions}
        onChange={(consecutiveSessions) => onChange({ consecutiveSessions })}
        theme={palette}
        disabled={!isEditable}
      />
    </FormSection>
  );
}

/**
 * Shows one field at most, chosen by the form of measure. Whichever it is, it edits the same
 * masteryThreshold, so the number's meaning depends on the measure: seconds, percent, a count or a
 * rate.
 */
function Threshold({ values, field, isEditable, onChange }: SettingsSectionProps) {
  const palette = usePalette();
  const show = fieldVisibilityForMeasureType(values.formOfMeasure);
  const changeThreshold = (masteryThreshold: number) => onChange({ masteryThreshold });
  // Goes first because a duration needs its own picker, which takes and returns seconds; the
  // others share a stepper.
  if (show.showMinimumDuration) {
    return (
      <DurationPickerField
        {...field.of('threshold')}
        label="Minimum Duration"
        valueSecs={values.masteryThreshold}
        onChange={changeThreshold}
        disabled={!isEditable}
      />
    );
  }
  // The first that applies wins: score, then count, then rate. A percentage gets the label
  // "Minimum Score", a "%" suffix and 80 as its nullDefault; count and rate get 1 and no suffix.
  // All three end at 100.
  const number = show.showPercentCorrect
    ? { label: 'Minimum Score', max: 100, nullDefault: 80, valueSuffix: '%' }
    : show.showMinimumCount
      ? { label: 'Minimum Count', max: 100, nullDefault: 1 }
      : show.showMinimumRate
        ? { label: 'Minimum Rate', max: 100, nullDefault: 1 }
        : null;
  // A measure with none of these has no threshold to set, though the session stepper beside it can
  // still show.
  if (!number) return null;
  return (
    <NumberStepper
      {...field.of('threshold')}
      {...number}
      min={0}
      value={values.masteryThreshold}
      onChange={changeThreshold}
      theme={palette}
      disabled={!isEditable}
    />
  );
}
