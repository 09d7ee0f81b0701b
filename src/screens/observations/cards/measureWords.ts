// What the recorded items of a target are called.

import { isCountDetail, type ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import type { MeasureKind } from '../../../shared/measures/Measure';

const NOUNS: Partial<Record<MeasureKind, readonly [ofSkill: string, ofBehavior: string]>> = {
  count: ['Count', 'Occurrence'],
  rate_session_duration: ['Count', 'Occurrence'],
  duration_total: ['Occurrence', 'Occurrence'],
  duration_average: ['Occurrence', 'Occurrence'],
  rate_observation_period: ['Occurrence', 'Occurrence'],
};

export function itemNoun({
  type,
  formOfMeasureDetail,
}: Pick<TargetListItem, 'type' | 'formOfMeasureDetail'>) {
  const [ofSkill, ofBehavior] = NOUNS[formOfMeasureDetail] ?? ['Trial', 'Trial'];
  return type === 'behavior' ? ofBehavior : ofSkill;
}

/** The names of all items, the oldest first. One that stands for several counts takes as many numbers: "Count 1–7". */
export function itemLabels(target: TargetListItem, items: readonly ObservationComponent[]): string[] {
  const noun = itemNoun(target);
  let last = 0;
  return items.map(({ value = 1 }) => {
    const first = last + 1;
    last += isCountDetail(target.formOfMeasureDetail) ? Math.max(1, value) : 1;
    return last > first ? `${noun} ${first}–${last}` : `${noun} ${first}`;
  });
}
