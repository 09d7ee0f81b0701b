// Whether work that was begun for the open account may still write into the sessions store.

import { isConnectionGenerationStale } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { getAccountKey } from '../../ground/environment/environments';
import { useAuthStore } from '../auth/useAuthStore';
import { sessionsMemory } from './sessionsMemory';

export interface AccountGuard {
  /** The same user still works in the same account. */
  isSameUser(): boolean;
  /** Also, the database is still the one that was open. */
  holds(): boolean;
}

export function takeAccountGuard(): AccountGuard {
  const { resetCount } = sessionsMemory;
  const { userId } = useAuthStore.getState();
  const { connectionGeneration } = databaseService;
  const accountKey = getAccountKey();
  const isSameUser = () =>
    sessionsMemory.resetCount === resetCount &&
    useAuthStore.getState().userId === userId &&
    getAccountKey() === accountKey;
  return { isSameUser, holds: () => isSameUser() && !isConnectionGenerationStale(connectionGeneration) };
}
