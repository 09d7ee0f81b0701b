// Chooses who may record data on a target. Nothing changes for the caller before "Done".
import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/controls/Touchable';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../components/theme/themeTokens';
import type { ProviderOption } from '../../../queries/targetProviders';
import { idsEqual } from '../../../shared/measures';
import { CheckCircle } from '../../carePlan/CheckCircle';
import { ChoiceSheet } from './ChoiceSheet';

/**
 * Shows the providers as a list of checkboxes in a sheet and keeps a draft of the selection in its
 * own state. Each opening sets the draft to initialSelectedIds, presses on the rows change only
 * the draft, and "Done" hands it to onConfirm. The row "Select all" works on the same draft.
 */
export interface AssignProvidersPickerProps {
  readonly visible: boolean;
  readonly providers: readonly ProviderOption[];
  readonly initialSelectedIds: readonly string[];
  /**
   * Receives a fresh array, so the caller may change it without touching the draft.
   */
  readonly onConfirm: (providerIds: string[]) => void;
  readonly onClose: () => void;
}

export function AssignProvidersPicker(props: AssignProvidersPickerProps) {
  const { visible, providers, onConfirm, onClose } = props;
  const palette = usePalette();
  // useState reads its argument on the first render only. Later openings depend on the effect
  // below to take over the caller's present ids.
  const [selectedIds, setSelectedIds] = useState(props.initialSelectedIds);
  const startAnew = useEventCallback(() => setSelectedIds(props.initialSelectedIds));
  // Runs when visible turns true. A draft that was closed without "Done" is thus gone at the next
  // opening.
  useEffect(() => {
    if (visible) startAnew();
  }, [visible, startAnew]);

  // Ids are compared with idsEqual here and in toggle. Were one of them to use plain equality, a
  // row could appear checked and yet not be cleared by a press.
  const isSelected = (id: string) => selectedIds.some((selected) => idsEqual(selected, id));
  const toggle = (id: string) =>
    setSelectedIds(
      isSelected(id) ? selectedIds.filter((other) => !idsEqual(other, id)) : [...selectedIds, id],
    );
  // True for an empty list too, but "Select all" is shown only when there are providers.
  const hasAll = providers.every(({ id }) => isSelected(id));
  // With three providers and one of them checked, a press checks all three; the next press finds
  // hasAll true and clears the selection.
  const toggleAll = () => setSelectedIds(hasAll ? [] : providers.map(({ id }) => id));
  // The selection is also passed as extraData: FlatList skips rendering while its props are equal,
  // and providers stays the same when a box is checked.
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
            provider={item}
            isChecked={isSelected(item.id)}
            onPress={() => toggle(item.id)}
          />
        )}
      />
    </ChoiceSheet>
  );
}

interface CheckRowProps {
  readonly label: string;
  readonly isChecked: boolean;
  readonly onPress: () => void;
  /** Shows the last name in bold. */
  readonly provider?: ProviderOption;
}

/**
 * Draws both "Select all" and the providers. The name is split, with the last name in bold, only
 * if both parts are there; otherwise the label is shown whole. A screen reader is given the label
 * in either case.
 */
function CheckRow({ label, isChecked, onPress, provider }: CheckRowProps) {
  const palette = usePalette();
  // "Select all" has no provider; the empty object lets both names come out undefined instead of
  // throwing.
  const { firstName, lastName } = provider ?? {};
  return (
    <Touchable
      accessibilityRole="checkbox"
      accessibilityLabel={label}
      accessibilityState={{ checked: isChecked }}
      aria-checked={isChecked}
      onPress={onPress}
      style={[styles.row, { borderBottomColor: palette.separatorLight }]}
    >
      <CheckCircle checked={isChecked} theme={palette} />
      <Text style={[styles.name, { color: palette.text }]}>
        {firstName && lastName ? `${firstName} ` : label}
        {firstName && lastName ? <Text style={styles.lastName}>{lastName}</Text> : null}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 48,
    paddingHorizontal: spacing.md,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  name: { ...typography.body, flex: 1 },
  lastName: { fontWeight: '700' },
  empty: { ...typography.body, padding: spacing.lg, textAlign: 'center' },
});
