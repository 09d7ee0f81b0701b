// The phase of an objective, who records data on it, and whether it comes first.
import { useState } from 'react';
import { ToggleSwitch } from '../../../components/controls/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { GroupedList } from '../../../components/lists/GroupedList';
import { spacing } from '../../../components/theme/themeTokens';
import type { ProviderOption } from '../../../queries/targetProviders';
import { GOAL_STATUS_OPTIONS, GOAL_STATUS_VALUES, goalStatusFromLifecycle } from '../../../shared/goalStatus';
import { goalStatusBadge, goalStatusMenuOptions } from '../../../shared/goalStatusBadge';
import { AssignProvidersPicker } from '../../targetConfig/pickers/AssignProvidersPicker';
import { PickerModal } from '../../targetConfig/pickers/PickerModal';
import { resolveAssignedProviders } from '../../targetConfig/pickers/resolveAssignedProviders';
import { ConfigurationRow } from './ConfigurationRow';
import { shownStatus } from './objectiveConfiguration';
import type { ConfigurationForm } from './useConfigurationForm';

interface GeneralSettingsProps {
  readonly form: ConfigurationForm;
  readonly providers: readonly ProviderOption[];
  readonly onRetryProviders: () => void;
}

export function GeneralSettings({ form, providers, onRetryProviders }: GeneralSettingsProps) {
  const { edits, isEditable, change } = form;
  const palette = usePalette();
  const labelColor = isEditable ? undefined : palette.textTertiaryStronger;
  return (
    <GroupedList separatorInset={spacing.md}>
      <PhaseRow form={form} labelColor={labelColor} />
      <ProvidersRow
        form={form}
        labelColor={labelColor}
        providers={providers}
        onRetryProviders={onRetryProviders}
      />
      <ConfigurationRow
        label="High Priority"
        labelColor={labelColor}
        trailingAccessory={
          <ToggleSwitch
            value={edits.highPriority}
            disabled={!isEditable}
            onValueChange={(highPriority) => change({ highPriority })}
            accessibilityLabel="High priority toggle"
          />
        }
      />
    </GroupedList>
  );
}

interface RowProps {
  readonly form: ConfigurationForm;
  readonly labelColor: string | undefined;
}

function PhaseRow({ form, labelColor }: RowProps) {
  const { saved, edits, isEditable, change } = form;
  const palette = usePalette();
  const [isOpen, setIsOpen] = useState(false);
  const status = shownStatus(edits, saved);
  const label = GOAL_STATUS_OPTIONS.find(({ value }) => value === status)?.label ?? status;
  const phase = goalStatusFromLifecycle(edits.lifecycleStatus, edits.achievementStatusId);
  const { icon, color } = goalStatusBadge(phase, palette);
  const choose = (value: string) => {
    const option = GOAL_STATUS_OPTIONS.find((candidate) => candidate.value === value);
    if (option) {
      change({ lifecycleStatus: option.dbValue, achievementStatusId: option.achievementStatusId });
    }
  };
  return (
    <>
      <ConfigurationRow
        label="Phase"
        labelColor={labelColor}
        value={label}
        valueColor={labelColor ?? palette.primaryTextStrong}
        leadingAccessory={<Icon name={icon} size={16} color={labelColor ?? color} />}
        disabled={!isEditable}
        onPress={() => setIsOpen(true)}
        accessibilityLabel={`Phase: ${label}`}
        accessibilityHint="Double tap to change phase"
      />
      <PickerModal
        visible={isOpen}
        title="Phase"
        items={goalStatusMenuOptions(
          shownStatus(saved, saved),
          saved.hasData,
          saved.hasActiveData,
          palette,
          GOAL_STATUS_VALUES,
        )}
        selectedValue={status}
        onSelect={choose}
        onClose={() => setIsOpen(false)}
      />
    </>
  );
}

function ProvidersRow({
  form,
  labelColor,
  providers,
  onRetryProviders,
}: RowProps & Pick<GeneralSettingsProps, 'providers' | 'onRetryProviders'>) {
  const { saved, edits, isEditable, change } = form;
  const [isOpen, setIsOpen] = useState(false);
  const stored = { ids: saved.assignedProviderIds, names: saved.assignedProviderNames };
  const names = resolveAssignedProviders(edits.assignedProviderIds, stored, providers).map(
    ({ name }) => name,
  );
  const open = () => {
    setIsOpen(true);
    if (providers.length === 0) onRetryProviders();
  };
  return (
    <>
      <ConfigurationRow
        label="Assign To"
        labelColor={labelColor}
        value={names.join('\n') || 'Not assigned'}
        valueFlex
        alignTop={names.length > 1}
        disabled={!isEditable}
        onPress={open}
        accessibilityLabel={`Assign to: ${names.join(', ') || 'Not assigned'}`}
        accessibilityHint="Double tap to assign providers"
      />
      <AssignProvidersPicker
        visible={isOpen}
        providers={providers}
        initialSelectedIds={edits.assignedProviderIds}
        onConfirm={(assignedProviderIds) => {
          change({ assignedProviderIds });
          setIsOpen(false);
        }}
        onClose={() => setIsOpen(false)}
      />
    </>
  );
}
