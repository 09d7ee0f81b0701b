// A recorded item that is being corrected: its number, its value, and below them the picker of the value.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { PickerToggleRow } from '../../../components/pickers/PickerToggleRow';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { ObservationComponent } from '../../../services/observations/scores';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { RemoveCircleButton } from '../RemoveCircleButton';
import { useRowGroup } from './EditRowGroup';
import { RemovableRow } from './RemovableRow';

/**
 * Both kinds of row take these props. The item's id is what matters: it opens the picker, closes
 * the swipe group's picker and names the component to remove.
 */
export interface ItemRowProps {
  readonly item: ObservationComponent;
  /** "Trial 3". */
  readonly label: string;
}

/**
 * For values whose control fits beside the label. It passes no `below`, so nothing opens under it.
 * The label goes in twice, once as the styled text and once as the plain string for spoken names.
 */
export function EditedItemRow({ item, label, children }: ItemRowProps & { readonly children: ReactNode }) {
  const { text } = usePalette();
  return (
    <FixedRow item={item} label={<Text style={[styles.label, { color: text }]}>{label}</Text>} name={label}>
      {children}
    </FixedRow>
  );
}

export interface PickedItemRowProps extends ItemRowProps {
  readonly value: string;
  readonly toggleLabel?: string;
  /** The picker. */
  readonly children: ReactNode;
}

/** Its picker opens below it, also by a press on the label. */
export function PickedItemRow({ item, label, value, toggleLabel, children }: PickedItemRowProps) {
  const palette = usePalette();
  // Which picker is open is kept in the group and not in the row. The group holds one id, so
  // opening item B's picker closes item A's, and RemovableRow can collapse the picker through the
  // same group.
  const group = useRowGroup();
  const isExpanded = group.expandedId === item.id;
  const toggle = () => group.toggle(item.id);
  const pressableLabel = (
    // The button beside it does the same for the keyboard.
    <Touchable tabIndex={-1} onPress={toggle} style={styles.pressable}>
      <Text style={[typography.subhead, { color: palette.text }]}>{label}</Text>
    </Touchable>
  );
  // While the row is collapsed `below` is null, so the picker is not mounted and starts afresh
  // each time it opens.
  return (
    <FixedRow
      item={item}
      label={pressableLabel}
      name={label}
      below={isExpanded ? <View style={styles.picker}>{children}</View> : null}
    >
      <PickerToggleRow
        valueLabel={value}
        color={palette.primaryTextStrong}
        expanded={isExpanded}
        onToggleExpand={toggle}
        toggleA11yLabel={toggleLabel}
      />
    </FixedRow>
  );
}

interface FixedRowProps {
  readonly item: ObservationComponent;
  readonly label: ReactNode;
  /**
   * Plain text for the spoken labels, since `label` may be an element.
   */
  readonly name: string;
  /**
   * Stands outside the horizontal line but inside the swiped content, so it moves with the row.
   */
  readonly below?: ReactNode;
  readonly children: ReactNode;
}

/**
 * Both exported rows end here. The minus button calls only `askDelete`, which uncovers the Delete
 * button; the component is removed when that one is pressed. The store is read at that moment, so
 * the row does not subscribe to it.
 */
function FixedRow({ item, label, name, below, children }: FixedRowProps) {
  const palette = usePalette();
  return (
    <RemovableRow
      id={item.id}
      name={name}
      onDelete={() => useDataCollectionStore.getState().removeEditComponent(item.id)}
    >
      {(askDelete) => (
        <View style={{ backgroundColor: palette.surface }}>
          <View style={styles.row}>
            <RemoveCircleButton accessibilityLabel={`Remove ${name}`} onPress={askDelete} />
            {label}
            {children}
          </View>
          {below}
        </View>
      )}
    </RemovableRow>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 52,
    paddingHorizontal: spacing.smd,
  },
  label: { ...typography.subhead, flex: 1 },
  pressable: { flex: 1, minHeight: 44, justifyContent: 'center' },
  picker: { alignItems: 'center', paddingBottom: spacing.smd },
});
