// Everything that a session holds for one target: its entries, what they amount to, and what its row of the list shows, to
// which data without entries add.
import type { ObservationComponent } from '../scores';
import type { SessionSummary, TargetListItem } from '../TargetListItem';
import { loadCollected } from './hydrateListItems';
import { loadTargetComponents } from './loadTargetComponents';
import { totalsFromComponents } from './totalsFromComponents';

export interface RecordedTarget {
  /** The newest first. */
  readonly components: ObservationComponent[];
  readonly summary: SessionSummary;
  readonly rowSummary: SessionSummary;
}

export async function loadRecordedTarget(sessionId: string, target: TargetListItem): Promise<RecordedTarget> {
  const [components, collectedOf] = await Promise.all([
    loadTargetComponents(sessionId, target),
    loadCollected(sessionId, [target]),
  ]);
  const collected = collectedOf(target);
  const totals = collected.confirmedZero ? null : totalsFromComponents(target, components);
  // Data without entries tell no other answer than the list has found.
  const lastResponse = totals?.lastResponse ?? collected.lastResponse;
  const rowSummary = { ...collected, lastResponse };
  return { components, summary: { ...rowSummary, ...totals, lastResponse }, rowSummary };
}
