// The behaviours on which nothing was recorded, each with the value that the clinician gives it now.

import { isDurationDetail } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { isUnconfirmedZeroBehavior } from '../../../services/observations/targetRules';
import { type RatePeriod, rateUnitLabel } from '../../../shared/targets/rates';
import { formatDuration } from '../../../shared/time/durations';

export interface ZeroBehaviorRow
  extends Pick<TargetListItem, 'id' | 'name' | 'formOfMeasureDetail' | 'durationType'> {
  /** Seconds of a duration, else a count. */
  readonly value: number;
  readonly ratePeriod: RatePeriod;
}

type MeasureKey = ZeroBehaviorRow['formOfMeasureDetail'];

const MEASURE_LABELS: Partial<Record<MeasureKey, string>> = {
  duration_average: 'Average Duration',
  duration_total: 'Total Duration',
  rate_observation_period: 'Average Rate',
  // Its value is stored as that many occurrences, however long the session was.
  rate_session_duration: 'Total Count (Rate)',
};

export const measureLabel = (measure: MeasureKey): string => MEASURE_LABELS[measure] ?? 'Total Count';

export function behaviorValueLabel(measure: MeasureKey, value: number, ratePeriod: RatePeriod): string {
  if (isDurationDetail(measure)) return formatDuration(value);
  if (measure === 'rate_observation_period') return `${value} ${rateUnitLabel(ratePeriod, 'lower')}`;
  return String(value);
}

/** As long as the same behaviours lack data, the values that were given stay. */
export function nextZeroBehaviorRows(
  current: readonly ZeroBehaviorRow[] | null,
  targets: readonly TargetListItem[],
): readonly ZeroBehaviorRow[] {
  const behaviors = targets.filter(isUnconfirmedZeroBehavior);
  const isSame =
    current?.length === behaviors.length && behaviors.every(({ id }) => current.some((row) => row.id === id));
  if (current && isSame) return current;
  return behaviors
    .map(({ id, name, formOfMeasureDetail, durationType, ratePeriod }) => ({
      id,
      name,
      formOfMeasureDetail,
      durationType,
      ratePeriod: ratePeriod ?? 'perMinute',
      value: 0,
    }))
    .sort((first, second) => first.name.localeCompare(second.name));
}
