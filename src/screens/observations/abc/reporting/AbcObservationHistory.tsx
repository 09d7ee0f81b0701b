// The finished ABC observations of a behaviour, newest first; only the first ones until all are asked for.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { Icon } from '../../../../components/icons/Icon';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { SectionHeader } from '../../../../components/lists/SectionHeader';
import { borderRadius, spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';
import { formatObservationCount } from '../../../../services/observations/abcMeasureRules';
import type { AbcHistoryEntry } from '../../../../shared/observations/abcChartData';
import { AbcHistoryRow } from './AbcHistoryRow';

export interface AbcObservationHistoryProps {
  readonly entries: readonly AbcHistoryEntry[];
  readonly theme: ThemePalette;
}

/**
 * The limit applies to the list after filtering, so a long filtered list is cut as well. With 21
 * entries 20 rows are drawn and the button reads "Show all 21 observations"; with exactly 20
 * nothing is cut and no button appears.
 */
const FIRST_ROWS = 20;

export function AbcObservationHistory({ entries, theme }: AbcObservationHistoryProps) {
  const [isFiltered, setIsFiltered] = useState(false);
  const [showsAll, setShowsAll] = useState(false);
  // This return has to stay below both useState calls, because React needs the same hooks in the
  // same order whether or not there are entries.
  if (entries.length === 0) return null;
  // Entries whose comment is null or an empty string are falsy here and drop out.
  const commented = entries.filter(({ comment }) => comment);
  // The filter button is drawn only while some entry has a comment. If new entries arrive without
  // one while isFiltered is still true, falling back to all entries avoids an empty list that
  // nobody could switch back.
  const shown = isFiltered && commented.length > 0 ? commented : entries;
  // Turning the filter on or off leaves showsAll as it is, so a list that was once opened stays
  // open until the component is mounted anew.
  const drawn = showsAll ? shown : shown.slice(0, FIRST_ROWS);
  const showAll = `Show all ${formatObservationCount(shown.length)}`;
  return (
    <View testID="abc-observation-history">
      <View style={styles.head}>
        <SectionHeader title="Observation History" fitContent />
        {commented.length > 0 ? (
          <CommentFilter
            count={commented.length}
            isOn={isFiltered}
            onPress={() => setIsFiltered(!isFiltered)}
            theme={theme}
          />
        ) : null}
      </View>
      <GroupedList separatorInset={spacing.md}>
        {drawn.map((entry) => (
          <AbcHistoryRow key={entry.observationId} entry={entry} theme={theme} />
        ))}
      </GroupedList>
      {drawn.length < shown.length ? (
        <Touchable accessibilityRole="button" onPress={() => setShowsAll(true)} style={styles.showAll}>
          <Text style={[typography.callout, { color: theme.primaryTextStrong }]}>{showAll}</Text>
        </Touchable>
      ) : null}
    </View>
  );
}

interface CommentFilterProps {
  readonly count: number;
  readonly isOn: boolean;
  readonly onPress: () => void;
  readonly theme: ThemePalette;
}

/**
 * Holds no state of its own: the parent passes isOn and flips it in onPress. The selected state
 * tells a screen reader what sighted people see from the fill colour.
 */
function CommentFilter({ count, isOn, onPress, theme }: CommentFilterProps) {
  const color = isOn ? '#FFFFFF' : theme.text;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityState={{ selected: isOn }}
      testID="abc-history-with-comments"
      onPress={onPress}
      style={[styles.filter, { backgroundColor: isOn ? theme.primaryFillStrong : theme.controlFill }]}
    >
      <Icon name="chatbubble-outline" size={14} color={color} />
      <Text style={[typography.subhead, { color }]}>{`With comments (${count})`}</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'flex-end',
    justifyContent: 'space-between',
    paddingRight: spacing.md,
  },
  filter: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    marginLeft: spacing.md,
    marginBottom: spacing.sm,
    paddingHorizontal: spacing.smd,
    paddingVertical: 5,
    borderRadius: borderRadius.round,
  },
  showAll: { alignItems: 'center', justifyContent: 'center', minHeight: 44, marginHorizontal: spacing.md },
});
