/*
 * Shows the phase of a target and lets the user pick another from a menu. Two forms of the phase
 * meet here: a single status, which gives the label and the selected entry, and the stored pair of
 * lifecycle and achievement status, which gives the icon and is what onChange reports. The only
 * state is whether the menu is open; the chosen phase has to come back through the props.
 */
import { useState } from 'react';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { GOAL_STATUS_OPTIONS, goalStatusFromLifecycle } from '../../../../shared/targets/goalStatus';
import { goalStatusBadge, goalStatusMenuOptions } from '../../../../shared/targets/goalStatusBadge';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { PickerModal } from '../pickers/PickerModal';

export interface TargetPhase {
  /** As stored. */
  readonly lifecycleStatus: string;
  readonly achievementStatusId: string | null;
}

export interface PhaseFieldProps {
  /** The phase as saved decides which others are in reach. */
  readonly savedStatus: string;
  /**
   * The current choice, which may differ from savedStatus until the form is saved. It names the
   * row and marks the selected entry.
   */
  readonly status: string;
  /** Gives the icon, also while the status says that the configuration is incomplete. */
  readonly phase: TargetPhase;
  readonly hasData: boolean;
  readonly hasActiveData: boolean;
  /** The phases in the order of the menu. */
  readonly order?: readonly string[];
  readonly isEditable: boolean;
  readonly onChange: (phase: TargetPhase) => void;
}

export function PhaseField(props: PhaseFieldProps) {
  const { savedStatus, status, hasData, hasActiveData, order, isEditable, onChange } = props;
  const palette = usePalette();
  const [isOpen, setIsOpen] = useState(false);
  const { label } = goalStatusBadge(status, palette);
  const { lifecycleStatus, achievementStatusId } = props.phase;
  // The label above comes from status, the icon and its color from the stored pair, so the two can
  // differ.
  const { icon, color } = goalStatusBadge(
    goalStatusFromLifecycle(lifecycleStatus, achievementStatusId),
    palette,
  );
  // Turns the value of a menu entry back into the pair that is stored. A value that is not among
  // GOAL_STATUS_OPTIONS changes nothing.
  const choose = (value: string) => {
    const option = GOAL_STATUS_OPTIONS.find((candidate) => candidate.value === value);
    if (!option) return;
    onChange({ lifecycleStatus: option.dbValue, achievementStatusId: option.achievementStatusId });
  };
  // Undefined while editable, so that each use falls back to its own color: the label to that of
  // the row, the value to the primary text color, the icon to that of its phase.
  const disabledColor = isEditable ? undefined : palette.textTertiaryStronger;
  return (
    <>
      <ConfigurationRow
        label="Phase"
        labelColor={disabledColor}
        value={label}
        valueColor={disabledColor ?? palette.primaryTextStrong}
        leadingAccessory={<Icon name={icon} size={16} color={disabledColor ?? color} />}
        disabled={!isEditable}
        onPress={() => setIsOpen(true)}
        accessibilityLabel={`Phase: ${label}`}
        accessibilityHint="Double tap to change phase"
      />
      <PickerModal
        visible={isOpen}
        title="Phase"
        items={goalStatusMenuOptions(savedStatus, hasData, hasActiveData, palette, order)}
        selectedValue={status}
        onSelect={choose}
        onClose={() => setIsOpen(false)}
      />
    </>
  );
}
