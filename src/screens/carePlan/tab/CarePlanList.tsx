// The list of the care plan tab, below the card that leads to the ABC review.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useMemo, useRef, useState } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { ListNotice } from '../../../components/lists/ListNotice';
import { CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import type {
  CarePlanGoalRow,
  CarePlanGroupRow,
  CarePlanTargetRow,
} from '../../../queries/carePlan/carePlanTree';
import type { StudentsParams } from '../../../routes/routes';
import { AbcReviewEntryCard } from '../../learners/AbcReviewEntryCard';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { domainNameOf, isBehaviorRow, targetIdOf } from '../carePlanRowIds';
import { GoalRow, GroupRow, TargetRow } from './CarePlanRows';
import { EmptyCarePlan } from './EmptyCarePlan';
import { type ShownCarePlanRow, shownCarePlanRows } from './shownCarePlanRows';
import type { CarePlanTabState } from './useCarePlanTab';
import { useRowLayouts } from './useRowLayouts';
import { useScrollToGoal } from './useScrollToGoal';

/**
 * Serves both as the first batch and as the size of each later one.
 */
const ROWS_AT_ONCE = 20;
/**
 * Time for the rows near the estimated place to be rendered before the exact scroll is tried
 * again.
 */
const SCROLL_RETRY_MS = 150;

/**
 * Turns the plan's rows into the shown ones by search text and folded groups, then draws them with
 * measured layouts. All hooks stand above the return for an empty plan, since React needs them in
 * the same order on every render.
 */
export function CarePlanList({ plan }: { readonly plan: CarePlanTabState }) {
  const { rows, collapsedGroups, toggleGroup, unreadTargets } = plan;
  const { query } = plan.search;
  const list = useRef<FlatList<ShownCarePlanRow>>(null);
  // Zero until the header was laid out. FlatList counts offsets from the top of its content,
  // header included, so the row layouts need this height.
  const [headerHeight, setHeaderHeight] = useState(0);
  // Keeps the same array while rows, query and folding are unchanged, so a new header height alone
  // does not build the rows again.
  const shownRows = useMemo(
    () => shownCarePlanRows(rows, query, collapsedGroups),
    [rows, query, collapsedGroups],
  );
  const { getItemLayout, onRowLayout } = useRowLayouts(shownRows, headerHeight);
  const { openGoal, openTarget } = useCarePlanLinks(plan);
  // One handler serves all groups and receives the row, so the memoised rows need no closure of
  // their own from here.
  const toggle = useEventCallback(({ id }: CarePlanGroupRow) => toggleGroup(id));
  // A set, because each target row asks whether its id is in it.
  const unreadIds = useMemo(() => new Set(unreadTargets.map(({ targetId }) => targetId)), [unreadTargets]);
  useScrollToGoal(list, shownRows, plan);

  const header = <AbcReviewHeader review={plan.abcReview} onHeight={setHeaderHeight} />;
  // Looks at the plan's own rows, not at the shown ones. A plan without rows gets its own notice,
  // while a search that matches nothing keeps the list and shows "No results found" in it.
  if (rows.length === 0) {
    return (
      <ScrollView testID="care-plan-empty-scroll" style={CARD_AREA_STYLE}>
        {header}
        <EmptyCarePlan timeFrame={plan.timeFrame} />
      </ScrollView>
    );
  }
  // The kind of row picks the component. What a row shows beyond its own data, such as folding or
  // an unread comment, is worked out here and passed as plain booleans, which memoised rows can
  // compare cheaply.
  const renderRow = ({ item: { row, hasTargets, isLast } }: { readonly item: ShownCarePlanRow }) => {
    switch (row.type) {
      case 'groupHeader': {
        const isCollapsed = collapsedGroups.has(row.id);
        return <GroupRow row={row} isCollapsed={isCollapsed} onPress={toggle} onRowLayout={onRowLayout} />;
      }
      case 'goalHeader':
        return <GoalRow row={row} hasTargets={hasTargets} onPress={openGoal} onRowLayout={onRowLayout} />;
      case 'target':
        return (
          <TargetRow
            row={row}
            isLast={isLast}
            hasUnreadComment={unreadIds.has(targetIdOf(row))}
            onPress={openTarget}
            onRowLayout={onRowLayout}
          />
        );
    }
  };
  // `extraData` names what the rows depend on besides `data`. A window of 11 keeps about five
  // screen heights rendered above and below the visible one. The header is part of the list and
  // scrolls away with it.
  return (
    <FlatList
      ref={list}
      testID="care-plan-list"
      style={CARD_AREA_STYLE}
      data={shownRows}
      extraData={[unreadIds, collapsedGroups]}
      keyExtractor={({ row }) => row.id}
      renderItem={renderRow}
      getItemLayout={getItemLayout}
      initialNumToRender={ROWS_AT_ONCE}
      maxToRenderPerBatch={ROWS_AT_ONCE}
      windowSize={11}
      keyboardShouldPersistTaps="handled"
      ListHeaderComponent={header}
      ListEmptyComponent={<ListNotice icon="search-outline" text="No results found" />}
      ListFooterComponent={<View style={styles.footer} />}
      onScrollToIndexFailed={({ averageItemLength, index }) => {
        // The wanted row was not laid out yet, so its place is estimated: with an average height
        // of 60, row 40 is sought at 2400. This jump gets the rows around it rendered.
        list.current?.scrollToOffset({ offset: averageItemLength * index, animated: false });
        // The second try goes to the row itself and puts it at the top. The list may have been
        // unmounted in the meantime, hence the optional call.
        setTimeout(() => {
          list.current?.scrollToIndex({ index, animated: true, viewPosition: 0 });
        }, SCROLL_RETRY_MS);
      }}
    />
  );
}

/**
 * `review` decides whether there is a card; the height is reported either way.
 */
interface AbcReviewHeaderProps {
  readonly review: CarePlanTabState['abcReview'];
  readonly onHeight: (height: number) => void;
}

/**
 * The outer view is drawn even without a review. It has no vertical padding, so it then measures
 * zero, and the row offsets are corrected when the card comes or goes.
 */
function AbcReviewHeader({ review, onHeight }: AbcReviewHeaderProps) {
  const navigation = useNavigation<CarePlanNavigation>();
  // Read from the route of the learner's details, so the list has to be rendered within that
  // screen.
  const { patientId } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  // The role is handed to the card as it is, but the queue gets a boolean, true for the role
  // "editor" alone.
  return (
    <View
      testID="abc-review-header"
      onLayout={(event) => onHeight(event.nativeEvent.layout.height)}
      style={styles.header}
    >
      {review ? (
        <AbcReviewEntryCard
          patientId={patientId}
          episodeOfCareId={review.episodeOfCareId}
          carePlanEdit={review.role}
          onPress={() =>
            navigation.navigate('AbcReviewQueue', {
              patientId,
              episodeOfCareId: review.episodeOfCareId,
              canEditCarePlan: review.role === 'editor',
            })
          }
        />
      ) : null}
    </View>
  );
}

/** Where the rows lead. */
function useCarePlanLinks({ isEditor, patientName }: CarePlanTabState) {
  const navigation = useNavigation<CarePlanNavigation>();
  const { patientId, episodeOfCareId } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  // For the behaviour, objective and target screens. The goal screen is given its parameters one
  // by one, because it also takes the care plan's id, for which the patient's id is used.
  const learner = { patientId, canEditCarePlan: isEditor };
  const openGoal = useEventCallback((row: CarePlanGoalRow) => {
    // Behaviours stand in the same rows as goals, and `goalId` then holds the id of the behaviour.
    if (isBehaviorRow(row)) {
      navigation.navigate('BehaviorDetails', { behaviorId: row.goalId, patientName, ...learner });
      return;
    }
    // The domain is not a field of the row; it is derived from the id of the group the goal stands
    // in, and the subtitle serves as the sub-domain.
    navigation.navigate('GoalDetails', {
      goalId: row.goalId,
      carePlanId: patientId,
      patientName,
      domainName: domainNameOf(row.groupId),
      subDomainName: row.subtitle,
      canEditCarePlan: isEditor,
      episodeOfCareId,
    });
  });
  const openTarget = useEventCallback((row: CarePlanTargetRow) => {
    const id = targetIdOf(row);
    // A child of a behaviour is opened as an objective, any other as a target. Both use the id
    // derived from the row, as the unread badge does.
    if (row.isBehaviorChild) {
      navigation.navigate('ObjectiveDetails', { objectiveId: id, patientName, ...learner });
    } else navigation.navigate('TargetConfiguration', { targetId: id, ...learner });
  });
  return { openGoal, openTarget };
}

/**
 * The footer leaves room below the last card, so that it can be scrolled clear of the bottom edge.
 */
const styles = StyleSheet.create({
  header: { paddingHorizontal: spacing.md },
  footer: { height: 96 },
});
