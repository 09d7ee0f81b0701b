/*
 * Shows the name of a target, either as an input or as a plain row. NameField picks between the
 * two by isEditable and hands the other props on. The input keeps no text of its own: each change
 * goes out through onChange and has to come back as value. Its length limit is worked out from the
 * current limit for targets together with the saved name.
 */
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { maxLengthFor, useCharacterLimit } from '../../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';

export interface NameFieldProps {
  readonly value: string;
  /** A longer name than is allowed today may stay. */
  readonly savedName: string;
  readonly onChange: (name: string) => void;
  readonly isEditable?: boolean;
  readonly autoFocus?: boolean;
  readonly onSubmit?: () => void;
}

/** The name of a target: in all its length for who can only read it. */
export function NameField({ isEditable = true, ...props }: NameFieldProps) {
  // Only the input calls hooks. As a component of its own it can be left out here without changing
  // the order of hooks in NameField.
  return isEditable ? (
    <NameInput {...props} />
  ) : (
    <ConfigurationRow label="Target" value={props.value} valueFlex />
  );
}

function NameInput(props: Omit<NameFieldProps, 'isEditable'>) {
  const { value, savedName, onChange } = props;
  const palette = usePalette();
  return (
    <View style={styles.row}>
      <Text style={[typography.body, { color: palette.textSecondary }]}>Target</Text>
      <TextInput
        value={value}
        onChangeText={onChange}
        onSubmitEditing={props.onSubmit}
        autoFocus={props.autoFocus}
        maxLength={maxLengthFor(useCharacterLimit('target'), savedName)}
        placeholder="Enter name"
        placeholderTextColor={palette.textTertiaryStronger}
        returnKeyType="done"
        accessibilityLabel="Target name"
        style={[styles.input, { color: palette.text }]}
      />
    </View>
  );
}

/**
 * The negative right margin of the input cancels its right padding. The text, aligned right,
 * therefore ends at the padding of the row, while the box around it reaches further out.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: 50,
    paddingHorizontal: spacing.md,
  },
  /** The focus is drawn around it, with some room for the text. */
  input: {
    ...typography.body,
    flex: 1,
    minWidth: 0,
    minHeight: 40,
    marginRight: -spacing.sm,
    paddingHorizontal: spacing.sm,
    borderRadius: 8,
    textAlign: 'right',
  },
});
