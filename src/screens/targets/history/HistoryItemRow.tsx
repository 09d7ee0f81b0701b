// One entry of a history: what was recorded or changed, when and by whom.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListChevron } from '../../../components/lists/ListChevron';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { type HistoryItem, isHistoryChange } from '../../../queries/targets/historyItem';
import { cardRowStyle } from '../../carePlan/cardRows';
import {
  HISTORY_TYPE_LABELS,
  historyDate,
  historyPerson,
  historyValue,
  spokenHistoryItem,
} from './historyTexts';

export interface HistoryItemRowProps {
  /**
   * Both callbacks get this same object back, so one function can serve all rows of a list.
   */
  readonly item: HistoryItem;
  /**
   * `isFirst` and `isLast` aren't read by name below: the whole props object goes to
   * `cardRowStyle`.
   */
  readonly isFirst: boolean;
  readonly isLast: boolean;
  /** None for an entry without a screen of its own. */
  readonly onOpen?: (item: HistoryItem) => void;
  /**
   * Without it no row shows the button, even for an unread comment.
   */
  readonly onMarkRead?: (item: HistoryItem) => void;
}

/**
 * Memoised with a shallow comparison of the props. A caller that creates a new `onOpen` or
 * `onMarkRead` on each render makes the row render each time, so pass functions that keep their
 * identity, and replace an item instead of changing it in place.
 */
export const HistoryItemRow = memo(function HistoryItemRow(props: HistoryItemRowProps) {
  const { item, onOpen, onMarkRead } = props;
  const palette = usePalette();
  // Two conditions must hold: the entry is an unread comment and the caller can mark it. Used only
  // as a truth test below.
  const canMarkRead = item.isUnreadBtComment && onMarkRead;
  // The entry and the "Mark as read" button are siblings, not nested, so pressing the button
  // doesn't also open the entry. Without `onOpen` the same texts stand in a plain View, with
  // neither button role nor chevron. `styles.card` follows `cardRowStyle` to override its
  // direction, alignment and gap: the button has to sit below the entry.
  return (
    <View style={[cardRowStyle(palette, props), styles.card]}>
      {onOpen ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={spokenHistoryItem(item)}
          onPress={() => onOpen(item)}
          style={styles.entry}
        >
          <RowTexts item={item} />
          <ListChevron />
        </Touchable>
      ) : (
        <View style={styles.entry}>
          <RowTexts item={item} />
        </View>
      )}
      {canMarkRead ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={`Mark the comment of ${historyDate(item)} as read`}
          hitSlop={8}
          onPress={() => onMarkRead(item)}
          style={styles.markRead}
        >
          <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Mark as read</Text>
        </Touchable>
      ) : null}
    </View>
  );
});

/**
 * Shared by the pressable and the plain form of the row, so both read alike. Value, note, rule and
 * person are each left out when empty, so an entry with none of them is just its first line of
 * type, marks and date.
 */
function RowTexts({ item }: { readonly item: HistoryItem }) {
  const palette = usePalette();
  const person = historyPerson(item);
  // Exclusion shows in three ways: a weaker colour, a line through the value and the "Excluded"
  // mark. The note keeps its normal colour.
  const isDimmed = item.isExcludedFromAnalysis;
  return (
    <View style={styles.texts}>
      <View style={styles.line}>
        <Text style={[styles.type, { color: palette.textSecondary }]}>{HISTORY_TYPE_LABELS[item.type]}</Text>
        {item.isAutoChange ? <Mark label="Auto" /> : null}
        {isDimmed ? <Mark label="Excluded" /> : null}
        {item.isUnreadBtComment ? <Mark label="Unread" /> : null}
        <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>
          {historyDate(item)}
        </Text>
      </View>
      {historyValue(item) ? (
        <Text
          style={[
            isHistoryChange(item) ? typography.body : typography.headline,
            { color: isDimmed ? palette.textTertiaryStronger : palette.text },
            isDimmed && styles.excluded,
          ]}
        >
          {historyValue(item)}
        </Text>
      ) : null}
      {item.noteText ? (
        <Text style={[typography.subhead, { color: palette.text }]}>{item.noteText}</Text>
      ) : null}
      {item.ruleText ? (
        <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>{item.ruleText}</Text>
      ) : null}
      {person ? (
        <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>{person}</Text>
      ) : null}
    </View>
  );
}

function Mark({ label }: { readonly label: string }) {
  const palette = usePalette();
  return (
    <View style={[styles.mark, { backgroundColor: palette.controlFill }]}>
      <Text style={[styles.markLabel, { color: palette.textSecondary }]}>{label}</Text>
    </View>
  );
}

/**
 * `minWidth: 0` lets the texts shrink beside the chevron, so that long notes wrap instead of
 * pushing it out. `flexGrow` on `type` moves the marks and the date to the far end of the line,
 * and `flexWrap` breaks that line when they don't fit.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'column', alignItems: 'stretch', gap: 0 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', flexWrap: 'wrap', gap: spacing.sm },
  type: { ...typography.callout, flexGrow: 1 },
  excluded: { textDecorationLine: 'line-through' },
  mark: { paddingHorizontal: 6, borderRadius: borderRadius.xs },
  markLabel: { ...typography.caption2, fontWeight: '600' },
  markRead: { alignSelf: 'flex-start', minHeight: 32, justifyContent: 'center' },
});
