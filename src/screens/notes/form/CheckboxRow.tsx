// A row of a list that is ticked off.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { CheckMark } from '../fields/OptionRow';

export interface CheckboxRowProps {
  readonly label: string;
  readonly checked: boolean;
  /**
   * The row keeps no state: it looks ticked only once the caller passes the new value of checked.
   */
  readonly onToggle: () => void;
  readonly caption?: string;
  /** How deep the row stands under others. */
  readonly depth?: number;
  /** Beside the row, for itself. */
  readonly children?: ReactNode;
}

/**
 * The children stand beside the pressable area and not inside it, so a press on an edit button
 * there does not tick the row.
 */
export function CheckboxRow({ label, checked, onToggle, caption, depth = 0, children }: CheckboxRowProps) {
  const palette = usePalette();
  // An absent or empty caption is filtered out, giving for example "Ann, not selected". The label
  // has to come first, followed by a comma: revealMissingField finds a control by that beginning
  // of its spoken name.
  const spoken = [label, caption, checked ? 'selected' : 'not selected'].filter(Boolean).join(', ');
  return (
    <View style={[styles.row, { paddingLeft: depth * spacing.lg }]}>
      <Touchable
        accessibilityRole="checkbox"
        accessibilityLabel={spoken}
        accessibilityState={{ checked }}
        onPress={onToggle}
        style={styles.checkbox}
      >
        <CheckMark checked={checked} />
        <View style={styles.texts}>
          <Text style={[typography.subhead, { color: palette.text }]}>{label}</Text>
          {caption ? (
            <Text style={[typography.caption1, { color: palette.textSecondary }]}>{caption}</Text>
          ) : null}
        </View>
      </Touchable>
      {children}
    </View>
  );
}

/**
 * The pressable part takes the width that the children leave, and its texts may shrink, so a long
 * label does not push them out.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  checkbox: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 44,
    paddingVertical: 6,
  },
  texts: { flexShrink: 1, minWidth: 0 },
});
