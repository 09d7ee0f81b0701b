// How long a rate is observed: for a period that the technician starts, or over the whole session.
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { DurationPickerField } from '../../targets/config/pickers/DurationPickerField';
import { ConfigurationRow } from './ConfigurationRow';
import type { ExpandedField } from './useExpandedField';

/**
 * The part of the edits that these two rows need, so they don't depend on the rest of the
 * configuration.
 */
export interface ObservationPeriod {
  /** In seconds. */
  readonly observationPeriod: number | null;
  /**
   * Takes precedence over the period: while it is true, the picker is disabled but keeps showing
   * the value it has.
   */
  readonly isSessionDuration: boolean;
}

interface ObservationPeriodFieldProps {
  readonly values: ObservationPeriod;
  readonly field: ExpandedField;
  readonly isEditable: boolean;
  /**
   * Each row sends just its own key, such as `{ isSessionDuration: true }`, so the other value is
   * left as it was.
   */
  readonly onChange: (part: Partial<ObservationPeriod>) => void;
}

export function ObservationPeriodField({ values, field, isEditable, onChange }: ObservationPeriodFieldProps) {
  return (
    <DurationPickerField
      {...field.of('obsPeriod')}
      label="Observation Period"
      valueSecs={values.observationPeriod}
      onChange={(observationPeriod) => onChange({ observationPeriod })}
      disabled={!isEditable || values.isSessionDuration}
    />
  );
}

interface SessionDurationRowProps extends ObservationPeriodFieldProps {
  /**
   * Separate from `isEditable`, which is also false once there are data: the switch is then
   * locked, but the label keeps its normal colour unless the whole form is read-only.
   */
  readonly isPale: boolean;
}

export function SessionDurationRow({ values, field, isEditable, isPale, onChange }: SessionDurationRowProps) {
  const palette = usePalette();
  // Switching on closes the period's picker first, because the change disables that field and an
  // open picker would no longer fit. Switching off leaves the pickers alone, and the period
  // entered before applies again, since it was never cleared here.
  const toggle = (isSessionDuration: boolean) => {
    if (isSessionDuration) field.collapse('obsPeriod');
    onChange({ isSessionDuration });
  };
  return (
    <ConfigurationRow
      label="Session Duration"
      labelColor={isPale ? palette.textTertiaryStronger : undefined}
      trailingAccessory={
        <ToggleSwitch
          value={values.isSessionDuration}
          disabled={!isEditable}
          onValueChange={toggle}
          accessibilityLabel="Session duration toggle"
        />
      }
    />
  );
}
