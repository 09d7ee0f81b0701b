// How a target is measured, and what the technician needs for it. Learners' targets and library targets share it.
import type { ReactNode } from 'react';
import { NumberStepper } from '../../../../components/fields/NumberStepper';
import { usePalette } from '../../../../components/hooks/usePalette';
import { LockIcon } from '../../../../components/icons/LockIcon';
import { fieldVisibilityOrDefault } from '../../../../shared/targets/measureFields';
import { formOfMeasureLabel } from '../../../../shared/targets/measureRules';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { DURATION_TYPE_OPTIONS } from '../../../behaviors/configuration/ObjectiveMeasureSettings';
import {
  ObservationPeriodField,
  SessionDurationRow,
} from '../../../behaviors/configuration/ObservationPeriodFields';
import type { ExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { OptionPickerField } from '../pickers/OptionPickerField';
import type { SharedSettings } from '../target/targetEdits';
import { TechniquesField } from './TechniquesField';
import { TextAreaField } from './TextAreaField';
import type { MeasureOptions } from './useTargetOptions';

/**
 * onChange is handed just the settings that changed, so the owner of the values has to merge each
 * part into them.
 */
export interface SettingsSectionProps {
  readonly values: SharedSettings;
  /**
   * Rows ask it for their props by a key of their own, such as measure or minimumTrials. The
   * period rows get the whole object instead.
   */
  readonly field: ExpandedField;
  readonly isEditable: boolean;
  readonly onChange: (part: Partial<SharedSettings>) => void;
}

interface MeasureSectionProps extends SettingsSectionProps {
  /**
   * The lists that useMeasureOptions reads. They are empty until the reads are done, and the
   * chosen values are held apart from them, in values.
   */
  readonly options: MeasureOptions;
  /** Data were taken with this form of measure and, once they are set, this duration type or observation period. */
  readonly recordedWith?: SharedSettings | null;
  /** Rows that lead to further settings. */
  readonly children?: ReactNode;
}

/**
 * Both trial steppers run from 1 to this number.
 */
const MAX_TRIALS = 100;

/**
 * Keeps no settings itself: each row reports its change through onChange, and the new values come
 * back as props. The further rows given as children stand last in the section, whatever the form
 * of measure shows or hides.
 */
export function MeasureSection(props: MeasureSectionProps) {
  const { values, field, isEditable, onChange, options, recordedWith, children } = props;
  const palette = usePalette();
  // Read anew on each render, so picking another form of measure swaps the rows at once. Picking
  // sends formOfMeasure and a cleared masteryThreshold and nothing else, so this section leaves
  // the settings of rows that vanish as they were.
  const { showDurationType, showRatePeriod, showTrials, showInterventionTechniques } =
    fieldVisibilityOrDefault(values.formOfMeasure);
  // Either kind of period counts: the whole session, or an observation period of its own. The
  // comparison is with null, so a period of 0 would count as set too. Without recordedWith both
  // halves come out false and the period stays open to change.
  const hasPeriod = recordedWith?.isSessionDuration || (recordedWith?.observationPeriod ?? null) !== null;
  // Shared by the two period rows, so they lock together once data were taken with a period. The
  // pale look of the session row follows the section's own isEditable instead: with recorded data
  // in an editable form that row is locked but not pale.
  const period = { values, field, isEditable: isEditable && !hasPeriod, onChange };
  // Spread into both trial steppers to give them one range and one lock. Recorded data do not lock
  // them, unlike the measure and the period: only isEditable does.
  const stepper = { min: 1, max: MAX_TRIALS, nullDefault: 1, theme: palette, disabled: !isEditable };
  // The form of measure turns into a row with a lock only if there are recorded data and a form is
  // set. With recorded data but no form yet, the picker is still offered, so that one can be
  // chosen.
  return (
    <FormSection title="OBSERVATIONS">
      {recordedWith && values.formOfMeasure ? (
        <ConfigurationRow
          label="Form of Measure"
          value={formOfMeasureLabel(values.formOfMeasure)}
          trailingAccessory={<LockIcon size={14} />}
        />
      ) : (
        <OptionPickerField
          {...field.of('measure')}
          label="Form of Measure"
          value={values.formOfMeasure}
          options={options.formsOfMeasure.map(({ code }) => ({
            label: formOfMeasureLabel(code),
            value: code,
          }))}
          // The threshold counts something else then.
          onChange={(formOfMeasure) => onChange({ formOfMeasure, masteryThreshold: null })}
          disabled={!isEditable}
        />
      )}
      {showDurationType ? (
        <OptionPickerField
          {...field.of('durationType')}
          label="Duration Type"
          value={values.durationType}
          options={DURATION_TYPE_OPTIONS}
          onChange={(durationType) => onChange({ durationType })}
          disabled={!isEditable || (recordedWith?.durationType ?? null) !== null}
        />
      ) : null}
      {showRatePeriod ? <ObservationPeriodField {...period} /> : null}
      {showRatePeriod ? <SessionDurationRow {...period} isPale={!isEditable} /> : null}
      {showTrials ? (
        <NumberStepper
          {...field.of('minimumTrials')}
          {...stepper}
          label="Minimum Trials"
          value={values.minimumTrials}
          onChange={(minimumTrials) => onChange({ minimumTrials })}
        />
      ) : null}
      {showTrials ? (
        <NumberStepper
          {...field.of('expectedTrials')}
          {...stepper}
          label="Expected Trials"
          value={values.expectedTrials}
          onChange={(expectedTrials) => onChange({ expectedTrials })}
        />
      ) : null}
      {showInterventionTechniques ? (
        <TechniquesField
          techniqueIds={values.interventionTechniqueIds}
          techniques={options.techniques}
          isEditable={isEditable}
          onChange={(interventionTechniqueIds) => onChange({ interventionTechniqueIds })}
        />
      ) : null}
      {children}
    </FormSection>
  );
}

/**
 * Takes no field, since its text areas are always open and none of them asks for props by key.
 */
export function InstructionsSection({ values, isEditable, onChange }: Omit<SettingsSectionProps, 'field'>) {
  // The same lookup as in MeasureSection, on the same values, so both sections follow one form of
  // measure.
  const { showSD, showInstructions, showRequiredMaterials } = fieldVisibilityOrDefault(values.formOfMeasure);
  return (
    <FormSection title="INSTRUCTIONS">
      {showSD ? (
        <TextAreaField
          label="Discriminative Stimulus"
          value={values.sdInstructions}
          onChange={(sdInstructions) => onChange({ sdInstructions })}
          isEditable={isEditable}
        />
      ) : null}
      {showInstructions ? (
        <TextAreaField
          label="Instructions"
          value={values.instructions}
          onChange={(instructions) => onChange({ instructions })}
          isEditable={isEditable}
        />
      ) : null}
      {showRequiredMaterials ? (
        <TextAreaField
          label="Required Materials"
          value={values.requiredMaterial}
          onChange={(requiredMaterial) => onChange({ requiredMaterial })}
          isEditable={isEditable}
        />
      ) : null}
    </FormSection>
  );
}
