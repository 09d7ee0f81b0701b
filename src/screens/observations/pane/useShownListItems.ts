import { useState } from 'react';
import type { SessionListItem } from '../../../services/observations/TargetListItem';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';

export interface ShownListItems {
  readonly listItems: readonly SessionListItem[];
  /** They are from before another session took their place in the store. */
  readonly isHeld: boolean;
}

const NONE: readonly SessionListItem[] = [];

/**
 * Whoever comes back from another session finds the list where it was, and with it the buttons beside it: they would move
 * under the hand once the session is read again.
 */
export function useShownListItems(encounterAssignmentId: string): ShownListItems {
  const read = useDataCollectionStore((state) => {
    const isOther = state.encounterAssignmentId !== encounterAssignmentId;
    return isOther || (state.isLoading && state.listItems.length === 0) ? null : state.listItems;
  });
  const [held, setHeld] = useState(NONE);
  if (read !== null && read !== held) setHeld(read);
  return { listItems: read ?? held, isHeld: read === null };
}
