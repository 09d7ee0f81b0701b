// Of a list of edited rows, one at most shows its picker, and one at most its delete action.
import { createContext, useContext, useMemo, useRef, useState } from 'react';
import type { SwipeableRowHandle } from '../../../components/lists/SwipeableRow';

export interface EditRowGroup {
  readonly expandedId: string | null;
  readonly toggle: (rowId: string) => void;
  readonly collapse: (rowId: string) => void;
  /** Closes the row that was open before. */
  readonly opened: (row: SwipeableRowHandle | null) => void;
}

export const EditRowGroupContext = createContext<EditRowGroup | null>(null);

export function useEditRowGroup(): EditRowGroup {
  const [expandedId, setExpandedId] = useState<string | null>(null);
  const openRow = useRef<SwipeableRowHandle | null>(null);
  return useMemo(
    () => ({
      expandedId,
      toggle: (rowId) => setExpandedId((current) => (current === rowId ? null : rowId)),
      collapse: (rowId) => setExpandedId((current) => (current === rowId ? null : current)),
      opened: (row) => {
        if (openRow.current !== row) openRow.current?.close();
        openRow.current = row;
      },
    }),
    [expandedId],
  );
}

export function useRowGroup(): EditRowGroup {
  const group = useContext(EditRowGroupContext);
  if (!group) throw new Error('useRowGroup: the row stands in no group');
  return group;
}
