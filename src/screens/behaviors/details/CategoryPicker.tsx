/*
 * Shows the behaviour categories in a sheet and lets the user pick one. The sheet keeps no state:
 * visibility, list and current choice come from the parent, and a tap goes back to it through two
 * callbacks, first the choice and then the request to close. Closing by the header or by the sheet
 * itself reports no choice.
 */
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { ModalHeader } from '../../../components/modals/ModalHeader';
import { PickerSheet } from '../../../components/modals/PickerSheet';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { BehaviorCategory } from '../../../services/behaviors/behaviorLibrary';

interface CategoryPickerProps {
  readonly visible: boolean;
  readonly categories: readonly BehaviorCategory[];
  /**
   * Undefined when nothing is chosen yet; then no row has a checkmark.
   */
  readonly chosenId: string | undefined;
  readonly onChoose: (category: BehaviorCategory) => void;
  readonly onClose: () => void;
}

export function CategoryPicker({ visible, categories, chosenId, onChoose, onClose }: CategoryPickerProps) {
  const palette = usePalette();
  // A tap on the row that is already chosen reports it again and closes; it does not clear the
  // choice.
  const choose = (category: BehaviorCategory) => {
    onChoose(category);
    onClose();
  };
  // The chosen id is also given to the list as extraData, because a new choice leaves the data
  // array as it was and the list would have no other sign in its data that the checkmark has
  // moved.
  return (
    <PickerSheet visible={visible} onRequestClose={onClose}>
      <View style={[styles.sheet, { backgroundColor: palette.surface }]}>
        <ModalHeader title="Select Category" onClose={onClose} />
        <FlatList
          data={categories}
          extraData={chosenId}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => (
            <Touchable
              accessibilityRole="button"
              accessibilityLabel={item.name}
              accessibilityState={{ selected: item.id === chosenId }}
              onPress={() => choose(item)}
              style={[styles.row, { borderBottomColor: palette.separator }]}
            >
              <Text style={[styles.name, { color: palette.text }]}>{item.name}</Text>
              {item.id === chosenId ? <Icon name="checkmark" size={20} color={palette.primary} /> : null}
            </Touchable>
          )}
        />
      </View>
    </PickerSheet>
  );
}

const styles = StyleSheet.create({
  sheet: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.lg,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  name: { ...typography.body, flex: 1, minWidth: 0 },
});
