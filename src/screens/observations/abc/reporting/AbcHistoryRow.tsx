// One finished ABC observation: when, by whom, what led to what, and what else was noted.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LetterBadge } from '../../../../components/display/LetterBadge';
import { Icon } from '../../../../components/icons/Icon';
import { borderRadius, spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';
import {
  type AbcDetailRow,
  abcDetailRows,
  abcEntryDateTimeText,
  formatAbcContextGroup,
  joinOptionLabels,
} from '../../../../services/observations/abcDisplay';
import type { AbcHistoryEntry } from '../../../../shared/observations/abcChartData';
import { ABC_SECTION_LETTERS } from '../../../../shared/observations/abcObservationEntry';

export interface AbcHistoryRowProps {
  readonly entry: AbcHistoryEntry;
  readonly theme: ThemePalette;
}

/**
 * To a screen reader the whole row is one image, read through spokenEntry; the texts inside are
 * not reached one by one. Whatever is added to the row must be added there too, or it is only
 * seen.
 */
export const AbcHistoryRow = memo(({ entry, theme }: AbcHistoryRowProps) => {
  const { observationId, performerName, context } = entry;
  const { dateText, timeText } = abcEntryDateTimeText(entry);
  // Computed once and used for both the lines on the screen and the spoken text, so the two list
  // the same details in the same order.
  const details = abcDetailRows(entry);
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={spokenEntry(entry, details)}
      testID={`abc-history-row-${observationId}`}
      style={styles.row}
    >
      <View style={styles.line}>
        <Text style={[typography.callout, { color: theme.text }]}>{dateText}</Text>
        {timeText ? <Text style={[typography.subhead, { color: theme.text }]}>{timeText}</Text> : null}
        {performerName ? (
          <Text numberOfLines={1} style={[styles.performer, { color: theme.textTertiaryStronger }]}>
            {performerName}
          </Text>
        ) : null}
      </View>
      <View testID={`abc-history-relation-${observationId}`} style={styles.relation}>
        <Chosen kind="antecedent" entry={entry} theme={theme} />
        <Chosen kind="consequence" entry={entry} theme={theme} />
      </View>
      {details.map(({ key, label, value }) => (
        <View key={key} style={styles.line}>
          <Text style={[styles.tag, { color: theme.textTertiaryStronger }]}>{label}</Text>
          <Text style={[typography.subhead, styles.text, { color: theme.text }]}>{value}</Text>
        </View>
      ))}
      {context.length > 0 ? (
        <View style={styles.chips}>
          {context.map((group) => (
            <Text
              key={group.sectionId}
              style={[styles.chip, { color: theme.text, backgroundColor: theme.controlFill }]}
            >
              {formatAbcContextGroup(group)}
            </Text>
          ))}
        </View>
      ) : null}
      {entry.comment ? <Comment entry={entry} theme={theme} /> : null}
    </View>
  );
});

interface ChosenProps extends AbcHistoryRowProps {
  readonly kind: 'antecedent' | 'consequence';
}

/**
 * The kind decides the badge letter, the test id and the list of options together. Both kinds use
 * the same color, so the letter and the order tell them apart.
 */
function Chosen({ kind, entry, theme }: ChosenProps) {
  const isAntecedent = kind === 'antecedent';
  return (
    <View style={styles.line}>
      <LetterBadge letter={ABC_SECTION_LETTERS[kind]} theme={theme} color={theme.primaryFillStrong} />
      <Text
        testID={`abc-history-${kind}-${entry.observationId}`}
        style={[typography.subhead, styles.text, { color: theme.text }]}
      >
        {joinOptionLabels(isAntecedent ? entry.antecedents : entry.consequences)}
      </Text>
    </View>
  );
}

/**
 * Rendered only for a comment that isn't empty. The name of the performer appears here again,
 * under the comment, and is left out when there is none. The last line tells an entry made by hand
 * from one recorded in a session; without a comment the row shows neither.
 */
function Comment({ entry, theme }: AbcHistoryRowProps) {
  const { observationId, performerName, comment, isManualEntry } = entry;
  const meta = [typography.caption1, { color: theme.textTertiaryStronger }];
  return (
    <View
      testID={`abc-history-comment-${observationId}`}
      style={[styles.comment, { backgroundColor: theme.surfaceSecondary }]}
    >
      <Icon name="chatbubble-outline" size={16} color={theme.textTertiaryStronger} />
      <View style={styles.text}>
        <Text style={[typography.subhead, { color: theme.text }]}>{comment}</Text>
        {performerName ? <Text style={meta}>{performerName}</Text> : null}
        <Text style={meta}>{isManualEntry ? 'Read-only' : 'Recorded in session · read-only'}</Text>
      </View>
    </View>
  );
}

/**
 * Builds what the row says as sentences, in the order in which they are seen. Absent parts are
 * null, undefined or '' and are removed before joining, so no doubled full stops arise from them.
 * With a time, the first part reads as the date, 'at' and the time; without one it is the date
 * alone.
 */
function spokenEntry(entry: AbcHistoryEntry, details: readonly AbcDetailRow[]): string {
  const { dateText, timeText } = abcEntryDateTimeText(entry);
  // Spoken only along with a comment, just as Comment shows it. The wording uses a comma where the
  // screen has a dot as separator.
  const origin = entry.isManualEntry ? 'Read-only' : 'Recorded in session, read-only';
  return [
    timeText ? `${dateText} at ${timeText}` : dateText,
    entry.performerName,
    `${joinOptionLabels(entry.antecedents)} led to ${joinOptionLabels(entry.consequences)}`,
    ...details.map(({ spokenLabel, value }) => `${spokenLabel}: ${value}`),
    ...entry.context.map(formatAbcContextGroup),
    entry.comment && `Comment: ${entry.comment}. ${origin}`,
  ]
    .filter(Boolean)
    .join('. ');
}

/**
 * A few of these depend on each other. text combines flex 1 with minWidth 0 so that a long value
 * wraps beside its badge or tag instead of pushing past the edge. tag is set in a smaller type but
 * takes the line height of subhead, which lines it up with the first line of the value, as line
 * aligns its children at the top. chip needs overflow hidden, because iOS otherwise doesn't clip
 * the background of a Text to its rounded corners.
 */
const styles = StyleSheet.create({
  row: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  line: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.sm },
  performer: { ...typography.subhead, flex: 1, textAlign: 'right' },
  relation: { gap: spacing.xs },
  text: { flex: 1, minWidth: 0 },
  tag: { ...typography.caption2, lineHeight: typography.subhead.lineHeight, fontWeight: '600' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  chip: {
    ...typography.caption1,
    paddingHorizontal: spacing.sm,
    paddingVertical: 3,
    borderRadius: borderRadius.sm,
    overflow: 'hidden',
  },
  comment: { flexDirection: 'row', gap: spacing.sm, padding: spacing.smd, borderRadius: borderRadius.smd },
});
