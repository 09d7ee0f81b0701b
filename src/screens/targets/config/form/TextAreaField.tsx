/*
 * Draws a label with a multiline input below it. The height comes from a hook that is given the
 * current text and the style, and whose result is spread into the input. The text is held by the
 * caller, so value must follow onChange.
 */
import { StyleSheet, Text, View } from 'react-native';
import { CaretTrackedTextInput } from '../../../../components/fields/CaretTrackedTextInput';
import { RING_ROOM } from '../../../../components/fields/fieldRowStyles';
import { useAutoGrowTextArea } from '../../../../components/hooks/useAutoGrowTextArea';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

export interface TextAreaFieldProps {
  readonly label: string;
  readonly value: string;
  readonly onChange: (text: string) => void;
  readonly isEditable?: boolean;
  readonly placeholder?: string;
  readonly autoFocus?: boolean;
}

/** A text of several lines below its label. It grows with what is typed. */
export function TextAreaField(props: TextAreaFieldProps) {
  // The label makes the default placeholder: Required Materials gives "Enter required materials…".
  // It is seen only while the field is editable; an empty field that can only be read shows a
  // dash.
  const { label, value, onChange, isEditable = true, placeholder = `Enter ${label.toLowerCase()}…` } = props;
  const palette = usePalette();
  const color = isEditable ? palette.text : palette.textSecondary;
  // The style goes through the hook and is not set on the input again below, as that would replace
  // whatever the hook returns for it.
  const growing = useAutoGrowTextArea({ value, style: [styles.input, { color }] });
  return (
    <View style={styles.field}>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
      <CaretTrackedTextInput
        {...growing}
        multiline
        editable={isEditable}
        autoFocus={props.autoFocus}
        value={value}
        onChangeText={onChange}
        placeholder={isEditable ? placeholder : '—'}
        placeholderTextColor={palette.textTertiaryStronger}
        textAlignVertical="top"
        accessibilityLabel={label}
      />
    </View>
  );
}

/**
 * In input, minHeight and paddingVertical come after the two spreads, so they win over the same
 * keys in typography.body or RING_ROOM.
 */
const styles = StyleSheet.create({
  field: { gap: spacing.xs, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  label: { ...typography.caption1, fontWeight: '600' },
  input: { ...typography.body, ...RING_ROOM, minHeight: 32, paddingVertical: spacing.xs },
});
