import { useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { type SyncActions, type SyncState, useSyncStore } from '../../stores/useSyncStore';
import { useInFront } from './useInFront';

/** How the sync stands, for a screen that only tells of it: while it is hidden it isn't drawn again for that. */
export function useShownSync<Shown>(select: (sync: SyncState & SyncActions) => Shown): Shown {
  const isInFront = useInFront();
  const shown = useRef<{ readonly value: Shown } | null>(null);
  return useSyncStore(
    useShallow((sync) => {
      if (isInFront || !shown.current) shown.current = { value: select(sync) };
      return shown.current.value;
    }),
  );
}
