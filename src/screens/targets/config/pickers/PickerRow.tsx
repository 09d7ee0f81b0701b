/*
 * Draws one entry of a single-choice list: an optional glyph, the label, and a checkmark when it
 * is the selected one. It keeps no state, as selection and the effect of a press both come from
 * the caller. A disabled entry stays in the list, faded, with its state passed on to screen
 * readers.
 */
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

export interface PickerItem<Value extends string | number> {
  readonly label: string;
  /**
   * PickerModal uses it as the React key, so it must be unique within a list. The number 1 and the
   * string '1' would clash there, as keys are compared as strings.
   */
  readonly value: Value;
  readonly disabled?: boolean;
  /** Glyph before the label. */
  readonly icon?: string;
  /**
   * Has no effect without an icon; left out, the glyph takes the palette's secondary text colour.
   */
  readonly iconColor?: string;
}

interface PickerRowProps {
  /**
   * The row never reads the value, so it needs no type parameter and takes the items of either
   * kind of list.
   */
  readonly item: PickerItem<string | number>;
  readonly isSelected: boolean;
  readonly onPress: () => void;
}

/** An entry of a list from which one is chosen. */
export function PickerRow({ item, isSelected, onPress }: PickerRowProps) {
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
