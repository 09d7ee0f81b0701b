// One line of a configuration form: its label, and at the right the value with what belongs to it. With `onPress` the whole
// line is a button.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { fieldRowStyles } from '../../../components/fields/fieldRowStyles';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListChevron } from '../../../components/lists/ListChevron';
import { typography } from '../../../ground/theme/themeTokens';

export interface ConfigurationRowProps {
  readonly label: string;
  readonly value?: string;
  readonly labelColor?: string;
  readonly valueColor?: string;
  /** Lets a long value take most of the row. */
  readonly valueFlex?: boolean;
  /** For a value of several lines. */
  readonly alignTop?: boolean;
  readonly leadingAccessory?: ReactNode;
  /** A switch or a lock. */
  readonly trailingAccessory?: ReactNode;
  readonly onPress?: () => void;
  readonly disabled?: boolean;
  /** By default for a row that can be pressed. */
  readonly showChevron?: boolean;
  readonly accessibilityLabel?: string;
  readonly accessibilityHint?: string;
}

export function ConfigurationRow(props: ConfigurationRowProps) {
  const { label, value = '', onPress, disabled = false, alignTop = false } = props;
  const style = [fieldRowStyles.row, alignTop && styles.alignedTop];
  if (!onPress) {
    return (
      <View style={style}>
        <RowContent {...props} />
      </View>
    );
  }
  return (
    <Touchable
      activeOpacity={0.6}
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel ?? (value ? `${label}, ${value}` : label)}
      accessibilityHint={props.accessibilityHint}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={style}
    >
      <RowContent {...props} />
    </Touchable>
  );
}

function RowContent(props: ConfigurationRowProps) {
  const { value, valueFlex = false, alignTop = false, onPress, disabled = false } = props;
  const { showChevron = Boolean(onPress) && !disabled } = props;
  const palette = usePalette();
  return (
    <>
      <Text style={[fieldRowStyles.label, { color: props.labelColor ?? palette.textSecondary }]}>
        {props.label}
      </Text>
      <View style={[styles.value, valueFlex && styles.wideValue, alignTop && styles.alignedTop]}>
        {props.leadingAccessory}
        {value ? (
          <Text style={[styles.valueText, { color: props.valueColor ?? palette.textSecondary }]}>
            {value}
          </Text>
        ) : null}
        {props.trailingAccessory}
        {showChevron ? <ListChevron /> : null}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  alignedTop: { alignItems: 'flex-start' },
  value: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 6, flexShrink: 1 },
  wideValue: { maxWidth: '70%' },
  valueText: { ...typography.body, flexShrink: 1, textAlign: 'right' },
});
