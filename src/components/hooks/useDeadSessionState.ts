import { useSyncExternalStore } from 'react';
import {
  type DeadSessionMode,
  getDeadSessionMode,
  subscribeDeadSessionMode,
} from '../../services/auth/identity/deadSessionMode';

/** The open account's dead-session record while it needs a new sign-in, else null. */
export function useDeadSessionState(): DeadSessionMode | null {
  return useSyncExternalStore(subscribeDeadSessionMode, getDeadSessionMode, getDeadSessionMode);
}
