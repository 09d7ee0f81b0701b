/*
 * Draws one ABC observation as a row that assistive technology reads as a single item. A finished
 * observation shows when it took place, who recorded it, its selections as chips, their details
 * and its comment; an unfinished one shows an "Unfinished" chip in place of its content. The
 * visible and the spoken wording both come from reviewTexts. The row is memoised, so a parent that
 * renders again with the same observation object doesn't redraw it.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';
import type { AbcHistoryEntry } from '../../../../services/behaviors/abcObservations';
import { detailLines, observedAtText, selectionChips, spokenObservation } from './reviewTexts';

export interface AbcReviewObservationRowProps {
  readonly observation: AbcHistoryEntry;
}

/** One observation of a reviewed behaviour; of an unfinished one, only that it is there. */
export const AbcReviewObservationRow = memo(({ observation }: AbcReviewObservationRowProps) => {
  const { observationId, performerName, finished } = observation;
  const palette = usePalette();
  const text = { color: palette.text };
  const secondary = { color: palette.textTertiaryStronger };
  // False for an unfinished observation and '' for a comment of spaces only; either way the
  // comment block below is left out, heading included.
  const comment = finished && observation.comment?.trim();
  // The label replaces the texts inside, so whatever is added to the row is heard only if
  // spokenObservation says it too. Chips and detail lines are keyed by index, which stays unique
  // when two selections read the same.
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={spokenObservation(observation)}
      testID={`abc-review-observation-${observationId}`}
      style={styles.row}
    >
      <View style={styles.head}>
        <Text style={[typography.callout, text]}>{observedAtText(observation)}</Text>
        {performerName ? <Text style={[typography.subhead, secondary]}>{performerName}</Text> : null}
      </View>
      <View style={styles.chips}>
        {finished ? (
          selectionChips(observation).map((chip, index) => (
            <Text key={index} style={[styles.chip, text, { backgroundColor: palette.controlFill }]}>
              {chip}
            </Text>
          ))
        ) : (
          <Text
            testID={`abc-review-unfinished-${observationId}`}
            style={[
              styles.chip,
              { color: palette.warningTextOnTint, backgroundColor: palette.warningBackgroundSoft },
            ]}
          >
            Unfinished
          </Text>
        )}
      </View>
      {finished
        ? detailLines(observation).map((line, index) => (
            <Text key={index} style={[typography.subhead, text]}>
              {line}
            </Text>
          ))
        : null}
      {comment ? (
        <View>
          <Text style={[typography.caption1, secondary]}>Comment</Text>
          <Text style={[typography.subhead, text]}>{comment}</Text>
        </View>
      ) : null}
    </View>
  );
});

/**
 * On iOS the rounded corners of a Text clip its background only with overflow hidden, which is why
 * the chip sets it.
 */
const styles = StyleSheet.create({
  row: { gap: spacing.xs, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  head: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: spacing.sm },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  chip: {
    ...typography.caption1,
    paddingHorizontal: spacing.sm,
    paddingVertical: 3,
    borderRadius: borderRadius.sm,
    overflow: 'hidden',
  },
});
