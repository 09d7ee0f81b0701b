// What a behaviour's review shows: its observations, and for one that isn't on the care plan, where it could go.
import { useCallback, useEffect, useState } from 'react';
import { useInFront } from '../../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../../components/hooks/useOnSyncLanded';
import { useFocusReturn } from '../../../../components/page/useFocusReturn';
import { logger } from '../../../../ground/logger/logger';
import type { StudentsParams } from '../../../../routes/routes';
import {
  listAbcBehaviorChoices,
  listCategorizedBehaviors,
} from '../../../../services/behaviors/abcBehaviorChoices';
import {
  type AbcHistoryEntry,
  listAbcObservationHistory,
} from '../../../../services/behaviors/abcObservations';
import { listBehaviorCategories } from '../../../../services/behaviors/behaviorLibrary';
import { getBehaviorPlan } from '../../../../services/behaviors/behaviorPlans';

/**
 * Loads what is needed to decide on a reviewed behaviour and keeps it as one state: loading,
 * failed, or the review itself. The observation history is read each time, the possible
 * destinations only when the behaviour isn't on the care plan. The first load and each retry run
 * through the effect and show the loading state. A refresh uses the same read, but swaps the data
 * under a review already on display.
 */
export type BehaviorReviewParams = StudentsParams['AbcBehaviorReview'];

export interface CarePlanBehavior {
  readonly behaviorId: string;
  readonly name: string;
  /** Empty when it isn't known. */
  readonly categoryName: string;
  readonly hasAbcObjective: boolean;
}

export interface ReviewCategory {
  readonly codeableConceptId: string;
  readonly name: string;
  readonly behaviorCount: number;
}

interface Destinations {
  /** As the technician described the behaviour; may be empty. */
  readonly description: string;
  readonly behaviors: readonly CarePlanBehavior[];
  readonly categories: readonly ReviewCategory[];
}

export interface BehaviorReview extends Destinations {
  readonly observations: readonly AbcHistoryEntry[];
}

type ReviewState = 'loading' | 'failed' | BehaviorReview;

const NO_DESTINATIONS: Destinations = { description: '', behaviors: [], categories: [] };

const log = logger.child('AbcBehaviorReview');

export function useBehaviorReview(params: BehaviorReviewParams) {
  const { abcGoalId, patientId, episodeOfCareIds, behaviorId, onCarePlan = false } = params;
  const [state, setState] = useState<ReviewState>('loading');
  const [tries, setTries] = useState(0);
  // Its identity restarts the effect, so a change of any listed parameter loads again. The array
  // episodeOfCareIds is compared by reference: a new array with the same ids counts as a change.
  const read = useCallback(async (): Promise<BehaviorReview> => {
    // Promise.all passes the plain constant through like a resolved promise. If either read
    // rejects, there is no partial review.
    const [observations, destinations] = await Promise.all([
      listAbcObservationHistory(abcGoalId),
      onCarePlan ? NO_DESTINATIONS : readDestinations(behaviorId, patientId, episodeOfCareIds),
    ]);
    return { observations, ...destinations };
  }, [abcGoalId, patientId, episodeOfCareIds, behaviorId, onCarePlan]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another try loads again
  useEffect(() => {
    // Cleared when the parameters change, on a retry and on unmount, so that a slow earlier load
    // can't overwrite the state of a later one.
    let isWanted = true;
    setState('loading');
    read().then(
      (review) => {
        if (isWanted) setState(review);
      },
      (error) => {
        log.error('Failed to load the review', error);
        if (isWanted) setState('failed');
      },
    );
    return () => {
      isWanted = false;
    };
  }, [read, tries]);

  // Takes effect only while a review is shown: the two other states are strings, and the effect is
  // left to settle them. A failed refresh is just logged, and the review on display stays.
  const refresh = () => {
    read().then(
      (review) => setState((current) => (typeof current === 'object' ? review : current)),
      (error) => log.error('Failed to refresh the review', error),
    );
  };
  useFocusReturn(refresh);
  useOnSyncLanded(refresh, useInFront());
  // The changed count reruns the effect although read is the same.
  return { state, retry: useCallback(() => setTries((count) => count + 1), []) };
}

async function readDestinations(
  behaviorId: string,
  patientId: string,
  episodeOfCareIds: readonly string[] | undefined,
): Promise<Destinations> {
  // The four reads don't depend on each other. One failure fails the whole load.
  const [plan, categories, choices, categorized] = await Promise.all([
    getBehaviorPlan(behaviorId),
    listBehaviorCategories(),
    listAbcBehaviorChoices(patientId, episodeOfCareIds),
    listCategorizedBehaviors(patientId, episodeOfCareIds),
  ]);
  // Categories and counts are joined here from the same categorized rows. With three rows under a
  // category its behaviorCount is 3; a category without rows stays in the list with 0.
  return {
    description: plan?.topography.trim() ?? '',
    behaviors: choices
      .filter(({ onCarePlan }) => onCarePlan)
      .map((choice) => ({
        behaviorId: choice.behaviorId,
        name: choice.name,
        categoryName: categorized.find((row) => row.behaviorId === choice.behaviorId)?.categoryName ?? '',
        hasAbcObjective: choice.abcGoalId !== null,
      })),
    categories: categories.map(({ codeableConceptId, name }) => ({
      codeableConceptId,
      name,
      behaviorCount: categorized.filter((row) => row.categoryCodeableConceptId === codeableConceptId).length,
    })),
  };
}
