import { useState } from 'react';
import { usePalette } from '../../../../components/hooks/usePalette';
import type { ProviderOption } from '../../../../queries/targets/targetProviders';
import { mergeEditedIds } from '../../../../shared/edits/mergeEdit';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { AssignProvidersPicker } from '../pickers/AssignProvidersPicker';
import { resolveAssignedProviders } from '../pickers/resolveAssignedProviders';

export interface ProvidersFieldProps {
  readonly assignedIds: readonly string[];
  /** Names of those that were assigned already, who may have left the care team. */
  readonly stored: { readonly ids: readonly string[]; readonly names: readonly string[] };
  readonly providers: readonly ProviderOption[];
  readonly isEditable: boolean;
  readonly onChange: (providerIds: readonly string[]) => void;
  /** There are no providers to choose from yet. */
  readonly onOpenEmpty: () => void;
}

/** Who may record data on the target. */
export function ProvidersField(props: ProvidersFieldProps) {
  const { assignedIds, stored, providers, isEditable, onChange, onOpenEmpty } = props;
  const palette = usePalette();
  /** Whom the picker began with; null while it is closed. */
  const [openedWith, setOpenedWith] = useState<readonly string[] | null>(null);
  const names = resolveAssignedProviders(assignedIds, stored, providers).map(({ name }) => name);
  const open = () => {
    setOpenedWith(assignedIds);
    if (providers.length === 0) onOpenEmpty();
  };
  return (
    <>
      <ConfigurationRow
        label="Assign To"
        labelColor={isEditable ? undefined : palette.textTertiaryStronger}
        value={names.join('\n') || 'Not assigned'}
        valueFlex
        alignTop={names.length > 1}
        disabled={!isEditable}
        onPress={open}
        accessibilityLabel={`Assign to: ${names.join(', ') || 'Not assigned'}`}
        accessibilityHint="Double tap to assign providers"
      />
      <AssignProvidersPicker
        visible={openedWith !== null}
        providers={providers}
        initialSelectedIds={openedWith ?? assignedIds}
        onConfirm={(providerIds) => {
          // A colleague may have assigned somebody while it was open.
          onChange(mergeEditedIds(openedWith ?? assignedIds, providerIds, assignedIds));
          setOpenedWith(null);
        }}
        onClose={() => setOpenedWith(null)}
      />
    </>
  );
}
