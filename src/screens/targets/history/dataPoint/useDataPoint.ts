// The data point of a screen, with the target that it was recorded on. Without an id there is only the target, for a new one.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../../components/hooks/useLoaded';
import type { StudentsParams } from '../../../../routes/routes';
import { type DataPoint, loadDataPoint } from '../../../../services/observations/manualEntries/loadDataPoint';
import {
  loadRecordableTarget,
  type RecordableTarget,
} from '../../../../services/observations/manualEntries/loadRecordableTarget';
import { subscribeDataPointReverts } from '../../../../services/sync/status/syncNotices';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import type { RecordedForm } from '../../../../shared/measures/Measure';
import { dttObservationCategoryForStatus } from '../../../../shared/targets/goalStatus';

export interface LoadedDataPoint extends RecordableTarget {
  readonly dataPoint: DataPoint | null;
}

/** All data point screens take the same parameters. */
export const useDataPointParams = () =>
  useRoute<RouteProp<Pick<StudentsParams, 'DTTDataPoint'>, 'DTTDataPoint'>>().params;

/** A form that is filled in keeps what it was filled from. */
export function useDataPoint(name: string, kind: RecordedForm, isFormOpen: boolean) {
  const { targetId, observationId, targetStatus } = useDataPointParams();
  const load = useCallback(async (): Promise<LoadedDataPoint | null> => {
    const categoryId = dttObservationCategoryForStatus(targetStatus);
    const recordable = await loadRecordableTarget(targetId, kind, categoryId);
    if (!recordable) return null;
    if (!observationId) return { ...recordable, dataPoint: null };
    const dataPoint = await loadDataPoint(observationId, recordable.target);
    if (!dataPoint) return null;
    // What was asked then follows from the phase of that time: in baseline a learner tries the whole chain.
    const { categoryId: storedCategoryId } = dataPoint;
    const recorded =
      storedCategoryId && storedCategoryId !== categoryId
        ? await loadRecordableTarget(targetId, kind, storedCategoryId)
        : recordable;
    return recorded && { ...recorded, dataPoint };
  }, [targetId, observationId, targetStatus, kind]);
  const loaded = useLoaded(name, load);
  useFollowStoredData(() => void loaded.reload(), Boolean(observationId) && !isFormOpen);
  const reloadReverted = useEventCallback((id: string) => {
    if (idsEqual(id, observationId) && !isFormOpen) void loaded.reload();
  });
  useEffect(() => subscribeDataPointReverts(reloadReverted), [reloadReverted]);
  return loaded;
}
