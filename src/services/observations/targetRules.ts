// Small questions about a target that the store, the lists and the data entry screen all ask.
import {
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  BASELINE_DTT_OBSERVATION_CATEGORY_ID,
  FUTURE_DTT_OBSERVATION_CATEGORY_ID,
  MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
  RAW_LIFECYCLE_STATUS,
} from '../../config/clinicalIds';
import { LIFECYCLE_STATUS_OPTIONS } from '../../config/optionSets';
import { idsEqual } from '../../shared/ids/idsEqual';
import { MEASURES } from '../../shared/measures/MEASURES';
import { optionLabel, type StoredOption } from '../../shared/text/optionLabels';
import { toDurationMeasureDetail } from '../../shared/time/durations';
import { isAbcObservationMeasure } from './abcMeasureRules';
import { isTarget, type SessionListItem, type TargetListItem } from './TargetListItem';

/** The category that new data points of a target carry, by its phase. */
export const OBSERVATION_CATEGORY_IDS = {
  Future: FUTURE_DTT_OBSERVATION_CATEGORY_ID,
  Baseline: BASELINE_DTT_OBSERVATION_CATEGORY_ID,
  Active: ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  Maintenance: MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
} as const;

export function meetsMinimumTrials(minTrials: number | null | undefined, count: number): boolean {
  return !minTrials || count >= minTrials;
}

/** Null for a phase without a category. */
export function observationCategoryForPhase(
  lifecycleStatus: StoredOption,
  achievementStatusId: string | null | undefined,
): string | null {
  switch (optionLabel(lifecycleStatus, LIFECYCLE_STATUS_OPTIONS)) {
    case RAW_LIFECYCLE_STATUS.Proposed:
      return OBSERVATION_CATEGORY_IDS.Future;
    case RAW_LIFECYCLE_STATUS.Accepted:
      return OBSERVATION_CATEGORY_IDS.Baseline;
    case RAW_LIFECYCLE_STATUS.Active:
      return OBSERVATION_CATEGORY_IDS.Active;
    case RAW_LIFECYCLE_STATUS.Completed:
      return idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_SUSTAINING_ID)
        ? OBSERVATION_CATEGORY_IDS.Maintenance
        : null;
    default:
      return null;
  }
}

/** A behaviour without data that nobody has stated not to have occurred. */
export function isUnconfirmedZeroBehavior(item: SessionListItem): boolean {
  if (!isTarget(item) || item.type !== 'behavior') return false;
  if (isAbcObservationMeasure(item.formOfMeasureDetail)) return false;
  return !item.hasObservations || (item.totalTrials === 0 && !item.confirmedZero);
}

/** Tells the objectives of a behaviour apart, which all have its name. */
export const objectiveName = ({ type, goalName }: Pick<TargetListItem, 'type' | 'goalName'>): string | null =>
  (type === 'behavior' && goalName) || null;

/** Nothing can be stored of its times before somebody has chosen whether they are added up or averaged. */
export const lacksDurationType = ({
  formOfMeasureDetail,
  durationType,
}: Pick<TargetListItem, 'formOfMeasureDetail' | 'durationType'>): boolean =>
  MEASURES[formOfMeasureDetail].form === 'duration' && toDurationMeasureDetail(durationType) === null;

export const isTaskAnalysis = (
  target: TargetListItem | null,
): target is TargetListItem & { formOfMeasureDetail: 'task_analysis' } =>
  target?.formOfMeasureDetail === 'task_analysis';

export function isSkillCountTarget(target: Pick<TargetListItem, 'type' | 'formOfMeasureDetail'>): boolean {
  return target.type === 'skill' && target.formOfMeasureDetail === 'count';
}

/** Live entry; other targets open for reading only. */
export function isCollectableAndConfigured(
  isSessionInProgress: boolean,
  isConfigured: boolean | null | undefined,
): boolean {
  return isSessionInProgress && isConfigured !== false;
}
