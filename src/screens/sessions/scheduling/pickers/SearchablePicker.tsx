// The list from which a learner or a location is chosen.
import { memo, type ReactElement } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { usePalette } from '../../../../components/hooks/usePalette';
import { ListChevron } from '../../../../components/lists/ListChevron';
import { ModalHeader } from '../../../../components/modals/ModalHeader';
import { commonStyles, spacing, typography } from '../../../../ground/theme/themeTokens';
import { PickerFrame, type PickerListProps } from './PickerFrame';
import { detailLines, displayName, type PickerItem, searchText } from './pickerItems';

export interface SearchablePickerProps<Item extends PickerItem> extends PickerListProps<Item> {
  readonly title: string;
  /**
   * Not enough alone: the search field also needs at least one item in the list.
   */
  readonly searchable?: boolean;
  readonly searchPlaceholder?: string;
  /** For lists in which an id stands more than once. */
  readonly keyOf?: (item: Item) => string;
}

export function SearchablePicker<Item extends PickerItem>(props: SearchablePickerProps<Item>) {
  const { title, searchable = false, items, emptyTitle = 'No items available', onSelect, onClose } = props;
  // A title of "Location" gives "Search location". A caller's searchPlaceholder replaces only the
  // visible hint; the spoken label is still built from the title.
  const searchLabel = `Search ${title.toLowerCase()}`;
  const search = {
    placeholder: props.searchPlaceholder ?? searchLabel,
    accessibilityLabel: searchLabel,
    textOf: searchText,
  };
  // Reports the item before closing, so the owner has the choice by the time the picker goes away.
  // PickerRow is memoized and takes this function as a prop, so a new function on each render
  // would make the rows render again.
  const choose = useEventCallback((item: Item) => {
    onSelect(item);
    onClose();
  });
  // The spread has to come first: the props after it replace the caller's, which is how the
  // defaults for emptyTitle and keyOf win over an undefined that was passed in.
  return (
    <PickerFrame
      {...props}
      emptyTitle={emptyTitle}
      header={<ModalHeader title={title} onClose={onClose} />}
      search={searchable && items.length > 0 ? search : null}
      keyOf={props.keyOf ?? idOf}
      renderItem={(item, previous) => (
        <>
          {item.groupLabel && item.groupLabel !== previous?.groupLabel ? (
            <GroupHeader label={item.groupLabel} />
          ) : null}
          <PickerRow item={item} onChoose={choose} />
        </>
      )}
    />
  );
}

const idOf = ({ id }: PickerItem) => id;

/**
 * Drawn above an item whose groupLabel differs from that of the item before it. Labels Offices,
 * Offices, Mia Stone give two headers; a group split into two runs would get its header twice, and
 * an item without a label gets none.
 */
function GroupHeader({ label }: { readonly label: string }) {
  const palette = usePalette();
  return (
    <Text accessibilityRole="header" style={[styles.group, { color: palette.textSecondary }]}>
      {label}
    </Text>
  );
}

interface PickerRowProps<Item> {
  readonly item: Item;
  readonly onChoose: (item: Item) => void;
}

/**
 * The props are compared shallowly, so a row renders again when its item is a new object. The cast
 * at the end gives back the Item type parameter, which memo drops.
 */
const PickerRow = memo(function PickerRow<Item extends PickerItem>({ item, onChoose }: PickerRowProps<Item>) {
  const palette = usePalette();
  const name = displayName(item);
  // The same lines are shown under the name and spoken after it, followed by the group, as in
  // "Clinic, 1 Elm Street, Boston, MA, Offices".
  const details = detailLines(item);
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={[name, ...details, item.groupLabel].filter(Boolean).join(', ')}
      accessibilityHint="Double tap to select this location"
      onPress={() => onChoose(item)}
      style={[styles.row, { backgroundColor: palette.surface, borderBottomColor: palette.separator }]}
    >
      <View style={styles.texts}>
        <Text style={[styles.name, { color: palette.text }]}>{name}</Text>
        {details.map((line) => (
          <Text key={line} style={[typography.caption1, { color: palette.textSecondary }]}>
            {line}
          </Text>
        ))}
      </View>
      <ListChevron />
    </Touchable>
  );
}) as <Item extends PickerItem>(props: PickerRowProps<Item>) => ReactElement;

/**
 * The undefined colour overrides any that the shared header style brings, and GroupHeader then
 * adds the palette's. In the row, minWidth 0 lets long texts shrink instead of pushing the chevron
 * out.
 */
const styles = StyleSheet.create({
  group: { ...commonStyles.sectionHeader, color: undefined, textTransform: 'none', paddingTop: spacing.md },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 52,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { ...typography.body, fontWeight: '700' },
});
