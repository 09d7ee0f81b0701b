// The targets of a goal under the headings of their phases, below the goal's name and place.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useMemo } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { SelectableText } from '../../../components/display/SelectableText';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { GoalTarget } from '../../../queries/carePlan/carePlanGoals';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { placeText } from '../placeText';
import { GoalTargetRow } from './GoalTargetRow';
import { GOAL_DETAILS_GROUPS, targetsOfGroup } from './groupGoalTargets';
import type { LoadedGoal } from './useGoalDetails';

interface GoalTargetListProps {
  /**
   * Its targets may be null by type; the list then treats them as none.
   */
  readonly goal: LoadedGoal;
  /** Ids of targets with unread comments; null for who isn't told of them. */
  readonly unread: ReadonlySet<string> | null;
}

/**
 * Headings, placeholders and targets share one flat list, and `type` decides how each is drawn.
 * The ids serve as list keys, so they must be unique across all three kinds.
 */
type ListItem =
  | { readonly type: 'heading' | 'nothing'; readonly id: string; readonly text: string }
  | {
      readonly type: 'target';
      readonly id: string;
      readonly target: GoalTarget;
      /**
       * First and last count within a phase, not within the whole list, because each phase forms
       * its own card.
       */
      readonly isFirst: boolean;
      readonly isLast: boolean;
    };

/**
 * Flattens the phases into items, then draws them in a single FlatList whose header holds the
 * goal's place and name. Headings carry level 2, which the tests use to find them.
 */
export function GoalTargetList({ goal, unread }: GoalTargetListProps) {
  const { params } = useRoute<RouteProp<StudentsParams, 'GoalDetails'>>();
  const navigation = useNavigation<CarePlanNavigation>();
  const palette = usePalette();
  // Keyed on the targets array alone, so new unread marks or a palette change don't group and sort
  // again.
  const items = useMemo(() => listItems(goal.targets ?? []), [goal.targets]);
  // Handed as it is to every memoized row. A function made anew at each render would make all rows
  // render again.
  const open = useEventCallback((targetId: string) =>
    navigation.navigate('TargetConfiguration', {
      targetId,
      canEditCarePlan: params.canEditCarePlan === true,
    }),
  );
  // The row receives the whole item by spreading, which supplies the target and its place in the
  // card. With `unread` null, `has` is skipped and the row gets false.
  const renderItem = ({ item }: { readonly item: ListItem }) => {
    if (item.type === 'target') {
      return <GoalTargetRow {...item} hasUnreadComment={unread?.has(item.id) ?? false} onPress={open} />;
    }
    return item.type === 'heading' ? (
      <Text
        accessibilityRole="header"
        aria-level={2}
        style={[styles.heading, { color: palette.primaryTextStrong }]}
      >
        {item.text}
      </Text>
    ) : (
      <Text style={[styles.nothing, { color: palette.textSecondary, backgroundColor: palette.surface }]}>
        {item.text}
      </Text>
    );
  };
  // `extraData` tells the list that its rows also depend on `unread`, which can change while
  // `items` stays the same array.
  return (
    <FlatList
      data={items}
      extraData={unread}
      keyExtractor={({ id }) => id}
      renderItem={renderItem}
      initialNumToRender={20}
      contentContainerStyle={styles.content}
      ListHeaderComponent={
        <View style={styles.goal}>
          <SelectableText numberOfLines={1} style={[typography.caption1, { color: palette.textSecondary }]}>
            {placeText(params.domainName, params.subDomainName)}
          </SelectableText>
          <SelectableText style={[styles.goalName, { color: palette.text }]}>{goal.name}</SelectableText>
        </View>
      }
    />
  );
}

/**
 * Every phase yields a heading, even an empty one. Phases of 7, 2 and 1 targets give 3 headings
 * and 10 rows, 13 items in all; a goal without targets gives 3 headings and 3 placeholders.
 */
function listItems(targets: readonly GoalTarget[]): readonly ListItem[] {
  return GOAL_DETAILS_GROUPS.flatMap(({ key, label }): ListItem[] => {
    const group = targetsOfGroup(targets, key);
    const heading = { type: 'heading', id: key, text: `${label} (${group.length})` } as const;
    // For the key 'inProgress' this gives the id 'inProgress-none' and the text 'No in progress
    // targets'. The suffix keeps the id apart from that of the heading.
    if (group.length === 0) {
      return [heading, { type: 'nothing', id: `${key}-none`, text: `No ${label.toLowerCase()} targets` }];
    }
    // A phase with a single target marks it as both first and last.
    return [
      heading,
      ...group.map((target, index) => ({
        type: 'target' as const,
        id: target.id,
        target,
        isFirst: index === 0,
        isLast: index === group.length - 1,
      })),
    ];
  });
}

/**
 * The bottom padding leaves room to scroll the last row up from under the floating add button,
 * which hovers over the list.
 */
const styles = StyleSheet.create({
  content: { paddingBottom: 96 },
  goal: { gap: 2, paddingHorizontal: spacing.md, paddingTop: spacing.md },
  goalName: { ...typography.title2, fontWeight: '700' },
  heading: {
    ...typography.headline,
    paddingHorizontal: spacing.md,
    paddingTop: spacing.lg,
    paddingBottom: spacing.sm,
  },
  nothing: { ...typography.subhead, marginHorizontal: spacing.md, padding: spacing.md, borderRadius: 12 },
});
