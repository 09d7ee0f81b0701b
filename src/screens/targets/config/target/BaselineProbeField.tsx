/*
 * Presents a numeric setting as a switch: it is on for exactly one value, and switching it off
 * writes 0.
 */
import { ToggleSwitch } from '../../../../components/fields/ToggleSwitch';
import { TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT } from '../../../../config/taskAnalysis';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';

interface BaselineProbeFieldProps {
  /**
   * A number and not a boolean. Any value other than the one for stopping at the first incorrect
   * step shows as off, and is left as it is until the switch is used.
   */
  readonly value: number;
  readonly isEditable: boolean;
  readonly onChange: (value: number) => void;
}

/** How a task analysis is tried in baseline. */
export function BaselineProbeField({ value, isEditable, onChange }: BaselineProbeFieldProps) {
  return (
    <ConfigurationRow
      label="Baseline stops at first incorrect step"
      trailingAccessory={
        <ToggleSwitch
          value={value === TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT}
          disabled={!isEditable}
          onValueChange={(stops) => onChange(stops ? TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT : 0)}
          accessibilityLabel="Baseline probe toggle"
        />
      }
    />
  );
}
