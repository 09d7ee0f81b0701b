/*
 * Lists the observations of a behaviour under a header that counts finished and unfinished ones
 * apart, and ends with a row that opens their report. The observations are drawn in the order they
 * arrive, one AbcReviewObservationRow each, keyed by observation id. Opening the report is left to
 * the caller through onOpenReport.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../../components/lists/GroupedList';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { AbcHistoryEntry } from '../../../../services/behaviors/abcObservations';
import { AbcReviewObservationRow } from './AbcReviewObservationRow';

export interface ReviewedObservationsProps {
  readonly observations: readonly AbcHistoryEntry[];
  readonly onOpenReport: () => void;
}

/** Every observation of the reviewed behaviour, and the way to their report. */
export function ReviewedObservations({ observations, onOpenReport }: ReviewedObservationsProps) {
  const palette = usePalette();
  const finishedCount = observations.filter(({ finished }) => finished).length;
  const unfinishedCount = observations.length - finishedCount;
  // Empty when everything is finished, so that the header can leave the part out.
  const unfinished = unfinishedCount > 0 ? `${unfinishedCount} unfinished` : '';
  const secondary = { color: palette.textTertiaryStronger };
  // The filter removes only the empty string, because filter(Boolean) would also drop a count of
  // 0. With 3 finished and 2 unfinished the header shows "3 · 2 unfinished" and is spoken as
  // "Observations: 3, 2 unfinished"; with none finished it still starts with 0. The row to the
  // report stays even when the list is empty.
  return (
    <GroupedList separatorInset={spacing.md} style={styles.list}>
      <View
        accessible
        accessibilityRole="header"
        accessibilityLabel={`Observations: ${[finishedCount, unfinished].filter((part) => part !== '').join(', ')}`}
        testID="abc-review-observations-header"
        style={styles.header}
      >
        <Text style={[typography.headline, { color: palette.text }]}>Observations</Text>
        <Text style={[typography.subhead, secondary]}>
          {[finishedCount, unfinished].filter((part) => part !== '').join(' · ')}
        </Text>
      </View>
      {observations.length === 0 ? (
        <Text testID="abc-review-empty" style={[styles.empty, secondary]}>
          No observations recorded.
        </Text>
      ) : (
        observations.map((observation) => (
          <AbcReviewObservationRow key={observation.observationId} observation={observation} />
        ))
      )}
      <ThemedListRow
        label="View observations & comments"
        accessibilityHint="Opens the observations recorded for this behavior and their comments"
        testID="abc-review-open-report"
        onPress={onOpenReport}
      />
    </GroupedList>
  );
}

const styles = StyleSheet.create({
  list: { marginVertical: 0 },
  header: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  empty: { ...typography.subhead, padding: spacing.md },
});
