// Leads those who edit a care plan to the behaviours with new ABC observations.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import { useFeatureFlagRevision } from '../../components/hooks/useFeatureFlagRevision';
import { useInFront } from '../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../components/hooks/useOnSyncLanded';
import { GroupedList, ThemedListRow } from '../../components/lists/GroupedList';
import { type AbcReviewEntryState, reportAbcReviewEntry } from '../../ground/analytics/abcReviewEntries';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { healthColors } from '../../ground/theme/themeTokens';
import {
  useAbcObservationStore,
  useAbcReviewItemsFailed,
  useAbcReviewItemsLoaded,
  useReviewItemsForQueue,
} from '../../stores/observations/useAbcObservationStore';
import type { CarePlanRole } from './useCarePlanRole';

/**
 * Draws a card that counts the behaviors to review, a line saying there are none, or nothing at
 * all. The items come from the observation store for one learner and episode; the card asks the
 * store to load them and draws what it then holds. The feature flag and the editor role govern
 * both loading and drawing. Beside that, each change of state is reported, also while nothing is
 * drawn.
 */
export interface AbcReviewEntryCardProps {
  readonly patientId: string;
  readonly episodeOfCareId: string | null;
  readonly carePlanEdit: CarePlanRole;
  readonly onPress: () => void;
}

const TO_REVIEW = 'New behaviors to review';

export function AbcReviewEntryCard(props: AbcReviewEntryCardProps) {
  const { patientId, episodeOfCareId, carePlanEdit, onPress } = props;
  useFeatureFlagRevision();
  const isOn = featureFlagService.isEnabled('enableAbcObservation');
  const isEditor = carePlanEdit === 'editor';
  const items = useReviewItemsForQueue(patientId, episodeOfCareId);
  const isLoaded = useAbcReviewItemsLoaded(patientId, episodeOfCareId);
  const hasFailed = useAbcReviewItemsFailed(patientId, episodeOfCareId);
  const count = items.length;

  // Does nothing unless the flag is on, the user is an editor and there is a patientId.
  // useCallback is needed here: useFocusEffect runs again whenever it gets a new function, so an
  // unmemoised one would load at each drawing.
  const load = useCallback(() => {
    if (!isOn || !isEditor || !patientId) return;
    void useAbcObservationStore.getState().loadReviewItems(patientId, episodeOfCareId);
  }, [isOn, isEditor, patientId, episodeOfCareId]);
  // Loads each time the screen gains focus, and also when the learner, episode, role or flag
  // changes while it has focus.
  useFocusEffect(load);
  useOnSyncLanded(load, useInFront(), hasFailed);
  useEffect(() => {
    // With the flag off nothing is reported, and entryState may answer null too. Other roles are
    // reported as hidden, with the reason.
    const state = isOn ? entryState({ carePlanEdit, count, isLoaded, hasFailed }) : null;
    // The last argument tells learner and episode apart; without an episode the part after the bar
    // is empty.
    if (state) reportAbcReviewEntry('student', state, `${patientId}|${episodeOfCareId ?? ''}`);
  }, [isOn, carePlanEdit, count, isLoaded, hasFailed, patientId, episodeOfCareId]);

  // With no items and no finished loading the card stays away, so that it does not say "No new
  // behaviors" too early. Items that are there already are shown without waiting for the loading.
  if (!isOn || !isEditor || (count === 0 && !isLoaded)) return null;
  if (count === 0) {
    return (
      <GroupedList style={CARD_STYLE}>
        <ThemedListRow
          icon="checkmark-circle-outline"
          iconBackground={healthColors.green}
          label="No new behaviors to review"
          testID="abc-review-caught-up"
        />
      </GroupedList>
    );
  }
  // One item on the care plan is enough for the general text. Of 3 items with 1 on the plan it
  // reads "3 behaviors have ABC observations to review"; with none on it, "3 behaviors were
  // recorded outside the care plan".
  const isOnCarePlan = items.some(({ onCarePlan }) => onCarePlan);
  return (
    <GroupedList style={CARD_STYLE}>
      <ThemedListRow
        icon="alert-circle-outline"
        iconBackground={healthColors.orange}
        label={TO_REVIEW}
        sublabel={isOnCarePlan ? observedText(count) : recordedOutsideText(count)}
        value={String(count)}
        onPress={onPress}
        accessibilityLabel={`${TO_REVIEW}, ${count}`}
        accessibilityHint={
          isOnCarePlan
            ? 'Opens the behaviors with ABC observations to review'
            : 'Opens the behaviors a technician recorded outside the care plan'
        }
        testID="abc-review-entry-card"
      />
    </GroupedList>
  );
}

const CARD_STYLE = { marginHorizontal: 0 };

const observedText = (count: number): string =>
  `${count === 1 ? '1 behavior has' : `${count} behaviors have`} ABC observations to review`;

const recordedOutsideText = (count: number): string =>
  `${count === 1 ? '1 behavior was' : `${count} behaviors were`} recorded outside the care plan`;

interface EntryFacts {
  readonly carePlanEdit: CarePlanRole;
  readonly count: number;
  readonly isLoaded: boolean;
  readonly hasFailed: boolean;
}

/** For support; null while there is nothing to tell yet. */
function entryState({ carePlanEdit, count, isLoaded, hasFailed }: EntryFacts): AbcReviewEntryState | null {
  // The role is not known yet, and a report now might have to be taken back.
  if (carePlanEdit === 'pending') return null;
  if (carePlanEdit !== 'editor') {
    // Keeps a role that could not be read apart from a user who is no editor.
    return { state: 'hidden', reason: carePlanEdit === 'failed' ? 'query_failed' : 'not_reviewer' };
  }
  // Comes before the loading checks: items at hand are on screen even if the latest loading
  // failed.
  if (count > 0) return { state: 'shown', count };
  if (isLoaded) return { state: 'caught_up', count };
  // Neither items nor a finished loading: a failure is reported, while a loading that still runs
  // gives null and is reported when it ends.
  return hasFailed ? { state: 'hidden', reason: 'query_failed' } : null;
}
