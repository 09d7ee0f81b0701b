/*
 * Shows a rule as a row of text that is a button when it can be opened and plain text otherwise.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { ListChevron } from '../../../../components/lists/ListChevron';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

interface RuleRowProps {
  readonly title: string;
  /**
   * Missing or empty, it leaves out the second line and also its part of the spoken label, which
   * is then the title without a trailing comma.
   */
  readonly detail?: string;
  /** None for who can only read the rule. */
  readonly onPress?: () => void;
}

/** A rule in words. */
export function RuleRow({ title, detail, onPress }: RuleRowProps) {
  const palette = usePalette();
  // Built once, so that the row looks the same whether or not it can be pressed.
  const texts = (
    <View style={styles.texts}>
      <Text style={[typography.body, { color: palette.text }]}>{title}</Text>
      {detail ? <Text style={[typography.subhead, { color: palette.textSecondary }]}>{detail}</Text> : null}
    </View>
  );
  // Without a handler there is no button role, hint or chevron, so nothing suggests that the rule
  // can be changed.
  if (!onPress) return <View style={styles.row}>{texts}</View>;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={[title, detail].filter(Boolean).join(', ')}
      accessibilityHint="Double tap to change this rule"
      onPress={onPress}
      style={styles.row}
    >
      {texts}
      <ListChevron />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  texts: { flex: 1, minWidth: 0 },
});
