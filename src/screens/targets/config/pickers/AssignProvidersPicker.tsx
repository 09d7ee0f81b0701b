// Chooses who may record data on a target. Nothing changes for the caller before "Done".
import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, Text } from 'react-native';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { ProviderOption } from '../../../../queries/targets/targetProviders';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { CheckRow } from './CheckRow';
import { ChoiceSheet } from './ChoiceSheet';

/**
 * The caller owns visibility and the stored assignment; this component owns only the selection
 * being edited.
 */
export interface AssignProvidersPickerProps {
  readonly visible: boolean;
  readonly providers: readonly ProviderOption[];
  /**
   * Copied into state at mount and again when the sheet becomes visible. It may hold ids that have
   * no entry in providers.
   */
  readonly initialSelectedIds: readonly string[];
  /**
   * Gets a new array with the checked ids, along with selected ids that have no row.
   */
  readonly onConfirm: (providerIds: string[]) => void;
  readonly onClose: () => void;
}

export function AssignProvidersPicker(props: AssignProvidersPickerProps) {
  const { visible, providers, onConfirm, onClose } = props;
  const palette = usePalette();
  const [selectedIds, setSelectedIds] = useState(props.initialSelectedIds);
  const startAnew = useEventCallback(() => setSelectedIds(props.initialSelectedIds));
  // The state outlives a hidden sheet as long as the component stays mounted, so toggles from a
  // cancelled round would still be there at the next opening without this reset.
  useEffect(() => {
    if (visible) startAnew();
  }, [visible, startAnew]);

  // Selecting, deselecting and the split into listed and unlisted ids all compare through
  // idsEqual. With a different comparison in one of them, a row could look checked and yet not be
  // cleared by a press.
  const isSelected = (id: string) => selectedIds.some((selected) => idsEqual(selected, id));
  const toggle = (id: string) =>
    setSelectedIds(
      isSelected(id) ? selectedIds.filter((other) => !idsEqual(other, id)) : [...selectedIds, id],
    );
  // Also true for an empty list, but then the "Select all" row isn't drawn.
  const hasAll = providers.every(({ id }) => isSelected(id));
  // With a and x selected and rows for a and b, the first press gives x, a, b, and the second
  // gives x alone.
  const toggleAll = () => {
    const listedIds = providers.map(({ id }) => id);
    // Whoever isn't listed, as the device doesn't have the contact, stays assigned.
    const unlistedIds = selectedIds.filter((id) => !listedIds.some((listed) => idsEqual(listed, id)));
    setSelectedIds(hasAll ? unlistedIds : [...unlistedIds, ...listedIds]);
  };
  // The rows read the selection through isSelected and not from data, so extraData is what makes
  // the FlatList draw them again after a toggle. "Done" only calls onConfirm; hiding the sheet is
  // up to the caller.
  return (
    <ChoiceSheet
      visible={visible}
      title="Assign To"
      onClose={onClose}
      action={{ label: 'Done', onPress: () => onConfirm([...selectedIds]) }}
    >
      <FlatList
        data={providers}
        extraData={selectedIds}
        keyExtractor={({ id }) => id}
        ListHeaderComponent={
          providers.length > 0 ? <CheckRow label="Select all" isChecked={hasAll} onPress={toggleAll} /> : null
        }
        ListEmptyComponent={
          <Text style={[styles.empty, { color: palette.textSecondary }]}>No providers available</Text>
        }
        renderItem={({ item }) => (
          <CheckRow
            label={item.fullName}
            person={item}
            isChecked={isSelected(item.id)}
            onPress={() => toggle(item.id)}
          />
        )}
      />
    </ChoiceSheet>
  );
}

const styles = StyleSheet.create({
  empty: { ...typography.body, padding: spacing.lg, textAlign: 'center' },
});
