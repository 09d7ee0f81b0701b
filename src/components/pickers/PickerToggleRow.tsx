/*
 * Draws a value with a pair of chevrons as one button that opens and closes a picker. Whether the
 * picker is open is the parent's to keep: it passes the state in, and a press only asks for a
 * change. The picker itself is not drawn here.
 */
import { type StyleProp, StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { Icon } from '../icons/Icon';

export interface PickerToggleRowProps {
  /**
   * Also begins the spoken label when toggleA11yLabel is missing, as in "7:05, open picker".
   */
  readonly valueLabel: string;
  readonly color: string;
  readonly expanded: boolean;
  readonly onToggleExpand: () => void;
  readonly toggleA11yLabel?: string;
  /** Whose value it is, where the label tells only the value. */
  readonly toggleA11yHint?: string;
  /**
   * Applied after the text style and color, so it can override both.
   */
  readonly valueTextStyle?: StyleProp<TextStyle>;
  readonly style?: StyleProp<ViewStyle>;
}

/** A value that opens the picker below it. */
export function PickerToggleRow(props: PickerToggleRowProps) {
  const { valueLabel, color, expanded, onToggleExpand } = props;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={props.toggleA11yLabel ?? `${valueLabel}, ${expanded ? 'close' : 'open'} picker`}
      accessibilityHint={props.toggleA11yHint}
      accessibilityState={{ expanded }}
      hitSlop={12}
      onPress={onToggleExpand}
      style={[styles.row, props.style]}
    >
      <Text style={[typography.body, { color }, props.valueTextStyle]}>{valueLabel}</Text>
      <View>
        <Icon name="chevron-up" size={12} color={color} style={styles.upperChevron} />
        <Icon name="chevron-down" size={12} color={color} />
      </View>
    </Touchable>
  );
}

/**
 * The minimum size keeps a short value easy to hit.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs, minWidth: 44, minHeight: 44 },
  upperChevron: { marginBottom: -3 },
});
