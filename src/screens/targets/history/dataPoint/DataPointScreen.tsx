// One data point of a target: to look at, with what its session recorded, or to enter and correct by hand.
import { useState } from 'react';
import { DURATION_TYPE_UNCONFIGURED_MESSAGE } from '../../../../config/measures';
import type { RecordedForm } from '../../../../shared/measures/Measure';
import { canEditOwnObservation } from '../../../../shared/targets/measureRules';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { LoadingScreen } from '../../config/LoadingScreen';
import { HISTORY_TYPE_LABELS } from '../historyTexts';
import { DataPointForm } from './DataPointForm';
import { DataPointView } from './DataPointView';
import { useDataPoint, useDataPointParams } from './useDataPoint';

export interface DataPointScreenProps {
  /** Category of the log. */
  readonly name: string;
  /**
   * Picks the title, and is handed to useDataPoint for the load.
   */
  readonly kind: RecordedForm;
}

/**
 * Chooses between three states: a loading or not-found screen, the form, and the view. Edit mode
 * is switched on from the view and never off again here, so the form stays until the screen is
 * left.
 */
export function DataPointScreen({ name, kind }: DataPointScreenProps) {
  const { observationId, canEdit = false } = useDataPointParams();
  const currentUserId = useAuthStore((state) => state.userId);
  const [isEditMode, setIsEditMode] = useState(false);
  const { value, ...loaded } = useDataPoint(name, kind, isEditMode);
  const title = HISTORY_TYPE_LABELS[kind];
  if (!value) return <LoadingScreen title={title} loaded={loaded} notFound="Data point not found." />;

  const { target, dataPoint } = value;
  // A new duration can't be entered while the target has no duration type, so a message takes the
  // place of the form. A stored data point gets past this and can still be looked at.
  if (!dataPoint && kind === 'duration' && !target.durationType) {
    return <LoadingScreen title={title} loaded={loaded} notFound={DURATION_TYPE_UNCONFIGURED_MESSAGE} />;
  }
  // Without a stored data point there is nothing to view, so the form opens directly, with no edit
  // mode needed.
  if (!dataPoint || isEditMode) return <DataPointForm name={name} title={title} loaded={value} />;
  // Permission to edit the care plan is one input among several: who recorded the data point
  // counts too, and whether it was entered by hand, which a null sessionId tells.
  const canBeEdited = canEditOwnObservation({
    isCreateMode: !observationId,
    isEditMode,
    canEditCarePlan: canEdit,
    currentUserId,
    observation: { performerId: dataPoint.performerId, isManualEntry: dataPoint.sessionId === null },
  });
  return (
    <DataPointView
      title={title}
      loaded={{ ...value, dataPoint }}
      onEdit={canBeEdited ? () => setIsEditMode(true) : null}
      reload={loaded.reload}
    />
  );
}
