// A press on an entry button changes figures and a list elsewhere on the screen. Whoever can't see them hears what was
// recorded or taken back.
import { useEffect, useRef } from 'react';
import { announceForAccessibility } from '../../../components/page/announceForAccessibility';
import type { ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { measureOf } from '../../../shared/measures/MEASURES';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { EntryProps } from './EntryProps';
import { itemLabels } from './measureWords';
import { recordedValue } from './recordedValue';

type Items = readonly ObservationComponent[];

/**
 * Compares each list with the one before it and speaks only when the length differs by exactly
 * one: 3 to 4 is "Recorded", 4 to 3 "Undone", 3 to 5 nothing.
 */
export function useSpokenItems({ view, target, figures: { items } }: EntryProps): void {
  const isLoading = useDataCollectionStore((state) => state.isTargetDetailLoading);
  // A ref, since remembering the list must not cause another render.
  const known = useRef<Items | null>(null);
  useEffect(() => {
    const before = known.current;
    // Runs before the returns below, so changes outside live mode still move the baseline. Loading
    // clears it: the first list afterwards is only remembered, not read out as a new item.
    known.current = isLoading ? null : items;
    if (isLoading || !before || !view.isLiveMode) return;
    if (items.length === before.length + 1)
      announceForAccessibility(`Recorded: ${newestItem(target, items)}`);
    // The item taken back is gone from `items`, so it is described from the earlier list.
    if (items.length === before.length - 1) announceForAccessibility(`Undone: ${newestItem(target, before)}`);
  }, [items, isLoading, target, view.isLiveMode]);
}

/** "Trial 3, Yes". The newest comes first. */
function newestItem(target: TargetListItem, items: Items): string {
  // itemLabels numbers from the oldest, so the list is turned round and the last label belongs to
  // the newest item.
  const label = itemLabels(target, items.toReversed()).at(-1) ?? '';
  const [newest] = items;
  // An event is named by its label alone; its recorded value would only be a time.
  return newest && measureOf(target).entry !== 'event' ? `${label}, ${recordedValue(target, newest)}` : label;
}
