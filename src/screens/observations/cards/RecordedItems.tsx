// The items recorded in the session: while it runs the newest first, afterwards in their order.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { EntryProps } from './EntryProps';
import { itemLabels, itemNoun } from './measureWords';
import { recordedValue } from './recordedValue';

/**
 * Lists what was recorded, one row with label and value for each item. The items come in with the
 * newest first, which is the order shown live; outside a live session the finished rows are turned
 * round. Without items there is either no list or a single placeholder row.
 */
export function RecordedItems({ view, target, figures }: EntryProps) {
  const { surface } = usePalette();
  const { items } = figures;
  const { disabledReason, isLiveMode, cardMode } = view;
  if (disabledReason === 'session_not_started') return null;
  // With no items, the placeholder is left to the default card mode, and a future session shows
  // nothing.
  if (items.length === 0 && (disabledReason === 'session_future' || cardMode !== 'default')) return null;
  // The labels are worked out from the oldest item on and then turned back to match items by
  // index. For C, B, A they are made for A, B, C; numbered 1, 2, 3 they come back as 3, 2, 1.
  // toReversed copies, so the array in figures keeps its order.
  const labels = itemLabels(target, items.toReversed()).toReversed();
  const rows = items.map((item, index) => (
    <RecordedRow
      key={item.id}
      label={labels[index] ?? ''}
      value={recordedValue(target, item)}
      isBold={target.formOfMeasureDetail === 'dtt_prompting' && item.isCorrect === true}
    />
  ));
  return (
    <View style={[styles.list, { backgroundColor: surface }]}>
      {rows.length === 0 ? (
        <RecordedRow label={`${itemNoun(target)} 1`} value="--" isDimmed={disabledReason !== null} />
      ) : isLiveMode ? (
        rows
      ) : (
        rows.toReversed()
      )}
    </View>
  );
}

interface RecordedRowProps {
  readonly label: string;
  readonly value: string;
  readonly isBold?: boolean;
  readonly isDimmed?: boolean;
}

/**
 * Its props are plain strings and booleans, so memo can skip the rows that didn't change when an
 * item is added.
 */
const RecordedRow = memo(function RecordedRow({ label, value, isBold, isDimmed }: RecordedRowProps) {
  const palette = usePalette();
  // False or undefined when not bold, which a style array ignores.
  const weight = isBold && styles.bold;
  return (
    <View style={[styles.row, { borderBottomColor: palette.separatorLight }]}>
      <Text
        style={[
          typography.subhead,
          weight,
          { color: isDimmed ? palette.textTertiaryStronger : palette.text },
        ]}
      >
        {label}
      </Text>
      <Text style={[typography.subhead, weight, { color: palette.textSecondary }]}>{value}</Text>
    </View>
  );
});

const styles = StyleSheet.create({
  list: { borderRadius: 14, overflow: 'hidden' },
  row: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  bold: { fontWeight: '700' },
});
