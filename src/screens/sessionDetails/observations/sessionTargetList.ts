// The targets of one session as the data collection store holds them. The store keeps one session at a time: while it has
// another one, nothing is known of this session's targets.
import { useMemo } from 'react';
import {
  isTarget,
  type SessionListItem,
  type TargetListItem,
} from '../../../services/dataCollection/TargetListItem';
import { isUnconfirmedZeroBehavior } from '../../../services/dataCollection/targetRules';
import type { DataCollectionFields } from '../../../stores/dataCollection/DataCollectionState';
import { useDataCollectionStore } from '../../../stores/dataCollection/useDataCollectionStore';

type StoredList = Pick<DataCollectionFields, 'listItems' | 'isLoading' | 'error' | 'encounterAssignmentId'>;

export interface SessionTargetList {
  readonly listItems: readonly SessionListItem[];
  readonly targets: readonly TargetListItem[];
  readonly isOtherSession: boolean;
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
  /** Which targets the session has isn't known. */
  readonly isUnavailable: boolean;
  /** A behaviour may still lack the statement that it did not occur. */
  readonly needsZeroCheck: boolean;
  /** The list is known to be empty. */
  readonly hasNoTargets: boolean;
}

const NO_ITEMS: readonly SessionListItem[] = [];

export function toSessionTargetList(state: StoredList, sessionId: string): SessionTargetList {
  const { encounterAssignmentId, error } = state;
  const isOtherSession = encounterAssignmentId !== null && encounterAssignmentId !== sessionId;
  const listItems = isOtherSession ? NO_ITEMS : state.listItems;
  const targets = listItems.filter(isTarget);
  const isLoading = state.isLoading || encounterAssignmentId !== sessionId;
  const hasFailed = error !== null;
  const isUnavailable = isOtherSession || ((isLoading || hasFailed) && targets.length === 0);
  return {
    listItems,
    targets,
    isOtherSession,
    isLoading,
    hasFailed,
    isUnavailable,
    needsZeroCheck: isUnavailable || targets.some(isUnconfirmedZeroBehavior),
    hasNoTargets: !isLoading && !hasFailed && listItems.length === 0,
  };
}

export const readSessionTargetList = (sessionId: string): SessionTargetList =>
  toSessionTargetList(useDataCollectionStore.getState(), sessionId);

export function useSessionTargetList(sessionId: string): SessionTargetList {
  const listItems = useDataCollectionStore((state) => state.listItems);
  const isLoading = useDataCollectionStore((state) => state.isLoading);
  const error = useDataCollectionStore((state) => state.error);
  const encounterAssignmentId = useDataCollectionStore((state) => state.encounterAssignmentId);
  return useMemo(
    () => toSessionTargetList({ listItems, isLoading, error, encounterAssignmentId }, sessionId),
    [listItems, isLoading, error, encounterAssignmentId, sessionId],
  );
}
