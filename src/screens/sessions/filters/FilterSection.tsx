// One kind of filter: its title over a card of choices.
import { Fragment, type ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { commonStyles, spacing, typography } from '../../../ground/theme/themeTokens';

/**
 * Generic over the item, so one section serves plain strings as well as objects. The section reads
 * nothing of an item itself and leaves that to keyOf and renderRow.
 */
export interface FilterSectionProps<Item> {
  /** In capitals. */
  readonly title: string;
  readonly items: readonly Item[];
  /**
   * Must differ between the items of one section, since the result is the React key of the row.
   */
  readonly keyOf: (item: Item) => string;
  /**
   * The hairline above a row belongs to the section, so a row need not know its position.
   */
  readonly renderRow: (item: Item) => ReactNode;
}

/**
 * Lines go between rows only: of three items, indexes 1 and 2 get a line above them and index 0
 * gets none, so the card has no line along its top or bottom edge.
 */
export function FilterSection<Item>({ title, items, keyOf, renderRow }: FilterSectionProps<Item>) {
  const palette = usePalette();
  // Stands after usePalette because React needs the same hooks at each render, and a search can
  // empty a section and fill it again. The title goes too, so no heading is left over an empty
  // card.
  if (items.length === 0) return null;
  return (
    <View role="group" accessibilityLabel={title}>
      <Text
        accessibilityRole="header"
        style={[commonStyles.cardSectionHeader, styles.title, { color: palette.textSecondary }]}
      >
        {title}
      </Text>
      <View style={[styles.card, { backgroundColor: palette.surface }]}>
        {items.map((item, index) => (
          <Fragment key={keyOf(item)}>
            {index > 0 ? <View style={[styles.separator, { backgroundColor: palette.separator }]} /> : null}
            {renderRow(item)}
          </Fragment>
        ))}
      </View>
    </View>
  );
}

export interface FilterCheckboxRowProps {
  readonly label: string;
  readonly selected: boolean;
  /**
   * The row keeps no state: its box changes when the parent passes a new value of selected.
   */
  readonly onToggle: () => void;
  readonly iconName?: string;
  /**
   * Colours the circle behind the icon, not the icon, and has no effect without iconName.
   */
  readonly iconColor?: string;
}

export function FilterCheckboxRow({
  label,
  selected,
  onToggle,
  iconName,
  iconColor,
}: FilterCheckboxRowProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="checkbox"
      accessibilityLabel={label}
      accessibilityState={{ checked: selected }}
      onPress={onToggle}
      style={styles.row}
    >
      {iconName ? (
        <View style={[styles.indicator, { backgroundColor: iconColor ?? palette.textTertiary }]}>
          <Icon name={iconName} size={14} color={palette.surface} />
        </View>
      ) : null}
      <Text style={[typography.body, styles.label, { color: palette.text }]}>{label}</Text>
      <View
        style={[
          styles.box,
          { borderColor: selected ? palette.primary : palette.textTertiary },
          selected && { backgroundColor: palette.primary },
        ]}
      >
        {selected ? <Icon name="checkmark" size={14} color={palette.surface} /> : null}
      </View>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  title: { marginTop: spacing.md },
  card: { marginHorizontal: spacing.md, borderRadius: 12, overflow: 'hidden' },
  separator: { height: StyleSheet.hairlineWidth, marginLeft: spacing.md },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
  indicator: { width: 28, height: 28, borderRadius: 14, alignItems: 'center', justifyContent: 'center' },
  label: { flex: 1, minWidth: 0 },
  box: {
    width: 24,
    height: 24,
    borderWidth: 1.5,
    borderRadius: 6,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
