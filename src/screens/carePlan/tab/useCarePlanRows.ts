// Reads the rows of one time frame of a care plan. What is shown always answers the present question: rows of another
// learner or time frame count as not loaded yet, and a return to the screen or a sync reads again without a sign of it.
import { useCallback, useEffect, useRef } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { useReadAgain } from '../../../components/hooks/useReadAgain';
import type { CarePlanTimeFrame } from '../../../queries/carePlan/carePlanTimeFrame';
import { type CarePlanTreeRow, loadCarePlanTree } from '../../../queries/carePlan/carePlanTree';

export interface CarePlanQuestion {
  readonly patientId: string;
  readonly episodeOfCareId: string | undefined;
  readonly timeFrame: CarePlanTimeFrame;
  readonly activeOnly: boolean;
}

interface CarePlanRowsOptions {
  readonly question: CarePlanQuestion;
  readonly isShown: boolean;
  readonly focusCount: number;
  /** Whether the first load may find that the plan has only future rows. */
  readonly opensOnFuture: boolean;
  readonly onNothingInProgress: () => void;
}

export interface CarePlanRows {
  readonly rows: readonly CarePlanTreeRow[];
  readonly isLoading: boolean;
  /** Nobody knows what the plan holds. */
  readonly hasFailed: boolean;
  readonly readAgain: () => Promise<void>;
}

const NO_ROWS: readonly CarePlanTreeRow[] = [];
const FAILURE = {
  name: 'StudentDetailsScreen',
  message: 'Care plan query failed:',
  level: 'warn',
} as const;

export function useCarePlanRows(options: CarePlanRowsOptions): CarePlanRows {
  const { isShown, focusCount } = options;
  const { patientId, episodeOfCareId, timeFrame, activeOnly } = options.question;
  const mayOpenOnFuture = useRef(options.opensOnFuture);
  const onNothingInProgress = useEventCallback(options.onNothingInProgress);

  const load = useCallback(
    async (isNewest: () => boolean) => {
      const rows = await loadCarePlanTree(patientId, timeFrame, activeOnly, episodeOfCareId);
      if (!isNewest()) return null;
      const isFirst = mayOpenOnFuture.current;
      mayOpenOnFuture.current = false;
      if (isFirst && rows.length === 0 && timeFrame === 'inProgress' && !activeOnly) {
        const future = await loadCarePlanTree(patientId, 'future', false, episodeOfCareId);
        if (isNewest() && future.length > 0) {
          onNothingInProgress();
          return null;
        }
      }
      return rows;
    },
    [patientId, episodeOfCareId, timeFrame, activeOnly, onNothingInProgress],
  );
  const { value, hasFailed, readAgain } = useLoaded(FAILURE, load, isShown);
  const shownSince = useRef(focusCount);
  useEffect(() => {
    if (isShown && shownSince.current !== focusCount) void readAgain();
    shownSince.current = focusCount;
  }, [isShown, focusCount, readAgain]);
  useReadAgain(isShown && hasFailed && value !== null, readAgain);
  useOnSyncLanded(() => void readAgain(), isShown, hasFailed);
  const isUnknown = hasFailed && value === null;
  return { rows: value ?? NO_ROWS, isLoading: value === null && !isUnknown, hasFailed: isUnknown, readAgain };
}
