// The screen on which entries of a library are ticked: header, search, and the list. Leaving it with new ticks asks first.
import { useNavigation } from '@react-navigation/native';
import type { ReactNode } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { Spinner } from '../../../components/display/Spinner';
import { SearchField } from '../../../components/fields/SearchField';
import type { HeaderAction } from '../../../components/headers/HeaderActionButton';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListNotice } from '../../../components/lists/ListNotice';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { LibraryItemRow } from './LibraryItemRow';
import { areAllSelected, isNewlySelected, type LibraryItem, selectAll, toggleItem } from './libraryItems';
import type { useFilteredLibrary } from './useFilteredLibrary';

interface BulkTexts {
  readonly text: string;
  readonly label: string;
}

export interface LibraryPickerTexts {
  readonly searchPlaceholder: string;
  readonly searchLabel: string;
  readonly selectAll: BulkTexts;
  readonly deselectAll: BulkTexts;
  /**
   * Gets the number of new ticks, and is called only when there is at least one.
   */
  readonly selectedCount: (count: number) => string;
  readonly emptyIcon: string;
  readonly noMatch: string;
  readonly empty: string;
  readonly takenHint?: string;
}

export interface LibraryPickerProps<Item extends LibraryItem> {
  readonly title: string;
  readonly subtitle?: string;
  /**
   * The state belongs to the caller's hook, so the caller's save and this screen work on the same
   * items and the same isSaving.
   */
  readonly library: ReturnType<typeof useFilteredLibrary<Item>>;
  readonly texts: LibraryPickerTexts;
  /** The header's action that takes over the new ticks; its text and state while saving are filled in. */
  readonly save: Pick<HeaderAction, 'text' | 'label' | 'onPress'> | null;
  readonly nameLines?: number;
  readonly loadingTestID?: string;
}

/**
 * Works with two lists: `items` is the whole library, on which the ticks, the count and the bulk
 * action rest, while `filteredItems` only feeds the rows. A tick therefore outlives a search that
 * hides its row.
 */
export function LibraryPicker<Item extends LibraryItem>(props: LibraryPickerProps<Item>): ReactNode {
  const { library, texts, save } = props;
  const { items, filteredItems, isSaving, setItems } = library;
  const navigation = useNavigation();
  const palette = usePalette();
  // With three new ticks of which the search shows one, this is still 3, and all three are at
  // stake when the screen is left.
  const selectedCount = items.filter(isNewlySelected).length;
  const hasChanges = selectedCount > 0;
  useDesktopEditLock(hasChanges);
  // Off during a save, so that a caller that goes back at the end of its save doesn't raise the
  // question. Without new ticks there is nothing to lose, and Cancel leaves at once.
  useLeaveGuard(hasChanges && !isSaving, (proceed) =>
    confirmDiscardChanges('Your changes will be lost.', proceed),
  );
  // One lasting function for all rows, which lets the memoised rows skip a render. The change
  // starts from the current items, so two quick presses don't undo each other.
  const toggle = useEventCallback((id: string) => setItems((current) => toggleItem(current, id)));
  // Null takes the action out of the header, as the goal library does while it loads. Otherwise
  // the text and disabled state come after the spread, so they win over what the caller passed.
  const saveAction = save && {
    ...save,
    text: isSaving ? 'Saving...' : save.text,
    disabled: isSaving || !hasChanges,
  };
  // Loading comes first, then a failed read with its retry, and only then the list. The bulk row
  // acts on the whole library, so it is shown only while no search is in force; otherwise it would
  // tick entries the user can't see. A search of blanks alone counts as none there.
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader
        title={props.title}
        subtitle={props.subtitle}
        leadingAction={{ text: 'Cancel', label: 'Cancel', onPress: navigation.goBack }}
        trailingActions={saveAction ? [saveAction] : []}
      />
      {library.isLoading ? (
        <Spinner testID={props.loadingTestID} size="large" color={palette.primary} style={styles.fill} />
      ) : library.isUnknown ? (
        <ReadFailure onRetry={library.readAgain} />
      ) : (
        <>
          <SearchField
            value={library.search}
            onChangeText={library.setSearch}
            placeholder={texts.searchPlaceholder}
            accessibilityLabel={texts.searchLabel}
            theme={palette}
          />
          {library.debouncedSearch.trim() === '' && items.length > 0 ? (
            <BulkRow items={items} texts={texts} onPress={() => setItems(selectAll)} />
          ) : null}
          {hasChanges ? (
            <Text role="status" style={[styles.count, { color: palette.textSecondary }]}>
              {texts.selectedCount(selectedCount)}
            </Text>
          ) : null}
          <FlatList
            dataSet={EDGE_TO_EDGE}
            data={filteredItems}
            keyExtractor={({ id }) => id}
            keyboardShouldPersistTaps="handled"
            initialNumToRender={20}
            contentContainerStyle={styles.list}
            renderItem={({ item, index }) => (
              <LibraryItemRow
                item={item}
                isFirst={index === 0}
                isLast={index === filteredItems.length - 1}
                nameLines={props.nameLines}
                takenHint={texts.takenHint}
                onToggle={toggle}
              />
            )}
            ListEmptyComponent={
              <ListNotice icon={texts.emptyIcon} text={library.search ? texts.noMatch : texts.empty} />
            }
          />
        </>
      )}
      <SavingOverlay visible={isSaving} theme={palette} />
    </View>
  );
}

interface BulkRowProps {
  /**
   * The whole library: its entries decide both the text and whether the button can be pressed.
   */
  readonly items: readonly LibraryItem[];
  readonly texts: LibraryPickerTexts;
  readonly onPress: () => void;
}

function BulkRow({ items, texts, onPress }: BulkRowProps) {
  const palette = usePalette();
  // When each entry is already taken, no tick could change, so the button is shown but can't be
  // pressed.
  const disabled = !items.some(({ isEnabled }) => isEnabled);
  // One button serves both ways. The press runs the same selectAll under either text, so selectAll
  // and areAllSelected must agree on when everything counts as ticked, or the button would do
  // something other than it says.
  const { text, label } = areAllSelected(items) ? texts.deselectAll : texts.selectAll;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={8}
      onPress={onPress}
      style={styles.bulk}
    >
      <Text
        style={[typography.callout, { color: disabled ? palette.textTertiary : palette.primaryTextStrong }]}
      >
        {text}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  bulk: { alignSelf: 'flex-end', marginHorizontal: spacing.md, marginBottom: spacing.sm },
  count: { ...typography.footnote, paddingHorizontal: spacing.md, paddingBottom: spacing.sm },
  list: { paddingBottom: spacing.lg },
});
