// An ABC observation target has no measured value: its data are the antecedents and consequences chosen for it. These
// rules keep everything that counts, scores or stores values from treating it like the other forms of measure.

import { logger } from '../../ground/logger/logger';

export interface LabelledSelection {
  readonly kind: string;
  readonly label?: string | null;
}

const log = logger.child('AbcObservation');

export function isAbcObservationMeasure(detail: string | null | undefined): boolean {
  return detail === 'abc_observation';
}

export function warnAbcTargetHasNoValue(caller: string): void {
  log.warn(`${caller} was handed an ABC Observation target, which has no measured value`);
}

export function isOtherOption(label: string | null | undefined): boolean {
  return label?.trim().toLowerCase() === 'other';
}

/** How often each option of the kind was chosen, the most frequent first. */
export function countLabels(
  selections: readonly LabelledSelection[],
  kind: 'antecedent' | 'consequence',
): [label: string, count: number][] {
  const counts = new Map<string, number>();
  for (const { kind: selectionKind, label } of selections) {
    if (selectionKind === kind && label) counts.set(label, (counts.get(label) ?? 0) + 1);
  }
  return [...counts].sort(([label, count], [otherLabel, otherCount]) =>
    count === otherCount ? label.localeCompare(otherLabel) : otherCount - count,
  );
}

export function formatObservationCount(count: number): string {
  return `${count} ${count === 1 ? 'observation' : 'observations'}`;
}
