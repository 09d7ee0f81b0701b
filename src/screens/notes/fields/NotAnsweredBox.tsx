// Stands in the narrative sheet for a section that has nothing to show yet.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { BoxHeading } from '../review/BoxHeading';

/**
 * Null leaves the heading out, while an empty string still draws one. Both give the same testID,
 * 'not-answered-'.
 */
export function NotAnsweredBox({ title }: { readonly title: string | null }) {
  const palette = usePalette();
  const colors = { borderColor: palette.border, backgroundColor: palette.surfaceSecondary };
  // The empty box is hidden from screen readers because it holds nothing to read; the note beneath
  // it carries the message.
  return (
    <View testID={`not-answered-${title ?? ''}`}>
      {title === null ? null : <BoxHeading title={title} />}
      <View testID="not-answered-box" aria-hidden style={[styles.box, colors]} />
      <View style={styles.note}>
        <Icon name="alert-circle-outline" size={16} color={palette.warning} />
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>Not answered yet</Text>
      </View>
    </View>
  );
}

/**
 * The box has the minimum height and border width of the note inputs, so it takes up the place of
 * an empty one.
 */
const styles = StyleSheet.create({
  box: { minHeight: 44, borderWidth: 1, borderRadius: borderRadius.sm },
  note: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs, marginTop: spacing.xs },
});
