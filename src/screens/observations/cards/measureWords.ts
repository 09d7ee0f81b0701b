// What the recorded items of a target are called.

import { isCountDetail, type ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import type { EntryKind } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';

const NOUNS: Readonly<Record<EntryKind, readonly [ofSkill: string, ofBehavior: string]>> = {
  event: ['Count', 'Occurrence'],
  episode: ['Occurrence', 'Occurrence'],
  period: ['Occurrence', 'Occurrence'],
  trial: ['Trial', 'Trial'],
  promptedTrial: ['Trial', 'Trial'],
  steps: ['Trial', 'Trial'],
  choices: ['Trial', 'Trial'],
};

export function itemNoun(target: Pick<TargetListItem, 'type' | 'formOfMeasureDetail'>): string {
  const [ofSkill, ofBehavior] = NOUNS[measureOf(target).entry];
  return target.type === 'behavior' ? ofBehavior : ofSkill;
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
