// Reads the rows of one time frame of a care plan. What is shown always answers the present question: rows of another
// learner or time frame count as not loaded yet, and a return to the screen reads again without a sign of it.
import { useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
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
  readonly hasFailed: boolean;
}

interface Answer extends Omit<CarePlanRows, 'isLoading'> {
  readonly question: string;
}

const NO_ROWS: readonly CarePlanTreeRow[] = [];
const log = logger.child('StudentDetailsScreen');

export function useCarePlanRows(options: CarePlanRowsOptions): CarePlanRows {
  const { isShown, focusCount } = options;
  const { patientId, episodeOfCareId, timeFrame, activeOnly } = options.question;
  const question = JSON.stringify([patientId, episodeOfCareId, timeFrame, activeOnly]);
  const [answer, setAnswer] = useState<Answer | null>(null);
  const mayOpenOnFuture = useRef(options.opensOnFuture);
  const onNothingInProgress = useEventCallback(options.onNothingInProgress);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the count is there to read again
  useEffect(() => {
    if (!isShown) return undefined;
    let isCurrent = true;
    const load = async () => {
      const rows = await loadCarePlanTree(patientId, timeFrame, activeOnly, episodeOfCareId);
      if (!isCurrent) return;
      const isFirst = mayOpenOnFuture.current;
      mayOpenOnFuture.current = false;
      if (isFirst && rows.length === 0 && timeFrame === 'inProgress' && !activeOnly) {
        const future = await loadCarePlanTree(patientId, 'future', false, episodeOfCareId);
        if (!isCurrent) return;
        if (future.length > 0) return onNothingInProgress();
      }
      setAnswer({ question, rows, hasFailed: false });
    };
    load().catch((error: unknown) => {
      log.warn('Care plan query failed:', { error });
      if (isCurrent) setAnswer({ question, rows: NO_ROWS, hasFailed: true });
    });
    return () => {
      isCurrent = false;
    };
  }, [isShown, focusCount, question, onNothingInProgress]);

  if (answer?.question !== question) return { rows: NO_ROWS, isLoading: true, hasFailed: false };
  return { rows: answer.rows, isLoading: false, hasFailed: answer.hasFailed };
}
