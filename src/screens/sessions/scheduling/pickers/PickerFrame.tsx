// What the pickers have in common: header, search, notification, and the list or what stands in its place. The caller
// loads the items; the frame only filters them.
import { type ReactElement, type ReactNode, useEffect, useMemo, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { SearchField } from '../../../../components/fields/SearchField';
import { usePalette } from '../../../../components/hooks/usePalette';
import { WarningInfoIcon } from '../../../../components/icons/WarningInfoIcon';
import { LONG_LIST_WINDOW } from '../../../../components/lists/longList';
import { PickerSheet } from '../../../../components/modals/PickerSheet';
import { RECORDING_PAGE } from '../../../../components/page/restingHand';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { isNamedLike } from '../../../../shared/text/personNames';
import { PickerListStatus, type PickerListStatusProps } from './PickerListStatus';
import { PickerMessage } from './PickerMessage';

export interface PickerListProps<Item> extends Omit<PickerListStatusProps, 'emptyTitle'> {
  readonly visible: boolean;
  readonly items: readonly Item[];
  /**
   * Optional here but required by the frame, so a picker has to supply a title when its caller
   * gives none.
   */
  readonly emptyTitle?: string;
  /** What a choice will undo. */
  readonly notification?: string;
  readonly onSelect: (item: Item) => void;
  readonly onClose: () => void;
}

export interface PickerSearch<Item> {
  readonly placeholder: string;
  readonly accessibilityLabel: string;
  readonly maxFontSizeMultiplier?: number;
  /**
   * The text that the query is compared with, which need not be all that the row shows.
   */
  readonly textOf: (item: Item) => string;
}

interface PickerFrameProps<Item> extends Omit<PickerListProps<Item>, 'onSelect' | 'emptyTitle'> {
  readonly emptyTitle: string;
  readonly header: ReactNode;
  /**
   * Null leaves out the search field, and without its textOf the items are not filtered.
   */
  readonly search: PickerSearch<Item> | null;
  readonly keyOf: (item: Item) => string;
  /**
   * The previous item is the one above in the filtered list, undefined for the first row. A row
   * that depends on its neighbour thus stays right while a search hides others.
   */
  readonly renderItem: (item: Item, previous: Item | undefined) => ReactElement;
}

/**
 * Below the header exactly one of three things stands: the status when there are no items, "No
 * matches" when the search leaves none of them, or else the list. With 40 items and a query that
 * fits none, it is the second.
 */
export function PickerFrame<Item>(props: PickerFrameProps<Item>) {
  const { visible, items, search, notification, onClose, renderItem } = props;
  const palette = usePalette();
  const [query, setQuery] = useState('');
  // Cleared on opening and not on closing, so each opening starts with the full list and the rows
  // don't change while the sheet goes away.
  useEffect(() => {
    if (visible) setQuery('');
  }, [visible]);
  // Taken out of search so that the memo depends on the function alone: a search object made anew
  // in each render doesn't filter again as long as textOf is the same.
  const textOf = search?.textOf;
  const shown = useMemo(() => filterItems(items, query, textOf), [items, query, textOf]);
  return (
    <PickerSheet visible={visible} onRequestClose={onClose}>
      <SafeAreaView style={[styles.fill, { backgroundColor: palette.background }]}>
        {props.header}
        {search ? (
          <SearchField
            value={query}
            onChangeText={setQuery}
            placeholder={search.placeholder}
            accessibilityLabel={search.accessibilityLabel}
            maxFontSizeMultiplier={search.maxFontSizeMultiplier}
            theme={palette}
          />
        ) : null}
        {notification ? (
          <View style={styles.notification}>
            <WarningInfoIcon />
            <Text style={[styles.notificationText, { color: palette.textSecondary }]}>{notification}</Text>
          </View>
        ) : null}
        {items.length === 0 ? <PickerListStatus {...props} /> : null}
        {items.length > 0 && shown.length === 0 ? (
          <PickerMessage icon="search" title="No matches" body="Try a different search." />
        ) : null}
        {shown.length > 0 ? (
          // It may come up where somebody still presses the list before it.
          <View dataSet={RECORDING_PAGE} style={styles.fill}>
            <FlatList
              windowSize={LONG_LIST_WINDOW}
              data={shown}
              keyExtractor={props.keyOf}
              keyboardShouldPersistTaps="handled"
              renderItem={({ item, index }) => renderItem(item, shown[index - 1])}
            />
          </View>
        ) : null}
      </SafeAreaView>
    </PickerSheet>
  );
}

function filterItems<Item>(items: readonly Item[], query: string, textOf?: (item: Item) => string) {
  // Spaces around the query don't count: " ann " searches for "ann", and a query of spaces alone
  // is no search.
  const wanted = query.trim();
  // With nothing to search for, the caller's own array comes back and not a copy, so the list's
  // data keeps its identity.
  return wanted && textOf ? items.filter((item) => isNamedLike([textOf(item)], wanted)) : items;
}

/**
 * The list's wrapper needs the fill as much as the page does: it bounds the height in which the
 * list scrolls. The flex of the notification's text makes it wrap beside the icon instead of
 * running past the edge.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  notification: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: spacing.xs,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  notificationText: { ...typography.footnote, flex: 1 },
});
