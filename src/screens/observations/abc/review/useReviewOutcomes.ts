// The decisions about a reviewed behaviour. One runs at a time, and the screen leaves when it succeeded; the observations
// are kept whichever it is.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useState } from 'react';
import { Alert } from 'react-native';
import { acquireBusyHold } from '../../../../database/base/busyHolds';
import { logger } from '../../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../../ground/platform/commandGate';
import type { StudentsParams } from '../../../../routes/routes';
import { isAbcReviewPending } from '../../../../services/behaviors/abcReviewItems';
import { useAbcObservationStore } from '../../../../stores/observations/useAbcObservationStore';
import { useIsLastScreen } from '../../../carePlan/useIsLastScreen';
import type { BehaviorReviewParams } from './useBehaviorReview';

/**
 * Carries out the decision made on a reviewed behaviour: match it to one on the care plan, add it
 * under a category, add ABC to it, or dismiss it. Each of the four hands run an error text, the
 * store call that writes the decision, and where to go afterwards. run checks inside the care plan
 * command that the review is still pending, and only then writes. isBusy and matchedId tell the
 * screen what is under way.
 */
export type ReviewOutcomes = ReturnType<typeof useReviewOutcomes>;

const REVIEWED_TEXT = 'This behavior was reviewed in the meantime, so nothing was changed.';

const log = logger.child('AbcBehaviorReview');

export function useReviewOutcomes(params: BehaviorReviewParams) {
  const { behaviorId, abcGoalId, patientId, patientName, canEditCarePlan } = params;
  const isLastScreen = useIsLastScreen();
  const navigation = useNavigation<StackNavigationProp<StudentsParams, 'AbcBehaviorReview'>>();
  const [isBusy, setIsBusy] = useState(false);
  const [matchedId, setMatchedId] = useState<string | null>(null);

  // Settles in each case without rejecting, as errors are caught here, which is why the callers
  // can drop its promise with void.
  const run = async (errorText: string, decide: () => Promise<void>, goOn: () => void) => {
    setIsBusy(true);
    // Taken before the first await and given back in finally, so a failed decision doesn't leave
    // the hold behind.
    const release = acquireBusyHold();
    try {
      const isDecided = await runCarePlanCommand(async () => {
        // A colleague, or another tab, may have made another decision since this screen was opened.
        if (!(await isAbcReviewPending(abcGoalId))) return false;
        await decide();
        return true;
      });
      // Nothing was written in this case. The screen goes back instead of on to goOn.
      if (!isDecided) Alert.alert('Already Reviewed', REVIEWED_TEXT);
      // Whoever went back meanwhile stays where they are.
      if (isLastScreen()) (isDecided ? goOn : navigation.goBack)();
    } catch (error) {
      log.error(errorText, error);
      Alert.alert('Error', errorText);
      // Reset only after a failure, so that another try is possible. After a decision the state
      // stays busy while the screen is being left.
      setIsBusy(false);
      setMatchedId(null);
    } finally {
      release();
    }
  };
  // Returns the function that run calls later. The review is replaced, so going back from the
  // details doesn't lead to it again.
  const openBehavior = (openedId: string) => () =>
    navigation.replace('BehaviorDetails', { behaviorId: openedId, patientId, patientName, canEditCarePlan });
  // Reads the store at the moment of a decision, without subscribing the screen to it.
  const store = useAbcObservationStore.getState;
  return {
    isBusy,
    /** The behaviour on the care plan that was last chosen as the same one. */
    matchedId,
    // The id is set before the run starts, so the chosen row can be marked while it is busy. The
    // behaviour opened afterwards is the one on the care plan, not the captured one.
    match(carePlanBehaviorId: string) {
      setMatchedId(carePlanBehaviorId);
      void run(
        'Could not match this behavior.',
        () => store().associateCapturedBehavior(behaviorId, carePlanBehaviorId, abcGoalId),
        openBehavior(carePlanBehaviorId),
      );
    },
    addUnder(categoryCodeableConceptId: string) {
      void run(
        'Could not add this behavior to the care plan.',
        () => store().promoteCapturedBehavior(behaviorId, categoryCodeableConceptId, abcGoalId),
        openBehavior(behaviorId),
      );
    },
    addAbc() {
      void run(
        'Could not add ABC to this behavior.',
        () => store().addAbcToCarePlanBehavior(behaviorId, abcGoalId),
        openBehavior(behaviorId),
      );
    },
    dismiss() {
      // Started by the destructive button alone; Cancel has no handler and leaves everything as it
      // is.
      const dismiss = () =>
        void run(
          'Could not dismiss this behavior.',
          () => store().dismissCapturedBehavior(behaviorId, abcGoalId),
          navigation.goBack,
        );
      Alert.alert(
        'Dismiss this behavior?',
        'It stops appearing for review and the observations already recorded are kept. If a technician records this behavior again, it comes back for review.',
        [
          { text: 'Cancel', style: 'cancel' },
          { text: 'Dismiss', style: 'destructive', onPress: dismiss },
        ],
      );
    },
  };
}
