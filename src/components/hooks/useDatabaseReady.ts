/*
 * Lets components follow the database service's ready state.
 */
import { useSyncExternalStore } from 'react';
import { databaseService } from '../../database/databaseService';

const isReady = () => databaseService.isReady();
/**
 * Defined outside the hook to keep its identity; a new function on each render would make React
 * subscribe again.
 */
const subscribe = (listener: () => void) => databaseService.subscribeReady(listener);

/** True while the local database is open. */
export function useDatabaseReady(): boolean {
  return useSyncExternalStore(subscribe, isReady, isReady);
}
