import { useState } from 'react';
import { usePalette } from '../../../../components/hooks/usePalette';
import type { ProviderOption } from '../../../../queries/targets/targetProviders';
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
  const [isOpen, setIsOpen] = useState(false);
  const names = resolveAssignedProviders(assignedIds, stored, providers).map(({ name }) => name);
  const open = () => {
    setIsOpen(true);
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
        visible={isOpen}
        providers={providers}
        initialSelectedIds={assignedIds}
        onConfirm={(providerIds) => {
          onChange(providerIds);
          setIsOpen(false);
        }}
        onClose={() => setIsOpen(false)}
      />
    </>
  );
}
