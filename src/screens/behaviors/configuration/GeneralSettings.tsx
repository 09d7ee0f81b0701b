// The phase of an objective, who records data on it, and whether it comes first.
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { spacing } from '../../../ground/theme/themeTokens';
import type { ProviderOption } from '../../../queries/targets/targetProviders';
import { GOAL_STATUS_VALUES } from '../../../shared/targets/goalStatus';
import { PhaseField } from '../../targets/config/form/PhaseField';
import { ProvidersField } from '../../targets/config/form/ProvidersField';
import { ConfigurationRow } from './ConfigurationRow';
import { shownStatus } from './objectiveConfiguration';
import type { ConfigurationForm } from './useConfigurationForm';

interface GeneralSettingsProps {
  readonly form: ConfigurationForm;
  /**
   * The providers on offer. Those already assigned are passed to the field separately, with their
   * names from `saved`, so they don't depend on this list.
   */
  readonly providers: readonly ProviderOption[];
  /**
   * Called when the provider field is opened while it has nothing to offer, which gives a failed
   * read another chance.
   */
  readonly onRetryProviders: () => void;
}

/**
 * The phase is worked out twice with `shownStatus`, from `saved` and from `edits`, so the field
 * knows both the stored phase and the chosen one. It gets `change` itself and may therefore report
 * several parts of the edits at once, while the other two fields each wrap their single value. The
 * priority row has no `onPress`: only its switch reacts, and the paler label shows when that is
 * locked.
 */
export function GeneralSettings({ form, providers, onRetryProviders }: GeneralSettingsProps) {
  const { saved, edits, isEditable, change } = form;
  const palette = usePalette();
  return (
    <GroupedList separatorInset={spacing.md}>
      <PhaseField
        savedStatus={shownStatus(saved, saved)}
        status={shownStatus(edits, saved)}
        phase={edits}
        hasData={saved.hasData}
        hasActiveData={saved.hasActiveData}
        order={GOAL_STATUS_VALUES}
        isEditable={isEditable}
        onChange={change}
      />
      <ProvidersField
        assignedIds={edits.assignedProviderIds}
        stored={{ ids: saved.assignedProviderIds, names: saved.assignedProviderNames }}
        providers={providers}
        isEditable={isEditable}
        onChange={(assignedProviderIds) => change({ assignedProviderIds })}
        onOpenEmpty={onRetryProviders}
      />
      <ConfigurationRow
        label="High Priority"
        labelColor={isEditable ? undefined : palette.textTertiaryStronger}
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
