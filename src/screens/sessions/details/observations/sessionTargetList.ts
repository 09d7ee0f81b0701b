// The targets of one session as the data collection store holds them. The store keeps one session at a time: while it has
// another one, nothing is known of this session's targets.
import { useIsFocused } from '@react-navigation/native';
import { useMemo } from 'react';
import { useStore } from 'zustand';
import {
  isTarget,
  type SessionListItem,
  type TargetListItem,
} from '../../../../services/observations/TargetListItem';
import { isUnconfirmedZeroBehavior } from '../../../../services/observations/targetRules';
import type { DataCollectionFields } from '../../../../stores/observations/DataCollectionState';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';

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

function toSessionTargetList(state: StoredList, sessionId: string): SessionTargetList {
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

/** The store for a screen that lies under another one: it isn't told of changes. */
const UNWATCHED_STORE = { ...useDataCollectionStore, subscribe: () => () => {} };

/** Under a target's own screen every recording would draw the whole session anew: it catches up on the way back. */
export function useSessionTargetList(sessionId: string): SessionTargetList {
  const store = useIsFocused() ? useDataCollectionStore : UNWATCHED_STORE;
  const listItems = useStore(store, (state) => state.listItems);
  const isLoading = useStore(store, (state) => state.isLoading);
  const error = useStore(store, (state) => state.error);
  const encounterAssignmentId = useStore(store, (state) => state.encounterAssignmentId);
  return useMemo(
    () => toSessionTargetList({ listItems, isLoading, error, encounterAssignmentId }, sessionId),
    [listItems, isLoading, error, encounterAssignmentId, sessionId],
  );
}
