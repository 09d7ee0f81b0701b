// What a search of the care plan libraries found, a folding group for each kind of hit.
import { memo, useState } from 'react';
import { SectionList, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { ListChevron } from '../../../components/lists/ListChevron';
import { rightClickProps } from '../../../components/page/rightClickProps';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CarePlanSearchResult } from '../../../queries/carePlan/searchCarePlanLibrary';
import { cardRowStyle } from '../cardRows';
import {
  CARE_PLAN_SEARCH_TYPE_ICONS,
  CARE_PLAN_SEARCH_TYPE_LABELS,
  CARE_PLAN_SEARCH_TYPE_ORDER,
  searchResultPlace,
} from './searchResultGroups';

interface SearchResultsProps {
  readonly results: readonly CarePlanSearchResult[];
  readonly onOpen: (result: CarePlanSearchResult) => void;
}

/**
 * One section of the list. The heading needs the number of hits even while no rows are given to
 * the list, so the number is stored apart from the rows.
 */
interface ResultGroup {
  readonly type: CarePlanSearchResult['resultType'];
  readonly count: number;
  /** None while the group is folded. */
  readonly data: readonly CarePlanSearchResult[];
}

/** Takes a key that changes with the search, so that each one starts unfolded. */
export function SearchResults({ results, onOpen }: SearchResultsProps) {
  // Holds the kinds that are folded, not the open ones, so the empty start value means that
  // everything is open.
  const [folded, setFolded] = useState<readonly string[]>([]);
  // Groups are built anew on each render from the hits and the folded kinds. With two targets and
  // one goal, and targets folded, the list gets a target group with count 2 and no rows, then a
  // goal group with count 1 and its row. Kinds without hits get no heading.
  const groups = CARE_PLAN_SEARCH_TYPE_ORDER.flatMap((type): ResultGroup[] => {
    // Filtering keeps the order in which the search returned the hits of one kind.
    const hits = results.filter(({ resultType }) => resultType === type);
    return hits.length > 0 ? [{ type, count: hits.length, data: folded.includes(type) ? [] : hits }] : [];
  });
  // The key joins kind and id, so hits of different kinds may share an id. Rows exist only in open
  // groups, where `count` equals the number of rows, so `count - 1` finds the last one. Taps are
  // let through while the keyboard is up; otherwise the first tap on a row would only close the
  // keyboard.
  return (
    <SectionList<CarePlanSearchResult, ResultGroup>
      sections={groups}
      keyExtractor={({ resultType, id }) => `${resultType}-${id}`}
      keyboardShouldPersistTaps="handled"
      stickySectionHeadersEnabled={false}
      initialNumToRender={20}
      renderSectionHeader={({ section: { type, count } }) => {
        // The same value sets the arrow and the direction of the press: an open group is added to
        // the folded kinds, a folded one is taken out. Both make a new array, which React needs to
        // notice the change.
        const isOpen = !folded.includes(type);
        return (
          <GroupToggle
            title={CARE_PLAN_SEARCH_TYPE_LABELS[type]}
            count={count}
            isOpen={isOpen}
            onPress={() => setFolded(isOpen ? [...folded, type] : folded.filter((other) => other !== type))}
          />
        );
      }}
      renderItem={({ item, index, section }) => (
        <ResultRow result={item} isFirst={index === 0} isLast={index === section.count - 1} onOpen={onOpen} />
      )}
    />
  );
}

interface GroupToggleProps {
  readonly title: string;
  readonly count: number;
  readonly isOpen: boolean;
  readonly onPress: () => void;
}

/**
 * The visible heading has the short form "Targets (2)", while a screen reader hears "Targets, 2
 * results" and whether the group is expanded.
 */
function GroupToggle({ title, count, isOpen, onPress }: GroupToggleProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`${title}, ${count} results`}
      accessibilityState={{ expanded: isOpen }}
      onPress={onPress}
      style={styles.group}
    >
      <Text style={[styles.groupTitle, { color: palette.text }]}>{`${title} (${count})`}</Text>
      <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={palette.textSecondary} />
    </Touchable>
  );
}

/**
 * The two position flags shape the card: a group's rows share one, and a single hit is both first
 * and last.
 */
interface ResultRowProps {
  readonly result: CarePlanSearchResult;
  readonly isFirst: boolean;
  readonly isLast: boolean;
  readonly onOpen: (result: CarePlanSearchResult) => void;
}

/**
 * Memoised because folding one group renders the whole list again. A row is skipped as long as its
 * result, its position flags and `onOpen` stay the same, so the handler passed in should keep its
 * identity.
 */
const ResultRow = memo(function ResultRow({ result, isFirst, isLast, onOpen }: ResultRowProps) {
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  const { name } = result;
  // Tells apart hits with the same name, and is left out of both the label and the second line
  // when empty. A target is read out as "Names clothes, Communication / Labeling / Names and asks
  // for things".
  const place = searchResultPlace(result);
  // A long press and a right click open the same menu at the point that was touched or clicked. It
  // is given the name alone, without the place.
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={place ? `${name}, ${place}` : name}
      accessibilityHint="Long press to copy"
      onPress={() => onOpen(result)}
      onLongPress={({ nativeEvent }) => showCopyMenu(name, nativeEvent.pageX, nativeEvent.pageY)}
      {...rightClickProps((x, y) => showCopyMenu(name, x, y))}
      style={cardRowStyle(palette, { isFirst, isLast })}
    >
      <Icon name={CARE_PLAN_SEARCH_TYPE_ICONS[result.resultType]} size={20} color={palette.primary} />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[typography.body, { color: palette.text }]}>
          {name}
        </Text>
        {place ? <Text style={[typography.caption1, { color: palette.textSecondary }]}>{place}</Text> : null}
      </View>
      <ListChevron />
    </Touchable>
  );
});

/**
 * The title takes the free width and so pushes the arrow to the edge. `minWidth: 0` lets the text
 * column shrink below the width of its content, so a long name is cut to one line instead of
 * pushing the chevron out.
 */
const styles = StyleSheet.create({
  group: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 44,
    paddingHorizontal: spacing.md,
  },
  groupTitle: { ...typography.headline, flex: 1 },
  texts: { flex: 1, minWidth: 0 },
});
