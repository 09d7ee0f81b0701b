/*
 * Scrolls the list to the goal in the route's `scrollToGoalId` and clears that parameter. It waits
 * for rows read after the request. A goal in a folded group is unfolded first, which runs the
 * effect again with the goal among the shown rows.
 */
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { type RefObject, useEffect, useRef } from 'react';
import type { FlatList } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import type { ShownCarePlanRow } from './shownCarePlanRows';
import type { CarePlanTabState } from './useCarePlanTab';

const SCROLL_DELAY_MS = 100;

/** Brings the goal that the route asks for to the top of the list, once the rows that hold it have arrived. */
export function useScrollToGoal(
  list: RefObject<FlatList<ShownCarePlanRow> | null>,
  shownRows: readonly ShownCarePlanRow[],
  { rows, isLoading, hasReadForGoal, collapsedGroups, toggleGroup }: CarePlanTabState,
): void {
  const navigation = useNavigation<CarePlanNavigation>();
  const goalId = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params.scrollToGoalId;
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const finish = useEventCallback((index: number) => {
    // Cleared even when the goal wasn't found, so the request ends and the same goal can be asked
    // for later.
    navigation.setParams({ scrollToGoalId: undefined });
    if (index < 0) return;
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      list.current?.scrollToIndex({ index, animated: true, viewPosition: 0 });
    }, SCROLL_DELAY_MS);
  });

  useEffect(() => {
    if (!goalId || isLoading || !hasReadForGoal) return;
    const index = shownRows.findIndex(({ row }) => row.type === 'goalHeader' && row.goalId === goalId);
    const goal = rows.find((row) => row.type === 'goalHeader' && row.goalId === goalId);
    const foldedGroup = index < 0 && goal && 'groupId' in goal ? goal.groupId : null;
    // A search can hide a goal whose group is open; without the check of `collapsedGroups`,
    // toggling would fold that group.
    if (foldedGroup && collapsedGroups.has(foldedGroup)) toggleGroup(foldedGroup);
    else finish(index);
  }, [goalId, rows, shownRows, isLoading, hasReadForGoal, collapsedGroups, toggleGroup, finish]);
}
