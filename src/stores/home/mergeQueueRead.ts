// Brings a queue that was just read together with the one on screen. An equal queue keeps its list, so that nothing is drawn
// again for it.
import type { SignatureQueue } from './HomeDashboardState';

export interface MergedQueue {
  readonly rows: SignatureQueue | null;
  readonly isUnreadable: boolean;
}

/** `answer` is null when the read failed; `offMarker` stands for a queue that is switched off. */
export function mergeQueueRead(
  current: SignatureQueue | null,
  answer: SignatureQueue | null,
  offMarker: SignatureQueue,
): MergedQueue {
  if (answer === null) return { rows: current === offMarker ? null : current, isUnreadable: true };
  const isSame =
    current !== null && current !== offMarker && answer !== offMarker && haveEqualFields(current, answer);
  return { rows: isSame ? current : answer, isUnreadable: false };
}

function haveEqualFields(rows: readonly object[], others: readonly object[]): boolean {
  return (
    rows.length === others.length &&
    rows.every((row, index) => {
      const other = Object(others[index]) as Record<string, unknown>;
      return Object.entries(row).every(([field, value]) => other[field] === value);
    })
  );
}
