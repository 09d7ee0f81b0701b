/*
 * Draws a pressable row with a check circle, a label or a person's name, and an optional second
 * line. It keeps no state: a press only calls onPress, and the mark moves once the caller passes a
 * new isChecked. Screen readers get the label even where the person's name is drawn, so the label
 * has to make sense by itself.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { CheckCircle } from '../../../carePlan/CheckCircle';

export interface CheckRowProps {
  readonly label: string;
  /**
   * Null, undefined and an empty string all leave the second line out.
   */
  readonly detail?: string | null;
  readonly isChecked: boolean;
  readonly onPress: () => void;
  /** Shown in place of the label, the last name in bold. */
  readonly person?: { readonly firstName: string | null; readonly lastName: string | null };
  /** The choice is made and stays. */
  readonly disabled?: boolean;
}

/** A row of a list in which several entries can be chosen. */
export function CheckRow({ label, detail, isChecked, onPress, person, disabled = false }: CheckRowProps) {
  const palette = usePalette();
  // Without a person both names are undefined. The split into plain and bold text needs both of
  // them; a person with only a first name is shown by the label, so no half name appears.
  const { firstName, lastName } = person ?? {};
  return (
    <Touchable
      accessibilityRole="checkbox"
      accessibilityLabel={label}
      accessibilityState={{ checked: isChecked, disabled }}
      disabled={disabled}
      aria-checked={isChecked}
      onPress={onPress}
      style={[styles.row, { borderBottomColor: palette.separatorLight }]}
    >
      <CheckCircle checked={isChecked} disabled={disabled} theme={palette} />
      <View style={styles.texts}>
        <Text style={[typography.body, { color: palette.text }]}>
          {firstName && lastName ? `${firstName} ` : label}
          {firstName && lastName ? <Text style={styles.lastName}>{lastName}</Text> : null}
        </Text>
        {detail ? (
          <Text style={[typography.caption1, { color: palette.textSecondary }]}>{detail}</Text>
        ) : null}
      </View>
    </Touchable>
  );
}

/**
 * The zero minWidth on the texts lets the column shrink below the width of its content, so a long
 * name wraps inside the row.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 48,
    paddingHorizontal: spacing.md,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  texts: { flex: 1, minWidth: 0 },
  lastName: { fontWeight: '700' },
});
