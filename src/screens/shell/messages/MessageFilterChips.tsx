/*
 * Draws a row of filter chips and reports a press by the key of the chip. It keeps no selection
 * itself: the parent passes `selected` and has to feed the new key back, or the row stays as it
 * was. The type parameter ties chips, selection and callback to one set of keys, so a key that no
 * chip type allows fails to compile.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { spacing, typography, unreadCountFill } from '../../../ground/theme/themeTokens';
import { useMessagesTheme } from './useMessagesTheme';

export interface MessageFilterChip<Key extends string> {
  readonly key: Key;
  readonly label: string;
  /**
   * Left out, it counts as 0, and 0 shows no badge.
   */
  readonly count?: number;
}

export interface MessageFilterChipsProps<Key extends string> {
  readonly chips: readonly MessageFilterChip<Key>[];
  readonly selected: Key;
  /**
   * Also called when the chip that is already selected is pressed.
   */
  readonly onChange: (key: Key) => void;
}

export function MessageFilterChips<Key extends string>(props: MessageFilterChipsProps<Key>) {
  const { palette } = useMessagesTheme();
  return (
    <View style={styles.row}>
      {props.chips.map(({ key, label, count = 0 }) => {
        const isSelected = key === props.selected;
        // Selection swaps the chip to the text colour with surface-coloured words. The badge swaps
        // too, to a surface fill with digits in the text colour, so that it stands out from the
        // chip.
        const [fill, text] = isSelected
          ? [palette.text, palette.surface]
          : [palette.controlFill, palette.textSecondary];
        // The count is part of the spoken label: 5 gives "Unread, 5", and 0 gives just "Unread".
        return (
          <Touchable
            key={key}
            accessibilityRole="button"
            accessibilityLabel={count === 0 ? label : `${label}, ${count}`}
            accessibilityState={{ selected: isSelected }}
            onPress={() => props.onChange(key)}
            style={[styles.chip, { backgroundColor: fill }]}
          >
            <Text style={[typography.footnote, { color: text }]}>{label}</Text>
            {count > 0 ? (
              <View
                style={[styles.count, { backgroundColor: isSelected ? palette.surface : unreadCountFill }]}
              >
                <Text
                  allowFontScaling={false}
                  style={[styles.digits, { color: isSelected ? palette.text : '#FFFFFF' }]}
                >
                  {count}
                </Text>
              </View>
            ) : null}
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * The badge is 18 high with a radius of 9, so a single digit sits in a circle. With padding of 4
 * on each side, digits wider than 10 stretch it into a pill. Font scaling is off for the digits
 * because the height is fixed.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 32,
    paddingHorizontal: 14,
    borderRadius: 16,
  },
  count: {
    minWidth: 18,
    height: 18,
    paddingHorizontal: 4,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
  },
  digits: { fontSize: 11, lineHeight: 14, fontWeight: '700' },
});
