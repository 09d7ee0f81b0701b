// A list from which one entry is chosen; entries that are out of reach are shown and do nothing.
import { ScrollView, StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/controls/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../components/theme/themeTokens';
import { ChoiceSheet } from './ChoiceSheet';

/**
 * Shows the items in a sheet, marks the one whose value equals selectedValue, and on a press
 * reports the value and asks to be closed. It holds no state: the caller owns both the selection
 * and visible, and has to change them for the sheet to follow.
 */
export interface PickerModalItem<Value extends string | number> {
  readonly label: string;
  readonly value: Value;
  readonly disabled?: boolean;
  /** Glyph before the label. */
  readonly icon?: string;
  /**
   * Has an effect only together with icon; without it the glyph takes the secondary text colour.
   */
  readonly iconColor?: string;
}

export interface PickerModalProps<Value extends string | number> {
  readonly visible: boolean;
  readonly title: string;
  readonly items: readonly PickerModalItem<Value>[];
  /**
   * Null or left out, no row is marked, since no item can have such a value.
   */
  readonly selectedValue?: Value | null;
  readonly onSelect: (value: Value) => void;
  readonly onClose: () => void;
}

/**
 * Value follows from the items, so a caller with a union of strings gets that union back in
 * onSelect. The value is also the React key of its row and must therefore be unique within items.
 */
export function PickerModal<Value extends string | number>(props: PickerModalProps<Value>) {
  const { visible, title, items, selectedValue, onSelect, onClose } = props;
  return (
    <ChoiceSheet visible={visible} title={title} onClose={onClose}>
      <ScrollView>
        {items.map((item) => (
          <PickerRow
            key={item.value}
            item={item}
            isSelected={item.value === selectedValue}
            onPress={() => {
              // The value is reported before the sheet is asked to close. Pressing the row that is
              // already selected does both as well, so onSelect may bring the present value again.
              onSelect(item.value);
              onClose();
            }}
          />
        ))}
      </ScrollView>
    </ChoiceSheet>
  );
}

/**
 * Takes the wider value type because the row never reads the value; the typed one stays in the
 * onPress that PickerModal passes in.
 */
interface PickerRowProps {
  readonly item: PickerModalItem<string | number>;
  readonly isSelected: boolean;
  readonly onPress: () => void;
}

function PickerRow({ item, isSelected, onPress }: PickerRowProps) {
  // An item without the flag counts as enabled. A disabled one is dimmed and takes no press, but
  // still gets its checkmark if it is the selected one.
  const { label, disabled = false, icon, iconColor } = item;
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled, selected: isSelected }}
      disabled={disabled}
      onPress={onPress}
      style={[styles.row, { borderBottomColor: palette.separatorLight }, disabled && styles.disabled]}
    >
      {icon ? <Icon name={icon} size={18} color={iconColor ?? palette.textSecondary} /> : null}
      <Text style={[styles.label, { color: palette.text }]}>{label}</Text>
      {isSelected ? <Icon name="checkmark" size={20} color={palette.primary} /> : null}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 48,
    paddingHorizontal: spacing.md,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  disabled: { opacity: 0.4 },
  label: { ...typography.body, flex: 1 },
});
