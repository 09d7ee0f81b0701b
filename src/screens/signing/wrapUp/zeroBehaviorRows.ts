// The behaviours on which nothing was recorded, each with the value that the clinician gives it now.

import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { isUnconfirmedZeroBehavior } from '../../../services/observations/targetRules';
import { measureOf } from '../../../shared/measures/MEASURES';
import { formatRateScore, type RatePeriod } from '../../../shared/targets/rates';
import { formatDuration, isTotalDurationType } from '../../../shared/time/durations';

export interface ZeroBehaviorRow
  extends Pick<TargetListItem, 'id' | 'name' | 'formOfMeasureDetail' | 'durationType'> {
  /** Seconds of a duration, else a count. */
  readonly value: number;
  readonly ratePeriod: RatePeriod;
}

type MeasuredBehavior = Pick<ZeroBehaviorRow, 'formOfMeasureDetail'>;

export function measureLabel(behavior: MeasuredBehavior): string {
  const { entry, unit } = measureOf(behavior);
  switch (unit) {
    case 'duration':
      return isTotalDurationType(behavior.formOfMeasureDetail) ? 'Total Duration' : 'Average Duration';
    case 'rate':
      // Over a whole session, its value is stored as that many occurrences, however long the session was.
      return entry === 'event' ? 'Total Count (Rate)' : 'Average Rate';
    case 'percent':
    case 'count':
    case null:
      return 'Total Count';
  }
}

export function behaviorValueLabel(row: ZeroBehaviorRow): string {
  const { entry } = measureOf(row);
  if (entry === 'episode') return formatDuration(row.value);
  return entry === 'period' ? formatRateScore(row.value, row.ratePeriod, 'lower') : String(row.value);
}

/** The values that were given stay, whichever behaviours get data or come along meanwhile. */
export function nextZeroBehaviorRows(
  current: readonly ZeroBehaviorRow[] | null,
  targets: readonly TargetListItem[],
): readonly ZeroBehaviorRow[] {
  const given = (id: string, kind: TargetListItem['formOfMeasureDetail']) =>
    current?.find((row) => row.id === id && row.formOfMeasureDetail === kind);
  const behaviors = targets.filter(
    (target) =>
      isUnconfirmedZeroBehavior(target) || (given(target.id, target.formOfMeasureDetail)?.value ?? 0) > 0,
  );
  const isSame =
    current?.length === behaviors.length &&
    behaviors.every(({ id, formOfMeasureDetail }) => given(id, formOfMeasureDetail));
  if (current && isSame) return current;
  return behaviors
    .map(
      ({ id, name, formOfMeasureDetail, durationType, ratePeriod }) =>
        given(id, formOfMeasureDetail) ?? {
          id,
          name,
          formOfMeasureDetail,
          durationType,
          ratePeriod: ratePeriod ?? 'perMinute',
          value: 0,
        },
    )
    .sort((first, second) => first.name.localeCompare(second.name));
}
