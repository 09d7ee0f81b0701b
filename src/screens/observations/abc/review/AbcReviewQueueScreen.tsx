// The behaviours of a learner whose ABC observations wait for a supervisor's decision. Each leads to its review.
import { type RouteProp, useFocusEffect, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useCallback } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { useInFront } from '../../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../../components/hooks/useOnSyncLanded';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { formatDate } from '../../../../ground/dates/formatDates';
import { EDGE_TO_EDGE } from '../../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../../routes/routes';
import type { AbcReviewItem } from '../../../../services/behaviors/abcReviewItems';
import { formatObservationCount } from '../../../../services/observations/abcMeasureRules';
import {
  useAbcObservationStore,
  useAbcReviewItemsFailed,
  useAbcReviewItemsLoaded,
  useReviewItemsForQueue,
} from '../../../../stores/observations/useAbcObservationStore';

type Navigation = StackNavigationProp<StudentsParams, 'AbcReviewQueue'>;

/**
 * The rows come from the store: load only asks the store to fetch, and its result isn't read here.
 * Items at hand are shown whatever became of the latest load, because failure is looked at only in
 * NoItems, which appears when the list is empty.
 */
export function AbcReviewQueueScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'AbcReviewQueue'>>();
  const { patientId, episodeOfCareId, canEditCarePlan } = params;
  const navigation = useNavigation<Navigation>();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const items = useReviewItemsForQueue(patientId, episodeOfCareId);
  // Kept stable by useCallback because useFocusEffect runs again whenever its callback changes; a
  // new function on each render would load on each render. The body returns nothing, since
  // useFocusEffect would take a returned value for a cleanup function.
  const load = useCallback(() => {
    // Logs its own failure.
    void useAbcObservationStore.getState().loadReviewItems(patientId, episodeOfCareId);
  }, [patientId, episodeOfCareId]);
  // Runs on every return to the screen as well as on the first visit, so coming back from a review
  // asks for the items again.
  useFocusEffect(load);
  useOnSyncLanded(load, useInFront(), useAbcReviewItemsFailed(patientId, episodeOfCareId));
  // The review takes a list of episodes where the queue has one at most: 'e1' becomes ['e1'], and
  // no episode becomes undefined, not an empty list. onCarePlan travels along because it settles
  // which main action the review offers; canEditCarePlan is passed on as this screen received it.
  const openReview = ({ behaviorId, behaviorName, abcGoalId, onCarePlan }: AbcReviewItem) =>
    navigation.navigate('AbcBehaviorReview', {
      patientId,
      episodeOfCareIds: episodeOfCareId ? [episodeOfCareId] : undefined,
      behaviorId,
      behaviorName,
      abcGoalId,
      canEditCarePlan,
      onCarePlan,
    });
  // A single item that is on the care plan is enough to change the caption, because "not on the
  // care plan" would then be untrue of the list as a whole.
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title="New behaviors" onBack={navigation.goBack} />
      {items.length === 0 ? (
        <NoItems patientId={patientId} episodeOfCareId={episodeOfCareId} />
      ) : (
        <ScrollView dataSet={EDGE_TO_EDGE} contentContainerStyle={[styles.content, readableColumn]}>
          <Text style={[styles.caption, { color: palette.textTertiaryStronger }]}>
            {items.some(({ onCarePlan }) => onCarePlan)
              ? 'Recorded during a session, off the care plan or without ABC as a measure.'
              : 'Recorded during a session and not on the care plan.'}
          </Text>
          <GroupedList separatorInset={spacing.md}>
            {items.map((item) => (
              <ReviewItemRow key={item.abcGoalId} item={item} onPress={() => openReview(item)} />
            ))}
          </GroupedList>
        </ScrollView>
      )}
    </View>
  );
}

/** What could not be read may well be waiting. */
function NoItems({
  patientId,
  episodeOfCareId,
}: Pick<StudentsParams['AbcReviewQueue'], 'patientId' | 'episodeOfCareId'>) {
  const style = [styles.empty, { color: usePalette().textSecondary }];
  const isLoaded = useAbcReviewItemsLoaded(patientId, episodeOfCareId);
  const hasFailed = useAbcReviewItemsFailed(patientId, episodeOfCareId);
  // Tested before isLoaded, so a failed read is told as a failure and can't pass for an empty
  // queue or leave the screen blank.
  if (hasFailed) return <Text style={style}>Could not load the behaviors that are waiting for review.</Text>;
  // Nothing is shown until a load has finished; otherwise the message that nothing is waiting
  // would appear before anyone knows it to be true.
  if (!isLoaded) return null;
  return (
    <Text testID="abc-review-queue-empty" style={style}>
      No behaviors are waiting for review.
    </Text>
  );
}

interface ReviewItemRowProps {
  readonly item: AbcReviewItem;
  readonly onPress: () => void;
}

/**
 * The count appears twice, as the bare value of the row and in words among the details. Only the
 * details are part of the spoken label, so it is heard once with its unit.
 */
function ReviewItemRow({ item, onPress }: ReviewItemRowProps) {
  const { behaviorId, behaviorName, observationCount, onCarePlan } = item;
  // Empty for a behaviour off the care plan, which the caption above the list already covers.
  const place = onCarePlan ? 'On care plan, ABC not yet a measure' : '';
  // A missing performer or date is dropped before joining, so no stray separator appears: without
  // a performer, the line starts with the count.
  const details = [
    item.lastPerformerName,
    formatObservationCount(observationCount),
    item.lastObservedAtIso && `last ${formatDate(item.lastObservedAtIso)}`,
  ]
    .filter(Boolean)
    .join(' · ');
  // With a place the sublabel has two lines or more, and 0 is React Native's value for no line
  // limit, so the details aren't cut off. Without one, undefined leaves the limit to the row. The
  // spoken label joins the same parts with commas in place of the line break.
  return (
    <ThemedListRow
      label={behaviorName}
      value={String(observationCount)}
      sublabel={place ? `${place}\n${details}` : details}
      sublabelNumberOfLines={place ? 0 : undefined}
      accessibilityLabel={[behaviorName, place, details].filter(Boolean).join(', ')}
      accessibilityHint="Opens the observations recorded for this behavior"
      testID={`abc-review-item-${behaviorId}`}
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  content: { paddingVertical: spacing.smd },
  empty: { ...typography.subhead, padding: spacing.lg, textAlign: 'center' },
  caption: { ...typography.caption1, paddingHorizontal: spacing.xl },
});
