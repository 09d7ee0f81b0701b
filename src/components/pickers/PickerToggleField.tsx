// A form row with a label and a value that opens an inline picker under itself. On the desktop the value can also be
// typed straight into the row.
import { StyleSheet, Text, View } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { fieldRowStyles } from '../fields/fieldRowStyles';
import { TypedPickerRow, type TypedPickerRowProps } from '../fields/TypedPickerRow';
import { Icon } from '../icons/Icon';
import { useIsDesktop } from '../page/layoutHooks';

/**
 * The typing handler is taken out of the inherited props and declared again as optional, because
 * its presence helps decide which row is shown.
 */
export interface PickerToggleFieldProps extends Omit<TypedPickerRowProps, 'onTypedValue'> {
  readonly disabled?: boolean;
  /** Makes the value typeable on the desktop; receives the typed text. */
  readonly onTypedValue?: (text: string) => void;
}

/**
 * The typeable row needs all three: a desktop layout, a handler for the text, and a field that
 * isn't disabled. In any other case the row can only be tapped.
 */
export function PickerToggleField(props: PickerToggleFieldProps) {
  const { onTypedValue, disabled = false } = props;
  const isDesktop = useIsDesktop();
  // The handler is passed again after the spread because this check proves it defined, which the
  // type of props does not show.
  return isDesktop && onTypedValue && !disabled ? (
    <TypedPickerRow {...props} onTypedValue={onTypedValue} />
  ) : (
    <TapRow {...props} />
  );
}

/**
 * Keeps no state of its own: a press only calls onToggle, and the picker appears when the parent
 * passes isExpanded back as true. The children are mounted only while open, so state inside them
 * is lost on closing.
 */
function TapRow(props: PickerToggleFieldProps) {
  const { label, isExpanded, onToggle, theme, disabled = false, children } = props;
  // Colours the chevrons, and the value as well while the field is disabled.
  const color = disabled ? theme.textTertiary : theme.listChevron;
  return (
    <View>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`${label}, ${isExpanded ? 'close' : 'open'} picker`}
        accessibilityHint={props.displayValue}
        accessibilityState={{ disabled, expanded: isExpanded }}
        disabled={disabled}
        onPress={onToggle}
        style={fieldRowStyles.row}
      >
        <Text style={[fieldRowStyles.label, { color: props.labelColor ?? theme.textSecondary }]}>
          {label}
        </Text>
        <View style={styles.value}>
          <Text
            numberOfLines={2}
            style={[styles.valueText, { color: disabled ? color : theme.primaryTextStrong }]}
          >
            {props.displayValue}
          </Text>
          <View>
            <Icon name="chevron-up" size={16} color={color} style={styles.upperChevron} />
            <Icon name="chevron-down" size={16} color={color} />
          </View>
        </View>
      </Touchable>
      {isExpanded ? <View style={fieldRowStyles.picker}>{children}</View> : null}
    </View>
  );
}

/**
 * A long value shrinks and wraps within its two lines instead of widening the row. The negative
 * margin draws the two chevrons together.
 */
const styles = StyleSheet.create({
  value: { flexDirection: 'row', alignItems: 'center', flexShrink: 1, gap: spacing.xs },
  valueText: { ...typography.body, flexShrink: 1, textAlign: 'right' },
  upperChevron: { marginBottom: -6 },
});
