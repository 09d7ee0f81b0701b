// Stands for a note's document while it loads or paints, in the shape of one.
import { Animated, type DimensionValue, StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { usePulse } from '../../components/hooks/usePulse';
import { spacing, typography } from '../../ground/theme/themeTokens';

/**
 * Draws a steady title above grey bars that pulse together, laid out as a heading, pairs of label
 * and value, and a small table. The widths come from the constants below, so the shape is the same
 * each time. Screen readers get only the title, announced politely; the bars are hidden from them.
 */
export interface NoteDocumentShimmerProps {
  readonly title: string;
  readonly testID: string;
}

/**
 * The label's width is also the row's React key, so the first numbers must differ from each other.
 */
const DETAILS: readonly (readonly [label: DimensionValue, value: DimensionValue])[] = [
  ['24%', '40%'],
  ['30%', '28%'],
  ['20%', '46%'],
  ['28%', '34%'],
  ['22%', '52%'],
  ['26%', '30%'],
];
const TABLE_ROWS = ['header', 'first', 'second', 'third'] as const;
/**
 * Flex shares, 8 in all: the columns get 3/8, 4/8 and 1/8 of the row's width left after the gaps.
 * They serve as keys too, so two equal shares would clash.
 */
const COLUMN_SHARES = [3, 4, 1] as const;

export function NoteDocumentShimmer({ title, testID }: NoteDocumentShimmerProps) {
  const { textSecondary, controlFill, separator } = usePalette();
  // One value fades the whole document, so the bars can't drift apart. The title lies outside the
  // animated view and stays readable.
  const opacity = usePulse();
  const bar = [styles.bar, { backgroundColor: controlFill }];
  return (
    <View testID={testID} style={styles.placeholder}>
      <Text accessibilityLiveRegion="polite" style={[typography.callout, { color: textSecondary }]}>
        {title}
      </Text>
      <Animated.View aria-hidden style={[styles.document, { opacity }]}>
        <View style={[bar, styles.heading, { width: '55%' }]} />
        <View style={[styles.divider, { backgroundColor: separator }]} />
        <View style={[bar, styles.heading, { width: '36%' }]} />
        {DETAILS.map(([label, value]) => (
          <View key={`${label}`} style={styles.row}>
            <View style={[bar, { width: label }]} />
            <View style={[bar, { width: value }]} />
          </View>
        ))}
        <View style={[bar, styles.heading, { width: '42%' }]} />
        {TABLE_ROWS.map((row) => (
          <View key={row} style={styles.row}>
            {COLUMN_SHARES.map((flex) => (
              <View key={flex} style={[bar, { flex }, row === 'header' && styles.tableHeader]} />
            ))}
          </View>
        ))}
      </Animated.View>
    </View>
  );
}

/**
 * Later styles win in the arrays above: `heading` raises a bar from 10 to 16, and `tableHeader` to
 * 14. `overflow` cuts off rows that don't fit in a low box.
 */
const styles = StyleSheet.create({
  placeholder: { flex: 1, gap: spacing.md, padding: spacing.md, overflow: 'hidden' },
  document: { gap: spacing.smd },
  bar: { height: 10, borderRadius: 5 },
  heading: { height: 16 },
  tableHeader: { height: 14 },
  divider: { height: StyleSheet.hairlineWidth },
  row: { flexDirection: 'row', gap: spacing.smd },
});
