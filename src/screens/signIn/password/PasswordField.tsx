/*
 * Draws a labelled password input with a button that reveals or masks the text. The text belongs
 * to the parent and travels down through `value` and back through `onChangeText`, while the choice
 * to reveal it is kept here. Two fields on one screen are therefore revealed independently.
 */
import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';

export interface PasswordFieldProps {
  readonly label: string;
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  readonly testID: string;
}

/** Masked until the user asks to see what was typed. */
export function PasswordField({ label, value, onChangeText, testID }: PasswordFieldProps) {
  const palette = usePalette();
  // Starts masked whenever the field is mounted, so a field that was removed and drawn again does
  // not come back revealed.
  const [isShown, setIsShown] = useState(false);
  // Capitalising and correcting are off because either could alter a password unnoticed while it
  // is masked. The visible label is repeated as the accessibility label, since the two elements
  // are not otherwise connected.
  return (
    <View style={styles.field}>
      <Text style={[typography.footnote, { color: palette.textSecondary }]}>{label}</Text>
      <View style={[styles.row, { borderColor: palette.border, backgroundColor: palette.surface }]}>
        <TextInput
          testID={testID}
          accessibilityLabel={label}
          value={value}
          onChangeText={onChangeText}
          secureTextEntry={!isShown}
          autoCapitalize="none"
          autoCorrect={false}
          style={[styles.input, { color: palette.text }]}
        />
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={isShown ? 'Hide password' : 'Show password'}
          onPress={() => setIsShown(!isShown)}
          style={styles.eye}
        >
          <Icon
            name={isShown ? 'eye-off-outline' : 'eye-outline'}
            size={20}
            color={palette.textTertiaryStrong}
          />
        </Touchable>
      </View>
    </View>
  );
}

/**
 * `minWidth: 0` lets the input give way to a long text, so the button keeps its full 44 points.
 */
const styles = StyleSheet.create({
  field: { gap: spacing.xs },
  row: { flexDirection: 'row', alignItems: 'center', borderWidth: 1, borderRadius: borderRadius.sm },
  input: { ...typography.body, flex: 1, minWidth: 0, minHeight: 44, paddingHorizontal: spacing.md },
  eye: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
